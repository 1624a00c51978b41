/*
 * Edits a vessel by modes: a menu action sets the mode, enable then opens only the controls of
 * that mode, and save tells the service whether a new period is declared. Declaring also keeps a
 * copy of the former vessel and demands a later start date. Each update of the view ends the mode,
 * withdraws that demand and points both history tables at the vessel. The mode, the copy and the
 * demand belong together and are cleared together in endMode.
 */
import { Component, inject, ViewChild } from '@angular/core';
import { AbstractControl, FormGroup, ValidatorFn } from '@angular/forms';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { boat, caretDown, informationCircle, pencil, time } from 'ionicons/icons';
import { AccountService } from '@core/account/account.service';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNotNil } from '@core/functions';
import { escapeMessageParams } from '@core/messages/message-params';
import { EntitySource, EntityUtils, ReferentialUtils } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import { HistoryPageReference } from '@core/settings/local-settings';
import { SharedValidators } from '@core/validators/shared-validators';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { AppEntityEditor, UpdateViewOptions } from '@shared/editor/entity-editor';
import { VesselForm } from '@vessel/form/vessel.form';
import { Vessel } from '@vessel/model/vessel';
import { VesselFeatures } from '@vessel/model/vessel-features';
import { VesselRegistration } from '@vessel/model/vessel-registration';
import { VesselSaveOptions, VesselService } from '@vessel/services/vessel.service';
import { EDITED_CONTROLS, VesselEditMode } from './vessel-edit-mode';
import { VesselFeaturesHistoryTable, VesselRegistrationHistoryTable } from './vessel-history.table';

/** Shows one vessel and its history. It is changed in one of five modes, each of which opens what it is about. */
@Component({
  selector: 'app-vessel-page',
  templateUrl: './vessel.page.html',
  styleUrl: './vessel.page.scss',
  imports: [EDITOR_IMPORTS, VesselFeaturesHistoryTable, VesselForm, VesselRegistrationHistoryTable],
  host: { class: 'ion-page' },
})
export class VesselPage extends AppEntityEditor<Vessel> {
  /**
   * Static, so that the form is there before the first change detection; the form getter and
   * registerForms depend on it.
   */
  @ViewChild('vesselForm', { static: true }) vesselForm!: VesselForm;
  @ViewChild('featuresHistoryTable', { static: true })
  featuresHistoryTable!: VesselFeaturesHistoryTable;
  @ViewChild('registrationHistoryTable', { static: true })
  registrationHistoryTable!: VesselRegistrationHistoryTable;

  override defaultBackHref = '/vessels';
  /**
   * Undefined while the vessel is only looked at.
   */
  mode?: VesselEditMode;
  /** As it stood when a change began to be declared. */
  previousVessel?: Vessel;

  private readonly accountService = inject(AccountService);
  /** Takes back the check of a declared period's first day. */
  private forgetMinDate?: () => void;

  constructor() {
    super(Vessel, inject(VesselService), { tabCount: 2, enableListenChanges: false });
    this.historyIcon = { icon: 'boat' };
    addIcons({ boat, caretDown, informationCircle, pencil, time });
  }

  get form(): FormGroup {
    return this.vesselForm.form;
  }
  get editing(): boolean {
    return !!this.mode;
  }
  /**
   * An opened mode can be left even if nothing was typed, but not while the page is loading.
   */
  override get canReset(): boolean {
    return super.canReset || (this.editing && !this.loading);
  }
  get isNewFeatures(): boolean {
    return this.mode === 'newFeatures';
  }
  get isNewRegistration(): boolean {
    return this.mode === 'newRegistration';
  }
  /** One made on the device has no history yet. */
  get canDeclare(): boolean {
    return !!this.data && !EntityUtils.isLocal(this.data);
  }

  /** One made on the device is temporary until the server has it. */
  get canEditStatus(): boolean {
    // Before the data has arrived only the administrator's right counts.
    return this.accountService.isAdmin() && (!this.data || this.canDeclare);
  }

  editFeatures(): void {
    this.start('editFeatures');
  }

  newFeatures(): void {
    // Only what cannot hold for the new period is emptied. The name, the marking and the measures
    // stay as a starting point, as they seldom all change at once.
    this.declare('newFeatures', 'features', ['id', 'startDate', 'endDate', 'qualityFlagId']);
  }

  editRegistration(): void {
    this.start('editRegistration');
  }

  newRegistration(): void {
    // The place is not emptied: a new code is often given in the same country, and
    // withoutFormerCode compares the place later.
    const emptied = ['id', 'registrationCode', 'startDate', 'endDate'];
    this.declare('newRegistration', 'registration', emptied);
  }

  editStatus(): void {
    this.start('editStatus');
  }

  override save(event?: Event): Promise<boolean> {
    // Read before the base class saves, because updateView clears them through endMode. When a
    // period is corrected in place, previousVessel is undefined and both flags are false.
    const { previousVessel, isNewFeatures, isNewRegistration } = this;
    const options: VesselSaveOptions = { previousVessel, isNewFeatures, isNewRegistration };
    return super.save(event, options as DataServiceOptions);
  }

  /** Ends the mode, also when nothing was changed in it. */
  override cancel(): Promise<void> {
    return this.reloadWithConfirmation();
  }

  /** Opens what the mode is about: nothing without one. */
  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    // Whatever the base class has opened is closed again first, so that a control missing from
    // EDITED_CONTROLS stays closed.
    this.form.disable({ emitEvent: false });
    if (!this.mode) return;
    EDITED_CONTROLS[this.mode].forEach((name) => this.form.get(name)!.enable({ emitEvent: false }));
    const lockedDate = this.findLockedDate();
    // Must come after the loop: enabling a group enables its children too, and would open the date
    // again.
    lockedDate?.disable({ emitEvent: false });
    // The steps above are silent, so this one call tells listeners about the outcome.
    this.form.updateValueAndValidity();
  }

  override async updateView(data: Vessel | null, options?: UpdateViewOptions): Promise<void> {
    // Comes first, so that an enable during the update opens nothing and canUserWrite is not
    // refused because of a mode that is over.
    this.endMode();
    await super.updateView(data, options);
    if (isNotNil(data?.id)) {
      // A negative id passes as well: the history services then read the vessel from the device.
      // The tables load without being awaited, so the vessel does not wait for its history.
      const filter = { vesselId: data.id };
      void this.featuresHistoryTable.setFilter(filter);
      void this.registrationHistoryTable.setFilter(filter);
    }
  }

  /**
   * False while a mode is open, so no second mode can be started on top of the first.
   */
  canUserWrite(vessel: Vessel): boolean {
    return (
      !this.editing && this.accountService.canUserWriteDataForDepartment(vessel.recorderDepartment)
    );
  }

  protected registerForms(): void {
    this.addChildForm(this.vesselForm);
  }

  protected setValue(vessel: Vessel): void {
    this.vesselForm.value = vessel;
  }

  /** A closed field goes as it was loaded, and what the form has no field for stays as it is. */
  protected override async getJsonValueToSave(): Promise<EntitySource<Vessel>> {
    // getRawValue also contains disabled controls, which the value of the form would leave out.
    // Most controls are closed in any mode.
    const { features, registration, ...others } = this.form.getRawValue();
    // Later spreads win: the form goes over the loaded data. With loaded features { id: 5, name:
    // 'A' } and a form that gives the name 'B', a correction sends id 5 with 'B'. A new period
    // takes nothing from the loaded one except what the form still shows.
    return {
      ...this.data,
      ...others,
      features: this.isNewFeatures
        ? asNewPeriod(features)
        : { ...this.data?.features, ...features },
      registration: this.isNewRegistration
        ? this.withoutFormerCode(asNewPeriod(registration))
        : { ...this.data?.registration, ...registration },
    };
  }

  protected override async onNewEntity(vessel: Vessel): Promise<void> {
    // On field mode both periods of a new vessel begin now; otherwise the dates are left to the
    // user.
    if (!this.isOnFieldMode) return;
    vessel.features = VesselFeatures.fromObject({ startDate: dayjs() });
    vessel.registration = VesselRegistration.fromObject({ startDate: dayjs() });
  }

  protected override getFirstInvalidTabIndex(): number {
    // The vessel form is on the first tab, and it is the only form registered. -1 means that no
    // tab is invalid.
    return this.vesselForm.invalid ? 0 : -1;
  }

  protected async computeTitle(vessel: Vessel): Promise<string> {
    if (this.isNewData) return this.translate.instant('VESSEL.NEW.TITLE');
    // Features may be missing, and a marking or name that is undefined becomes an empty text in
    // the title.
    const { exteriorMarking = '', name = '' } = vessel.features ?? {};
    return this.translate.instant(
      'VESSEL.EDIT.TITLE',
      escapeMessageParams({ exteriorMarking, name }),
    );
  }

  protected override async computePageHistory(title: string): Promise<HistoryPageReference> {
    return { ...(await super.computePageHistory(title)), subtitle: 'MENU.VESSELS' };
  }

  /** An international code is given by the country of registration, and no field shows it. */
  private withoutFormerCode(next: EntitySource<VesselRegistration>): typeof next {
    const isSameCountry = ReferentialUtils.equals(
      next.registrationLocation,
      this.data?.registration?.registrationLocation,
    );
    return isSameCountry ? next : { ...next, intRegistrationCode: undefined };
  }

  private start(mode: VesselEditMode): void {
    // Does nothing without data or without the right to write, so callers need not ask first.
    if (!this.data || !this.canUserWrite(this.data)) return;
    // Set before enable, which reads the mode to know what to open.
    this.mode = mode;
    this.enable();
    // On a phone, the menu stands far below the fields that it opens.
    void this.scrollToTop();
  }

  private declare(
    mode: VesselEditMode,
    period: 'features' | 'registration',
    emptied: string[],
  ): void {
    // Asked here as well as in start, because the form must not be emptied if the mode will not
    // begin.
    if (!this.data || !this.canUserWrite(this.data)) return;
    // A clone, so that changes to the loaded vessel do not reach the former state that save hands
    // over.
    this.previousVessel = this.data.clone();
    const group = this.form.get(period)!;
    group.patchValue(Object.fromEntries(emptied.map((name) => [name, null])));
    // Added before start: a new validator has no effect until validity is calculated again, and
    // enabling the controls does that.
    this.requireLaterDate(group.get('startDate')!, this.data[period]?.startDate);
    this.start(mode);
  }

  /** The first day of a period that is corrected in place is not moved. */
  private findLockedDate(): AbstractControl | undefined {
    // The features' date is locked even if it is empty. That of a registration is locked only when
    // it was loaded with one, so a missing date can still be filled in. Modes for new periods lock
    // nothing.
    if (this.mode === 'editFeatures') return this.form.get('features.startDate')!;
    const isDated = !!this.data?.registration?.startDate;
    return this.mode === 'editRegistration' && isDated
      ? this.form.get('registration.startDate')!
      : undefined;
  }

  private requireLaterDate(control: AbstractControl, minDate: VesselFeatures['startDate']): void {
    const isLater: ValidatorFn = SharedValidators.dateIsAfter(
      minDate,
      this.dateFormat.transform(minDate),
    );
    control.addValidators(isLater);
    // Angular removes a validator by reference, so the very function that was added has to be kept
    // here.
    this.forgetMinDate = () => control.removeValidators(isLater);
  }

  private endMode(): void {
    this.mode = undefined;
    this.previousVessel = undefined;
    // Without this, the limit of one declaration would still bind the date in later modes.
    this.forgetMinDate?.();
    this.forgetMinDate = undefined;
  }
}

function asNewPeriod<P extends object>(period: P): P {
  // Without an id or dates of storage, the period is not taken for the one it was copied from.
  return { ...period, id: undefined, updateDate: undefined, creationDate: undefined };
}
