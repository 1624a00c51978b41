/*
 * Drives the account page without its template, against a fake account service whose logins,
 * logouts, added fields and mail failures the tests set off by hand. The real validators build the
 * form, so validity and disabled fields are those of the application. Each test starts with a
 * logged-in user whose data the page has already taken over.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { BehaviorSubject, Subject, Subscription } from 'rxjs';
import { Account } from '@core/account/account';
import { AccountService } from '@core/account/account.service';
import { NetworkService } from '@core/network/network.service';
import { APP_LOCALES } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { AccountPage } from './account.page';

/**
 * A complete account with a confirmed address, so that the form is valid until a test spoils it.
 */
const ACCOUNT = {
  id: 3,
  firstName: 'Ana',
  lastName: 'Ruiz',
  email: 'ana@example.org',
  pubkey: 'G2CBgZBPLe6FSFUgpx2Jf1Aqsgta6iib3vmDRA1yLiqU',
  statusId: 1,
  profiles: ['USER'],
  settings: { id: 3, locale: 'fr', latLongFormat: 'DD' as const, content: '{}' },
};
/**
 * Required and disabled at once: the user has to have one but cannot choose it.
 */
const DEPARTMENT: FormFieldDefinition = {
  key: 'department',
  label: 'Department',
  type: 'entity',
  extra: { account: { required: true, disabled: true } },
};

class FakeAccounts {
  account?: Account = Account.fromObject(ACCOUNT);
  readonly onLogin = new Subject<Account>();
  readonly onLogout = new Subject<void>();
  /**
   * A subscriber gets the current list at once. That first value makes the page fill and open its
   * form during `ngOnInit`, without any login event.
   */
  readonly $additionalFields = new BehaviorSubject<FormFieldDefinition[]>([]);
  readonly sent: string[] = [];
  mailFailure?: Error;

  get additionalFields(): FormFieldDefinition[] {
    return this.$additionalFields.value;
  }

  isLogin(): boolean {
    return !!this.account;
  }

  listenChanges(): Subscription {
    return new Subscription();
  }

  /**
   * Changes are laid over the constant and not over the current account, so a second call drops
   * what the first one changed.
   */
  change(changes: Partial<typeof ACCOUNT>): void {
    this.account = Account.fromObject({ ...ACCOUNT, ...changes });
    this.onLogin.next(this.account);
  }

  /** As when the server no longer knows the user. */
  async refresh(): Promise<never> {
    // The order matters: the account is gone before the logout is announced, and the failure
    // reaches the page after both.
    this.account = undefined;
    this.onLogout.next();
    throw { message: 'ERROR.UNAUTHORIZED' };
  }

  async sendConfirmationEmail(email: string, locale: string): Promise<void> {
    // Failing mails are not recorded, so `sent` lists those that went through.
    if (this.mailFailure) throw this.mailFailure;
    this.sent.push(`${email} ${locale}`);
  }
}

describe('AccountPage', () => {
  let accounts: FakeAccounts;
  let page: AccountPage;

  // The failures provoked here are logged by the page, so `console.error` is silenced.
  // `detectChanges` runs `ngOnInit`, after which the page listens to the fake.
  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    accounts = new FakeAccounts();
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: AccountService, useValue: accounts },
        { provide: NetworkService, useValue: { online: true } },
        { provide: APP_LOCALES, useValue: [] },
        { provide: LocalSettingsService, useValue: { getFieldDisplayAttributes: () => ['name'] } },
      ],
    }).overrideComponent(AccountPage, { set: { template: '', imports: [] } });
    const fixture = TestBed.createComponent(AccountPage);
    fixture.detectChanges();
    page = fixture.componentInstance;
  });

  // Only the first name is dirty, so the last name follows the account while 'Anne' stays.
  // Cancelling then shows the latest account, 'Hannah', and not the one the page was opened with.
  it('keeps what is being typed when the account changes elsewhere, until it is reset', () => {
    const { firstName, lastName } = page.form.controls;
    firstName.setValue('Anne');
    firstName.markAsDirty();
    accounts.change({ firstName: 'Hannah', lastName: 'Ruiz Gil' });
    expect([firstName.value, lastName.value, page.dirty]).toEqual(['Anne', 'Ruiz Gil', true]);
    page.cancel();
    expect([firstName.value, page.dirty]).toEqual(['Hannah', false]);
  });

  it('shows a field that the application adds later, and lets nobody change it', () => {
    accounts.$additionalFields.next([DEPARTMENT]);
    const enabled = Object.entries(page.form.controls).filter(([, control]) => control.enabled);
    expect(page.form.controls['department'].value).toBe(accounts.account!.department);
    expect(enabled.map(([name]) => name)).toEqual(
      expect.not.arrayContaining(['department', 'email', 'mainProfile', 'pubkey']),
    );
  });

  // The error has to outlive the logout, which empties and disables the form on the way.
  it('is empty and closed when a refresh ends the login', async () => {
    await page.refresh();
    expect([page.error, page.loading(), page.form.disabled]).toEqual([
      'ERROR.UNAUTHORIZED',
      false,
      true,
    ]);
    expect(page.form.controls['lastName'].value).toBeNull();
  });

  it.each([
    ['lastName', 0],
    ['settings.locale', 1],
  ])('leads to the tab of an invalid %s', async (name, tab) => {
    // Starts on the other tab, as the test would otherwise pass without any move.
    page.tabIndex.set(1 - tab);
    page.form.get(name)!.setValue(null);
    await page.save();
    expect(page.tabIndex()).toBe(tab);
  });

  // A status of 0 counts as unconfirmed, just like 2. Without an address there is nothing to
  // confirm, whatever the status.
  it.each([
    [1, 'ana@example.org', false],
    [2, 'ana@example.org', true],
    [0, 'ana@example.org', true],
    [2, '', false],
  ])('with the status %s and the address "%s", asks to confirm it: %s', (statusId, email, asks) => {
    accounts.change({ statusId, email });
    expect(page.email().notConfirmed).toBe(asks);
  });

  // The first call happens while the address is confirmed and sends nothing, the second fails, the
  // third succeeds. That leaves exactly one mail, in the language of the user's settings.
  it('sends the mail again, and forgets an earlier failure', async () => {
    await page.sendConfirmationEmail();
    accounts.change({ statusId: 2 });
    accounts.mailFailure = new Error('No mail today');
    await page.sendConfirmationEmail();
    expect(page.email()).toMatchObject({ sending: false, error: 'No mail today' });

    accounts.mailFailure = undefined;
    await page.sendConfirmationEmail();
    expect(page.email()).toMatchObject({ sending: false, sent: true, error: null });
    expect(accounts.sent).toEqual(['ana@example.org fr']);
  });
});
