/*
 * Drives the page through links and server answers that the tests release one by one. One account
 * object serves all tests: `open` resets it, creates the page without its template and returns
 * functions that follow a link or answer for an address. Each of these waits a turn, so that the
 * page has reacted before its signals are read.
 */
import { TestBed } from '@angular/core/testing';
import { ActivatedRoute, provideRouter } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { EMPTY, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { RegisterConfirmPage } from './register-confirm.page';

describe('RegisterConfirmPage', () => {
  // The open confirmations by address: calling an entry is the server's answer, so answers can
  // come in another order than the links.
  const answers: Record<string, (isConfirmed: boolean) => void> = {};
  const accounts = {
    account: undefined as { email: string } | undefined,
    onLogin: EMPTY,
    onLogout: new Subject<void>(),
    ready: async () => undefined,
    // Reads the account at the time of the call, so the page sees the logout below at once.
    isLogin: () => !!accounts.account,
    logout: vi.fn(async () => {
      accounts.account = undefined;
      accounts.onLogout.next();
    }),
    confirmEmail: (email: string) => new Promise<boolean>((resolve) => (answers[email] = resolve)),
    // Fails each time, to show that a confirmation does not depend on it.
    refresh: async () => Promise.reject(new Error('offline')),
  };

  async function open(user?: string) {
    accounts.account = user ? { email: user } : undefined;
    // The mock outlives a single test, and its earlier calls would otherwise be counted in the
    // next one.
    accounts.logout.mockClear();
    // A plain Subject keeps no value for late subscribers: a link followed before the page has
    // subscribed would be lost, hence the turn after its creation.
    const params = new Subject<{ email: string; code: string }>();
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AccountService, useValue: accounts },
        { provide: ConfigService, useValue: { config: EMPTY } },
        { provide: NetworkService, useValue: { online: true } },
        { provide: PlatformService, useValue: { ready: async () => undefined } },
        { provide: ActivatedRoute, useValue: { params } },
      ],
    }).overrideComponent(RegisterConfirmPage, { set: { template: '', imports: [] } });
    const page = TestBed.createComponent(RegisterConfirmPage).componentInstance;
    await turn();
    const follow = async (email: string) => {
      params.next({ email, code: '1' });
      await turn();
    };
    const answer = async (email: string, isConfirmed: boolean) => {
      answers[email](isConfirmed);
      await turn();
    };
    return { page, follow, answer };
  }

  // A timer runs after the promise callbacks that are already queued, and those that they queue in
  // turn, so chains of awaits that wait for nothing else are through.
  const turn = () => new Promise((resolve) => setTimeout(resolve));

  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
  });

  it('shows a confirmed address as confirmed though the account cannot be refreshed', async () => {
    const { page, follow, answer } = await open('a@example.org');
    await follow('a@example.org');
    expect(page.loading()).toBe(true);
    await answer('a@example.org', true);
    expect([page.loading(), page.error(), page.isLogin()]).toEqual([false, null, true]);
    expect(accounts.logout).not.toHaveBeenCalled();
  });

  it('logs out whose address is another one', async () => {
    const { page, follow } = await open('b@example.org');
    // The confirmation itself stays unanswered: the logout comes before it and alone turns
    // `isLogin` off.
    await follow('a@example.org');
    expect(page.isLogin()).toBe(false);
  });

  it('shows the answer to the last link alone', async () => {
    const { page, follow, answer } = await open();
    await follow('a@example.org');
    await answer('a@example.org', false);
    expect(page.error()).toBe('ERROR.CONFIRM_ACCOUNT_EMAIL_FAILED');

    await follow('b@example.org');
    // After the first link these are attempts 2 and 3. The answer to 3 ends the loading; the
    // refusal for 2 comes later and must not put its error in place of the success.
    await follow('c@example.org');
    await answer('c@example.org', true);
    await answer('b@example.org', false);
    expect([page.loading(), page.error()]).toEqual([false, null]);
  });
});
