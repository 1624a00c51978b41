/*
 * Drives the modal through its rendered template, with a fake HTTP backend and a fake modal
 * controller. A test opens the modal with a list of addresses, answers the pending node requests
 * in an order of its own, then looks at the rows or at the peers passed to `dismiss`. The minimum
 * version is 2.0.0 throughout, which makes 1.9.0 too old.
 */
import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { Peer } from './peer';
import { SelectPeerModal } from './select-peer.modal';

describe('SelectPeerModal', () => {
  let fixture: ComponentFixture<SelectPeerModal>;
  let http: HttpTestingController;
  // Shared by all tests, so those that look at its calls clear it first.
  const dismiss = vi.fn();

  function open(inputs: Partial<SelectPeerModal>, urls: string[]): void {
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        provideHttpClientTesting(),
        provideTranslateService(),
        { provide: ModalController, useValue: { dismiss } },
        { provide: ENVIRONMENT, useValue: { peerMinVersion: '2.0.0' } },
      ],
    });
    // Servers that don't answer are logged as errors, which is expected here.
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    http = TestBed.inject(HttpTestingController);
    fixture = TestBed.createComponent(SelectPeerModal);
    const peers = new Subject<Peer[]>();
    // The inputs have to be there before the first change detection, which runs `ngOnInit` and
    // subscribes to `peers`. The list is emitted after it, since a subject doesn't replay.
    Object.assign(fixture.componentInstance, { peers, ...inputs });
    fixture.detectChanges();
    peers.next(urls.map((url) => Peer.parseUrl(url)));
  }

  // Without a version the request fails, as for a server that is down.
  async function answer(url: string, softwareVersion?: string): Promise<void> {
    const request = http.expectOne(`${url}/api/node/info`);
    if (softwareVersion) request.flush({ softwareVersion });
    else request.error(new ProgressEvent('error'));
    // Lets the promises behind the answer run to their end before the wait for rendering.
    await new Promise((resolve) => setTimeout(resolve));
    await fixture.whenStable();
  }

  const items = (): HTMLElement[] => [...fixture.nativeElement.querySelectorAll('ion-item')];
  const names = () => items().map((item) => item.querySelector('h2')?.textContent?.trim());

  // The order of answers is b, a, c. Only b shows at first; at the end a comes last although its
  // name sorts first, because it is down.
  it('lists the servers as they answer, the unreachable ones last', async () => {
    open({}, ['http://c', 'http://b', 'http://a']);
    await answer('http://b', '2.0.0');
    expect(names()).toEqual(['b']);
    await answer('http://a');
    await answer('http://c', '2.0.0');
    expect(names()).toEqual(['b', 'c', 'a']);
  });

  it.each([
    [true, ['http://down', 'http://old', 'http://good']],
    [false, ['http://good']],
  ])('lets an unusable server be picked: %s', async (allowSelectDownPeer, picked) => {
    dismiss.mockClear();
    open({ allowSelectDownPeer }, ['http://down', 'http://old', 'http://good']);
    await answer('http://down');
    await answer('http://old', '1.9.0');
    await answer('http://good', '2.1.0');
    // The fake `dismiss` leaves the modal open, so one test can click all rows. Both sides are
    // sorted below because the rows don't stand in the order of the input.
    items().forEach((item) => item.click());
    expect(dismiss.mock.calls.map(([peer]) => peer.url).sort()).toEqual([...picked].sort());
  });

  it('has no way out when the user must choose', async () => {
    open({ canCancel: false }, []);
    await fixture.whenStable();
    expect(fixture.nativeElement.querySelectorAll('ion-buttons ion-button')).toHaveLength(0);
  });

  // The first address lacks a scheme and gets https; the second loses its spaces and its last
  // slash. An undefined version stands for no answer.
  it.each([
    ['sea.example.org', 'https://sea.example.org', '2.0.0', undefined],
    [' http://10.0.0.7:8080/ ', 'http://10.0.0.7:8080', '2.0.0', undefined],
    ['sea.example.org', 'https://sea.example.org', '1.9.0', 'NOT_COMPATIBLE_HELP'],
    ['sea.example.org', 'https://sea.example.org', undefined, 'OFFLINE'],
  ])('takes the typed address "%s" when %s answers with %s', async (text, url, version, error) => {
    dismiss.mockClear();
    // With no listed servers, the typed address causes the only request.
    open({ canCancel: false, allowSelectDownPeer: false }, []);
    const input: HTMLInputElement = fixture.nativeElement.querySelector('input');
    input.value = text;
    input.dispatchEvent(new Event('input'));
    fixture.nativeElement.querySelector('form').requestSubmit();
    await answer(url, version);
    expect(dismiss.mock.calls.map(([peer]) => peer.url)).toEqual(error ? [] : [url]);
    const shown = fixture.nativeElement.querySelector('mat-error')?.textContent.trim();
    // No translations are loaded, so the message shown is its key, compared by its last part.
    expect(shown?.split('.').at(-1)).toBe(error);
  });
});
