/*
 * Keeps one form in step with the account that the account service holds. Logins and newly added
 * fields fill the untouched controls, a logout empties and closes the form, and saving or
 * refreshing closes it for as long as the server is asked. Both of these end in `enableIfLogin`,
 * because the login may be lost on the way. The signals `loading`, `saving` and `email` tell the
 * template what is going on.
 */
import { Component, inject, signal } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { addIcons } from 'ionicons';
import { alertCircle, person, refresh, settings } from 'ionicons/icons';
import { Subscription, timer } from 'rxjs';
import { FormErrorComponent, getErrorText } from '@app/form-error.component';
import { FormPage } from '@app/form-page';
import { requireOnline } from '@core/network/require-online';
import { Account } from '@core/account/account';
import { AccountService } from '@core/account/account.service';
import { AppFormUtils, FormValue } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { LAT_LONG_FORMATS } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { StatusIds, UserProfileLabels } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { APP_LOCALES } from '@core/settings/local-settings';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { SharedModule } from '@shared/shared.module';
import { AccountValidatorService } from './account-validator';
import { UserSettingsValidatorService } from './user-settings-validator';

interface EmailConfirmation {
  notConfirmed: boolean;
  sending: boolean;
  sent: boolean;
  error: string | null;
}

/**
 * The state before any login and after a logout, when there is no address to ask about.
 */
const CONFIRMED: EmailConfirmation = {
  notConfirmed: false,
  sending: false,
  sent: false,
  error: null,
};

/**
 * How long `save` waits, after changing the tab, before it points at the errors.
 */
const TAB_DELAY_MS = 300;

/** Shows users the account that the server keeps for them, and lets them change their names and preferences. */
@Component({
  selector: 'page-account',
  imports: [FormErrorComponent, SharedModule, TabLabelComponent],
  templateUrl: './account.page.html',
  styleUrl: './account.page.scss',
  host: { class: 'ion-page' },
})
export class AccountPage extends FormPage<Account> {
  private readonly accountService = inject(AccountService);
  private readonly accountValidator = inject(AccountValidatorService);
  private readonly network = inject(NetworkService);

  readonly locales = inject(APP_LOCALES);
  readonly latLongFormats = LAT_LONG_FORMATS;
  readonly isLogin = signal(false);
  readonly submitted = signal(false);
  readonly tabIndex = signal(0);
  readonly additionalFields = signal<FormFieldDefinition[]>([]);
  /** Whether the address still has to be confirmed, and how asking for another mail goes. */
  readonly email = signal<EmailConfirmation>(CONFIRMED);
  /**
   * Set exactly while the page listens to changes on the server.
   */
  private remoteChanges?: Subscription;

  /**
   * `this` does not exist before `super`, so the services needed to build the form are injected
   * here a second time. Without an account the controls start with their defaults.
   */
  constructor() {
    const { account } = inject(AccountService);
    const form = inject(AccountValidatorService).getFormGroup(account);
    form.addControl(
      'settings',
      inject(UserSettingsValidatorService).getFormGroup(account?.settings),
    );
    super(form);
    addIcons({ alertCircle, person, refresh, settings });
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { accountService } = this;
    this.follow(accountService.onLogin, (account) => this.onLogin(account));
    this.follow(accountService.onLogout, () => this.onLogout());
    this.follow(this.onCancel, () => this.showSaved());
    // Controls are added before `onLogin` runs, so that it can fill them and close the read-only
    // ones. Without a login there is nothing to wait for, and loading ends.
    this.follow(accountService.$additionalFields, (fields) => {
      this.setAdditionalFields(fields);
      if (accountService.isLogin()) this.onLogin(accountService.account!);
      else this.loading.set(false);
    });
  }

  override ngOnDestroy(): void {
    this.stopListenChanges();
    super.ngOnDestroy();
  }

  /** What the user is changing stays as it is. */
  onLogin(account: Account): void {
    console.debug('[account] Logged account: ', account);
    this.isLogin.set(true);
    // A control is overwritten as long as it is pristine. If the user has typed a first name and
    // the account brings a new last name, the last name alone changes.
    fillPristine(this.form, AppFormUtils.getFormValueFromEntity(account, this.form));
    // An account without a status, or with status 0, counts as unconfirmed. Without an address
    // there is nothing to confirm.
    const notConfirmed =
      !!account.email && (!account.statusId || account.statusId === StatusIds.TEMPORARY);
    this.email.update((email) => ({ ...email, notConfirmed }));
    // An account can arrive while it is being saved. Opening the form then would let the user type
    // into values that `showSaved` is about to replace, so `save` opens it itself at the end.
    if (this.saving()) return;
    this.enable();
    this.startListenChanges();
    this.loading.set(false);
  }

  /**
   * Typed values are dropped too, since they belonged to the user who has left.
   */
  onLogout(): void {
    this.isLogin.set(false);
    this.email.set(CONFIRMED);
    this.reset();
    this.disable();
    this.stopListenChanges();
  }

  /**
   * Enabling the form opens its controls, so those that the user may not change have to be closed
   * again after each call.
   */
  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    const readonlyFields = this.accountService.additionalFields
      .filter(this.isReadonly)
      .map(({ key }) => key);
    AppFormUtils.disableControls(this.form, ['email', 'mainProfile', 'pubkey', ...readonlyFields]);
    this.markForCheck();
  }

  async refresh(): Promise<void> {
    const { alertCtrl, translate } = this;
    // Refusing leaves the page just as it was. Whoever agrees still keeps the typed values until
    // the server has answered, because `showSaved` runs on success.
    if (this.dirty && !(await Alerts.askToDropChanges(alertCtrl, translate))) return;
    this.error = null;
    this.loading.set(true);
    this.disable();
    try {
      await requireOnline(this.network);
      await this.accountService.refresh();
      this.showSaved();
    } catch (error) {
      console.error('[account] Cannot refresh the account', error);
      this.showError(error);
    }
    this.loading.set(false);
    this.enableIfLogin();
  }

  async save(event?: Event): Promise<void> {
    event?.preventDefault();
    // Validators may still be at work, and a pending form is neither valid nor invalid. The check
    // of `saving` comes after the wait, since another call may have started saving in the
    // meantime.
    await AppFormUtils.waitWhilePending(this.form);
    if (this.saving()) return;
    this.submitted.set(true);
    this.markAsTouched();
    if (this.invalid) {
      AppFormUtils.logFormErrors(this.form, '[account]');
      // Details come first: if both tabs have errors, the first one opens.
      this.tabIndex.set(this.areDetailsInvalid ? 0 : 1);
      // The fields of another tab are there in a moment.
      this.follow(timer(TAB_DELAY_MS), () => this.showErrors());
      return;
    }
    this.saving.set(true);
    this.error = null;
    // Has to be read before `disable`. The value of a form leaves out disabled controls, but that
    // of a wholly disabled form contains them all.
    const account = this.getAccountToSave();
    console.debug('[account] Saving account...', account);
    this.disable();
    try {
      await requireOnline(this.network);
      await this.accountService.saveRemotely(account);
      this.showSaved();
    } catch (error) {
      console.error('[account] Cannot save the account', error);
      this.showError(error);
    }
    // After a failure the typed values are still there to try again, unless the login is gone.
    // `saving` ends first, so that a login arriving from now on opens the form as usual.
    this.saving.set(false);
    this.enableIfLogin();
  }

  /**
   * Tells whether the mail was sent. Failures are not thrown but end up in the `email` signal. The
   * event is stopped only when there is nothing to send.
   */
  async sendConfirmationEmail(event?: Event): Promise<boolean> {
    const address = this.form.controls['email'].value;
    if (!address || !this.email().notConfirmed) {
      event?.preventDefault();
      return false;
    }
    // Takes the language chosen in the form, even if not saved yet, or that of the application
    // when none is chosen.
    const locale = this.form.get('settings.locale')!.value || this.translate.getCurrentLang();
    console.info('[account] Sending confirmation email...');
    this.email.update((email) => ({ ...email, sending: true, error: null }));
    let error: string | null = null;
    try {
      await requireOnline(this.network);
      await this.accountService.sendConfirmationEmail(address, locale);
      console.info('[account] Confirmation email sent.');
    } catch (reason) {
      console.error('[account] Cannot send the confirmation email', reason);
      error = getErrorText(reason);
    }
    this.email.update((email) => ({ ...email, sending: false, sent: !error, error }));
    return !error;
  }

  /**
   * Calling this again while listening changes nothing, so logins that follow each other share one
   * subscription.
   */
  startListenChanges(): void {
    this.remoteChanges ??= this.accountService.listenChanges();
  }

  stopListenChanges(): void {
    this.remoteChanges?.unsubscribe();
    this.remoteChanges = undefined;
  }

  /**
   * Passed to `filter` as a bare function, so it must not use `this`.
   */
  protected isReadonly({ extra }: FormFieldDefinition): boolean {
    return extra?.['account']?.['disabled'] === true;
  }

  /** What stands in the first tab. */
  protected get areDetailsInvalid(): boolean {
    // Additional fields belong to the details as well. Disabled controls are never invalid in
    // Angular, so an empty read-only field does not lead the user here.
    const { settings, ...details } = this.form.controls;
    return Object.values(details).some(({ invalid }) => invalid);
  }

  /** The server has its own names for the profiles. */
  protected get profileText(): string {
    // Finds the profile by the server's label and gives its translation key. A label that belongs
    // to no profile is shown as it is, and a missing one as empty text.
    const label = this.form.controls['mainProfile'].value;
    const profile = Object.entries(UserProfileLabels).find(([, value]) => value === label)?.[0];
    return profile ? `USER.PROFILE_ENUM.${profile}` : (label ?? '');
  }

  /**
   * Unlike `onLogin`, this replaces typed values too. Without an account the values stay, but no
   * longer count as changed.
   */
  private showSaved(): void {
    const { account } = this.accountService;
    if (account) this.setValue(account);
    this.markAsPristine();
  }

  private enableIfLogin(): void {
    if (this.accountService.isLogin()) {
      this.enable();
      this.startListenChanges();
    } else {
      this.onLogout();
    }
  }

  /** Fields can be added to accounts after the page was opened. */
  private setAdditionalFields(fields: FormFieldDefinition[]): void {
    // Controls that exist are left alone, so typed values survive a new list. A field that drops
    // out of the list keeps its control.
    for (const field of fields.filter(({ key }) => !this.form.contains(key))) {
      this.form.addControl(
        field.key,
        new FormControl(null, this.accountValidator.getValidators(field)),
      );
    }
    this.additionalFields.set(
      fields.map((field) =>
        field.type === 'entity'
          ? {
              ...field,
              autocomplete: this.registerAutocompleteField(field.key, field.autocomplete),
            }
          : field,
      ),
    );
  }

  /**
   * Needs a logged-in account. The form goes over the record, and as its value lacks disabled
   * controls, the address, main profile and public key stay those of the record. Settings are
   * merged separately: locale and coordinate format come from the form, while `content`, which it
   * does not edit, is kept.
   */
  private getAccountToSave(): Account {
    const { settings, ...record } = this.accountService.account!.asObject();
    const value = this.form.value;
    return Account.fromObject({
      ...record,
      ...value,
      settings: { ...(settings as object), ...value.settings },
    });
  }
}

/**
 * Nested groups are walked control by control, so one changed setting does not hold back the
 * others. The values need an object for each nested group. `emitEvent: false` keeps subscribers of
 * value changes from taking this for typing.
 */
function fillPristine(group: FormGroup, values: FormValue): void {
  for (const [name, control] of Object.entries(group.controls)) {
    if (control instanceof FormGroup) fillPristine(control, values[name] as FormValue);
    else if (control.pristine) control.setValue(values[name], { emitEvent: false });
  }
}
