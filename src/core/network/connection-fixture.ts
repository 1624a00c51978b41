/*
 * Fakes the servers and the device for tests of the connection. `providers` puts `handle` in the
 * place of Angular's HTTP backend, so the real HTTP client still runs in front of it, and
 * surrounds the services with fakes for settings, storage, network and toasts. A test steers these
 * through the public fields, for example `servers`, `deviceType` and `answer`, and then reads what
 * was requested, shown or stored.
 */
import { HttpBackend, HttpErrorResponse, HttpRequest, HttpResponse } from '@angular/common/http';
import { EnvironmentProviders, Provider, makeEnvironmentProviders } from '@angular/core';
import { ModalController, Platform, ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { Observable, Subject, defer, from, mergeMap, of, throwError } from 'rxjs';
import { ENVIRONMENT, Environment } from '@core/config/environment';
import { DeviceNetwork } from '@core/device/device-network';
import { AppError } from '@core/functions';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { LocalSettings } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FakeStorage } from '@core/storage/fake-storage';
import { ResponseCache } from '@core/storage/response-cache';
import { StorageService } from '@core/storage/storage.service';

export interface FakeRequest {
  operationName: string;
  variables: Record<string, unknown>;
  authorization: string[] | null;
  url: string;
}

/** For tests: servers behind Angular's HTTP client, and the device around the application. */
export class FakeConnection {
  /** Address of each server that answers, with its software version. */
  readonly servers = new Map<string, string>([['http://node', '2.0.0']]);
  /**
   * Holds the requests that reached a server, in order. Probes and requests that found no server
   * are left out.
   */
  readonly requests: FakeRequest[] = [];
  /** How often the node information was asked for. */
  probes = 0;
  readonly deviceTypes = new Subject<string>();
  readonly toasts: ShowToastOptions[] = [];
  readonly stored = new Map<string, unknown>();
  readonly settings: LocalSettings = { peerUrl: 'http://node' };
  deviceType = 'wifi';
  environment: Partial<Environment> = {};
  platforms: string[] = [];
  /** Presses a button of the next toast with buttons. */
  pressed?: string;
  /** Data of an answer; an AppError is written as a server writes it. */
  answer: (request: FakeRequest) => unknown = () => ({});

  /**
   * The console stays silent until the spies are restored.
   */
  constructor() {
    for (const level of ['debug', 'info', 'warn', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
  }

  get operations(): string[] {
    return this.requests.map(({ operationName }) => operationName);
  }

  /**
   * The field changes before the news goes out, so a listener that calls `type()` at once gets the
   * new value.
   */
  changeDevice(type: string): void {
    this.deviceType = type;
    this.deviceTypes.next(type);
  }

  providers(): EnvironmentProviders {
    return makeEnvironmentProviders([
      {
        provide: HttpBackend,
        useValue: { handle: (request) => this.handle(request) } as HttpBackend,
      },
      ...this.deviceProviders(),
    ]);
  }

  /**
   * The replaced `Toasts.show` finds its connection in the controller it is given, which is
   * provided below as `this`. A late toast from an earlier test thus lands in that test's own
   * list, not in the current one.
   */
  private deviceProviders(): Provider[] {
    // Services of a test before may still have something to say.
    vi.spyOn(Toasts, 'show').mockImplementation(async (toasts, _translate, options) =>
      (toasts as unknown as FakeConnection).showToast(options),
    );
    // These objects are handed on, not copied, so what `apply` changes shows in `settings`.
    // `environment`, in contrast, is spread when the providers are built and has to be set before;
    // `platforms` and `deviceType` are read at each call.
    const { stored, settings } = this;
    return [
      {
        provide: ENVIRONMENT,
        useValue: { production: true, baseUrl: '/', persistCache: false, ...this.environment },
      },
      {
        provide: DeviceNetwork,
        useValue: { type: async () => this.deviceType, changes: () => this.deviceTypes },
      },
      {
        provide: LocalSettingsService,
        useValue: {
          ready: async () => settings,
          apply: async (changes: LocalSettings) => void Object.assign(settings, changes),
          hasOfflineFeature: () => !!settings.offlineFeatures?.length,
        },
      },
      {
        provide: StorageService,
        useValue: new FakeStorage(stored),
      },
      {
        provide: ResponseCache,
        useValue: { clearAll: vi.fn(async () => undefined), clearGroup: async () => undefined },
      },
      { provide: Platform, useValue: { is: (name: string) => this.platforms.includes(name) } },
      { provide: TranslateService, useValue: { instant: (key: string) => key } },
      { provide: ToastController, useValue: this },
      { provide: ModalController, useValue: {} },
    ];
  }

  /**
   * A toast without buttons has no result. Otherwise `pressed` serves once: after 'refresh' the
   * next toast is answered with 'close' unless the test sets it again.
   */
  private showToast(options: ShowToastOptions): ToastResult | void {
    this.toasts.push(options);
    if (!options.buttons) return;
    const role = this.pressed ?? 'close';
    this.pressed = undefined;
    return { role };
  }

  private handle(request: HttpRequest<unknown>): Observable<HttpResponse<unknown>> {
    const { url, body, headers } = request;
    const isProbe = url.endsWith('/api/node/info');
    // Counted before a server is looked for, so probes that fail count as well.
    if (isProbe) this.probes++;
    const server = [...this.servers.keys()].find((address) => url.startsWith(`${address}/`));
    // Status 0 is how Angular reports that no response came at all, as opposed to an error the
    // server sent.
    if (!server || this.deviceType === 'none') {
      return throwError(() => new HttpErrorResponse({ url, status: 0 }));
    }
    if (isProbe) {
      return of(new HttpResponse({ body: { softwareVersion: this.servers.get(server) } }));
    }
    const { operationName, variables } = body as FakeRequest;
    const authorization = headers.getAll('Authorization');
    const fakeRequest = { operationName, variables, authorization, url };
    // Recorded before `answer` runs, so a request whose answer fails or never comes is listed too.
    this.requests.push(fakeRequest);
    // Within `defer` an exception thrown by `answer` becomes an error of the stream, and the
    // promise lets `answer` return a value or a promise alike.
    return defer(() => from(Promise.resolve(this.answer(fakeRequest)))).pipe(
      mergeMap((data) => of(new HttpResponse({ body: toBody(data) }))),
    );
  }
}

/**
 * Anything with a truthy `code` is written as an error: { code: 5, message: 'x' } becomes one
 * entry whose message is that object as JSON text. Null has no code and is sent as data.
 */
function toBody(data: unknown): unknown {
  const { code, message } = (data ?? {}) as AppError;
  return code ? { errors: [{ message: JSON.stringify({ code, message }) }] } : { data };
}
