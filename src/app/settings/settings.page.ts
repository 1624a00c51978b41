/*
 * Loads the device settings into a form, lets the user edit them and stores them again. The
 * options live in a child form, whose array is turned into an object on saving. The data field
 * keeps the last loaded or saved values and is the baseline for undoing and for inheritance. While
 * the device follows its user, language and format are computed and their controls disabled, and
 * this is worked out again after loading, saving, and a login or logout. A changed server address
 * also restarts the network.
 */
import { Component, inject, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormArray } from '@angular/forms';
import { Router } from '@angular/router';
import { map, merge } from 'rxjs';
import { FormErrorComponent } from '@app/form-error.component';
import { FormPage } from '@app/form-page';
import { AccountService } from '@core/account/account.service';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNilOrBlank, LAT_LONG_FORMATS, toBoolean } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { EntityUtils } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { readPeer } from '@core/network/peer';
import { goOnline } from '@core/network/require-online';
import { PlatformService } from '@core/platform/platform.service';
import { APP_LOCALES, LocalSettings, UsageMode } from '@core/settings/local-settings';
import { PropertiesForm } from '@shared/forms/properties.form';
import { SharedModule } from '@shared/shared.module';
import { LocalSettingsValidatorService } from './local-settings-validator';

/** What the preferences of the logged-in user can decide for the device. */
const INHERITED_FIELDS = ['locale', 'latLongFormat'] as const;

/** Lets users adapt the application on this device: its language, its server, and how data is entered. */
@Component({
  selector: 'page-settings',
  imports: [FormErrorComponent, SharedModule],
  templateUrl: './settings.page.html',
  styleUrl: './settings.page.scss',
  host: { class: 'ion-page' },
})
export class SettingsPage extends FormPage<LocalSettings> {
  private readonly platform = inject(PlatformService);
  private readonly network = inject(NetworkService);
  private readonly accountService = inject(AccountService);
  private readonly router = inject(Router);

  readonly mobile = this.platform.mobile;
  readonly usageModes: UsageMode[] = ['FIELD', 'DESK'];
  readonly latLongFormats = LAT_LONG_FORMATS;
  readonly locales = inject(APP_LOCALES);
  readonly propertyDefinitions = [...this.settings.optionDefs];
  readonly isLogin = signal(this.accountService.isLogin());
  /**
   * The event serves as a trigger only; the value is read from the network service.
   */
  protected readonly isOffline = toSignal(
    this.network.onNetworkStatusChanges.pipe(map(() => this.network.offline)),
  );
  private readonly optionsForm = viewChild.required(PropertiesForm);
  /** What the form was filled from, then what was saved last. */
  private data: LocalSettings = {};

  constructor() {
    super(inject(LocalSettingsValidatorService).getFormGroup());
  }

  get accountInheritance(): boolean {
    return this.form.controls['accountInheritance'].value;
  }

  get propertiesForm(): FormArray {
    return this.form.controls['properties'] as FormArray;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    void this.start();
  }

  override enable(options?: FormUpdateOptions): void {
    // This enables the inherited fields too, so updateInheritedFields has to come last to disable
    // them again.
    super.enable(options);
    this.optionsForm().enable(options);
    this.updateInheritedFields();
  }

  override disable(options?: FormUpdateOptions): void {
    super.disable(options);
    // A required view child throws if it is read before the view exists, so the options form is
    // not touched during loading.
    if (!this.loading()) this.optionsForm().disable(options);
  }

  /** Shows the settings as they are, without the changes made here. */
  async load(): Promise<void> {
    this.loading.set(true);
    console.info('[settings] Loading settings...');
    const { settings } = this.settings;
    let { peerUrl } = settings;
    if (isNilOrBlank(peerUrl)) {
      // A record without an address takes that of the current server, which is read after the
      // network is ready.
      await this.network.ready();
      peerUrl = this.network.peer?.url;
    }
    // Fills the gaps of an incomplete record: one that holds just an address gets inheritance
    // switched on, the format DDMMSS and the mode DESK.
    this.updateView({
      ...settings,
      accountInheritance: toBoolean(settings.accountInheritance, true),
      locale: this.settings.locale,
      latLongFormat: settings.latLongFormat || 'DDMMSS',
      usageMode: settings.usageMode || 'DESK',
      peerUrl,
    });
  }

  updateView(settings: LocalSettings): void {
    // Comes first, and enable follows after the form is filled, because enable works out the
    // inherited fields from both this baseline and the inheritance control.
    this.data = settings;
    const { properties, ...values } = settings;
    this.optionsForm().setValue(properties ?? {});
    this.form.patchValue(values);
    this.markAsPristine();
    this.error = null;
    this.enable();
    this.loading.set(false);
  }

  async save(event?: Event): Promise<void> {
    event?.preventDefault();
    if (this.saving()) return;
    // Blank rows go before the validity check, so that they don't block the save.
    this.optionsForm().removeAllEmpty();
    this.error = null;
    const { peerUrl } = this.form.controls;
    // Undefined for an untouched address, which then causes neither a refusal nor a restart.
    const peer = peerUrl.dirty ? readPeer(peerUrl.value) : undefined;
    // Stored, a wrong address would keep the application from finding its server at the next start.
    if ((peerUrl.dirty && !peer) || this.optionsForm().invalid) {
      this.showErrors();
      return;
    }

    console.info('[settings] Saving local settings...');
    this.saving.set(true);
    const value = this.getValue();
    // Stores the address as readPeer has read it, and starts an empty page history with the new
    // server.
    if (peer) Object.assign(value, { peerUrl: peer.url, pageHistory: [] });
    this.disable();
    try {
      await this.settings.apply(value, { persistImmediate: true });
      // Reached only when the settings were stored. After a failure the old baseline stays, and
      // the form remains dirty.
      this.data = { ...this.data, ...value };
      this.markAsPristine();
      // Runs after storing, so a failed restart is shown as an error although the settings are
      // already saved.
      if (peer) await this.network.restart(peer);
    } catch (error) {
      console.error('[settings] Cannot save the settings', error);
      this.showError(error);
    }
    // Runs after success and failure alike, since the catch block does not throw again. It also
    // disables the inherited fields once more.
    this.enable();
    this.saving.set(false);
  }

  /** The form's value, and the user's preferences where the device follows them. */
  getValue(): Partial<LocalSettings> {
    const inherited = this.getInheritedValues();
    if (inherited) console.debug('[settings] Applying account inheritance', inherited);
    // form.value leaves out disabled controls in an enabled form, so language and format are
    // missing while they are inherited. Spread last, the inherited values add them.
    return { ...this.getJsonValueToSave(), ...inherited };
  }

  getJsonValueToSave(): Partial<LocalSettings> {
    // With equal keys the last row wins: zoom 3 followed by zoom 7 gives zoom 7.
    const properties = EntityUtils.getPropertyArrayAsObject(this.optionsForm().value);
    return { ...this.form.value, properties };
  }

  /** Switched off, it brings back what the device had. */
  setAccountInheritance(value: boolean): void {
    const control = this.form.controls['accountInheritance'];
    // Read before the control changes, to tell a real switch from a repeated call. Setting false
    // twice must not discard a language that was edited in between.
    const wasOn = control.value;
    control.setValue(value);
    // Compared with the baseline, so a switch back to the stored value does not mark the control
    // by itself.
    if (value !== this.data.accountInheritance) control.markAsDirty();
    if (wasOn && !value) {
      const { locale, latLongFormat } = this.data;
      this.form.patchValue({ locale, latLongFormat });
    }
    this.updateInheritedFields();
  }

  async showSelectPeerModal(): Promise<void> {
    const peer = await this.network.showSelectPeerModal({
      canCancel: true,
      allowSelectDownPeer: true,
    });
    // Without a chosen address, the form stays as it was.
    if (!peer?.url) return;
    const { peerUrl } = this.form.controls;
    peerUrl.setValue(peer.url);
    // save reads the address only if the control is dirty, and setValue alone does not make it so.
    peerUrl.markAsDirty();
    this.markForCheck();
  }

  async setForceOffline(value: boolean): Promise<void> {
    await this.network.setForceOffline(value);
  }

  /** Only a server can fill it again. */
  async clearCache(event?: Event): Promise<void> {
    const { alertCtrl, network, translate } = this;
    // The callback gives goOnline a way to begin again. The question comes after this, so nobody
    // confirms a step that can't be taken.
    if (!(await goOnline(network, () => this.clearCache()))) return;
    if (!(await Alerts.askActionConfirmation(alertCtrl, translate, true, event))) return;
    await network.clearCache();
    this.settings.outdateOfflineFeatures();
    void this.platform.showToast({ type: 'info', message: 'INFO.CACHE_CLEARED' });
  }

  override cancel(): void {
    void this.load();
  }

  /** The address of the page stays, so that Back leads to the page before. */
  async close(): Promise<void> {
    if (!this.saving()) await this.router.navigateByUrl('/', { skipLocationChange: true });
  }

  private async start(): Promise<void> {
    await this.platform.ready();
    await this.load();
    const { accountService, network } = this;
    // After a reload, the login is restored while the page opens.
    this.isLogin.set(accountService.isLogin());
    this.follow(merge(accountService.onLogin, accountService.onLogout), () => {
      this.isLogin.set(accountService.isLogin());
      // Enabling one control of a disabled group makes the group enabled again, so nothing is
      // touched while a save has the form disabled. The enable at its end catches up.
      if (this.enabled) this.updateInheritedFields();
    });
    this.follow(network.onNetworkStatusChanges, () => {
      // The address check depends on the network: going offline clears its error, and coming back
      // asks the server again.
      if (this.enabled) this.form.controls['peerUrl'].updateValueAndValidity();
    });
  }

  /** What the device takes over from the user is shown, and can't be edited. */
  private updateInheritedFields(): void {
    const inherited = this.getInheritedValues();
    // The values are set before the controls are disabled. Without inheritance nothing is patched,
    // so the user's edits stay and the fields become editable.
    if (inherited) this.form.patchValue(inherited);
    for (const name of INHERITED_FIELDS) {
      const control = this.form.controls[name];
      if (inherited) control.disable();
      else control.enable();
    }
    this.markForCheck();
  }

  /** A device that follows its user already may have got another language on the home page since. */
  private getInheritedValues(): Partial<LocalSettings> | undefined {
    const { settings } = this.accountService.account ?? {};
    // Undefined tells the callers that language and format belong to the device: nobody is logged
    // in, the account has no settings, or following is switched off.
    if (!settings || !this.accountInheritance) return undefined;
    const latLongFormat = settings.latLongFormat || this.data.latLongFormat;
    // The user's language counts only if the baseline did not follow yet. With fr in the account
    // and en on the device, switching it on gives fr; a device that followed already keeps en.
    const locale = !this.data.accountInheritance && settings.locale;
    return { latLongFormat, locale: locale || this.settings.locale };
  }
}
