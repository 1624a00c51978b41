/*
 * Supplies what a trip page injects, with plain objects in place of the services, so that a spec
 * runs without a server. One object plays the trip service and keeps a single trip, which load
 * returns and save completes with an id. The spec steers the rest through its options: it sends
 * the program when it likes, answers the alerts and chooses the route, the usage mode and the
 * stored filter. Streams of changes from elsewhere stay silent, so nothing happens that the spec
 * hasn't caused.
 */
import { EnvironmentProviders, Provider } from '@angular/core';
import { ActivatedRoute, Params, provideRouter } from '@angular/router';
import { AlertController } from '@ionic/angular';
import { provideIonicAngular } from '@ionic/angular/provide';
import { provideTranslateService } from '@ngx-translate/core';
import { NEVER, Observable, of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { Outbox } from '@data/services/outbox';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { MetierRefService } from '@referential/services/metier-ref.service';
import { PersonService } from '@referential/services/person.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { PagePreloading } from '@shared/routing/link-preloading';
import { Trip } from '@trip/model/trip';
import { TripService } from '@trip/services/trip.service';

/** Keeps one trip, as a page gets and saves it. */
export class TripServiceFixture {
  /**
   * Read again at every load, so a spec can replace it and then reload the page. Undefined when
   * the page is for a new trip.
   */
  trip?: Trip;
  readonly load = vi.fn(async () => this.trip);
  /**
   * Writes into the trip it was given and returns that same object. A trip without an id gets -1,
   * as one kept on the device, while id 3 stays 3.
   */
  readonly save = vi.fn(async (trip: Trip, _options?: object) =>
    Object.assign(trip, { id: trip.id ?? -1 }),
  );
  readonly giveWay = vi.fn(async (_trip: Trip) => 44);
  readonly control = vi.fn();
  readonly terminate = vi.fn();
  readonly validate = vi.fn();
  readonly unvalidate = vi.fn();
  readonly qualify = vi.fn();
  listenChanges = (): Observable<Trip> => NEVER;
  canUserWrite = () => true;
}

export interface TripPageOptions {
  service: TripServiceFixture;
  /**
   * Sent by the spec, so the time before the program is known can be tested as well.
   */
  program$: Observable<Program>;
  loadPmfms: (
    programLabel: string,
    options?: { acquisitionLevel?: string; gearId?: number },
  ) => Promise<DenormalizedPmfmStrategy[]>;
  /** Gives the role of the button that answers a question. */
  answer: (question: string) => string;
  params?: Params;
  queryParams?: Params;
  /**
   * 'DESK' when left out or undefined.
   */
  usageMode?: UsageMode;
  /** What the list of trips was last filtered by. */
  filter?: object;
}

/** All that a page of a trip asks for, without a server. */
export function provideTripPage({
  service,
  program$,
  loadPmfms,
  answer,
  params = {},
  queryParams = {},
  usageMode = 'DESK',
  filter,
}: TripPageOptions): (Provider | EnvironmentProviders)[] {
  // Shared by four referential services: searches find nothing, and a single load gives back a
  // bare object with the id asked for.
  const suggest = {
    suggest: async () => [],
    loadAll: async () => ({ data: [] }),
    load: async (id: number) => ({ id }),
  };
  const settings = {
    usageMode,
    mobile: false,
    isUsageMode: (mode: UsageMode) => mode === usageMode,
    // The mode passed in goes before that of the settings: under 'DESK', isOnFieldMode('FIELD') is
    // true and isOnFieldMode() is false.
    isOnFieldMode: (mode?: UsageMode) => (mode ?? usageMode) === 'FIELD',
    getFieldDisplayAttributes: (_: string, attributes?: string[]) => attributes ?? ['label'],
    // Any page and any setting other than 'filter' gives undefined.
    getPageSettings: (_: string, name: string) => (name === 'filter' ? filter : undefined),
    addToPageHistory: async () => undefined,
    removePageHistory: async () => true,
    onChange: NEVER,
  };
  // The answer is asked for when the alert is created and handed over at its dismissal. Nothing is
  // drawn, so no spec has to look for a button.
  const createAlert = async ({ message }: { message: string }) => {
    const role = answer(message);
    return { present: async () => undefined, onDidDismiss: async () => ({ role }) };
  };
  // The environment says production, which turns off the debug flag of the editor, and with it the
  // developer actions and the log of the program.
  return [
    provideIonicAngular(),
    provideRouter([]),
    provideTranslateService(),
    {
      provide: ActivatedRoute,
      useValue: { snapshot: { params, queryParams }, queryParams: of(queryParams) },
    },
    { provide: TripService, useValue: service },
    { provide: LocalSettingsService, useValue: settings },
    { provide: ENVIRONMENT, useValue: { production: true, listenRemoteChanges: true } },
    { provide: PlatformService, useValue: {} },
    { provide: UserEventService, useValue: {} },
    { provide: StrategyRefService, useValue: { listenChangesByProgram: () => NEVER } },
    {
      provide: Outbox,
      useValue: { watch: () => of([]), watchArrival: () => NEVER, onConflict: NEVER },
    },
    { provide: AccountService, useValue: { onLogin: NEVER, isSupervisor: () => false } },
    { provide: NetworkService, useValue: { online: true, onNetworkStatusChanges: of('wifi') } },
    {
      provide: ProgramRefService,
      useValue: {
        // Gives the same stream for any label, so the spec must send a program that fits the trip.
        watchByLabel: () => program$,
        listenChanges: () => NEVER,
        loadProgramPmfms: loadPmfms,
        canUserWrite: () => true,
      },
    },
    ...[ReferentialRefService, VesselSnapshotService, PersonService, MetierRefService].map(
      (provide) => ({ provide, useValue: suggest }),
    ),
    { provide: AlertController, useValue: { create: createAlert } },
    { provide: PagePreloading, useValue: { expect: () => undefined } },
  ];
}
