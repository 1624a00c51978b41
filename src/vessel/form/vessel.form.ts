/*
 * Holds the form group of one vessel and fills it with the defaults its host passes in. The group
 * comes from the vessel validator, with `registration` and `features` nested in it. Defaults
 * arrive through input setters that patch the group straight away, so a later change overwrites
 * what stands in those controls. Saving is left to the host, which reads the form's value and
 * state.
 */
import { booleanAttribute, Component, inject, Input, numberAttribute, OnInit } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { AccountService } from '@core/account/account.service';
import { DateValue, fromDateISOString } from '@core/functions';
import { EntitySource, StatusIds, StatusList, StatusValue } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { Vessel } from '@vessel/model/vessel';
import { VesselValidatorService } from './vessel.validator';

/**
 * Each `name` has to match a control of the `features` group.
 */
const MEASURES = [
  { name: 'lengthOverAll', label: 'VESSEL.FEATURES.LENGTH_OVER_ALL', kind: 'decimal', step: 0.1 },
  {
    name: 'administrativePower',
    label: 'VESSEL.FEATURES.ADMINISTRATIVE_POWER',
    // A decimal can be typed, and is then refused with the reason.
    kind: 'decimal',
    step: 1,
  },
  { name: 'grossTonnageGt', label: 'VESSEL.FEATURES.GROSS_TONNAGE_GT', kind: 'decimal', step: 0.1 },
] as const;

/** A vessel as it is now: its status, type, registration and features. Its hosts say what may be edited, and save it. */
@Component({
  selector: 'form-vessel',
  templateUrl: './vessel.form.html',
  styleUrl: './vessel.form.scss',
  imports: [SharedModule, StatusLabelComponent],
})
export class VesselForm extends AppForm<EntitySource<Vessel>> implements OnInit {
  private readonly accountService = inject(AccountService);
  private readonly referentialRefService = inject(ReferentialRefService);

  readonly statusList: readonly StatusValue[] = StatusList;
  /**
   * Finds a status by its id without searching the list.
   */
  readonly statusById: Readonly<Record<number, StatusValue>> = Object.fromEntries(
    StatusList.map((status) => [status.id, status]),
  );

  /** Whether the status is shown. Follows the default status where no host says so. */
  @Input({ transform: booleanAttribute })
  set canEditStatus(canEditStatus: boolean) {
    this._canEditStatus = canEditStatus;
    // Set even when the host passes false: from then on, a changed default status leaves the
    // visibility alone.
    this.hostDecidesOnStatus = true;
  }
  get canEditStatus(): boolean {
    return this._canEditStatus;
  }
  /**
   * Calls `accountService`, so that field has to be declared above this one.
   */
  private _canEditStatus = this.isAdmin();
  private hostDecidesOnStatus = false;

  /** What a new vessel receives. */
  @Input({ transform: (value: unknown) => numberAttribute(value, NaN) })
  set defaultStatus(defaultStatus: number | undefined) {
    // The transform turns a value that is no number into NaN, which means no default here. 0 is a
    // status and is kept.
    const status = Number.isNaN(defaultStatus) ? undefined : defaultStatus;
    // The same default arriving again must not overwrite a status chosen in the meantime.
    if (status === this._defaultStatus) return;
    this._defaultStatus = status;
    console.debug('[form-vessel] Changing default status to:', status);
    this.form.patchValue({ statusId: status ?? null });
    // Both no default and 0 show the status to everyone, so that it can be chosen; with 1, for
    // example, only administrators see it.
    if (!this.hostDecidesOnStatus) this._canEditStatus = !status || this.isAdmin();
    this.markForCheck();
  }
  get defaultStatus(): number | undefined {
    return this._defaultStatus;
  }
  private _defaultStatus?: number;

  /** When a new vessel was seen for the first time. Nothing is known of it before. */
  @Input()
  set firstSeen(date: DateValue | null | undefined) {
    const seen = fromDateISOString(date);
    // Without a date, the start dates already in the form stay.
    if (!seen) return;
    // Keeps the local calendar day but writes it as midnight UTC. At UTC-4, 2026-05-05T00:00Z is
    // 20:00 on 4 May; `utc(true)` keeps that clock time, and `startOf('day')` gives
    // 2026-05-04T00:00Z.
    const startDate = seen.local().utc(true).startOf('day').toISOString();
    this.form.patchValue({ features: { startDate }, registration: { startDate } });
  }

  protected readonly measures = MEASURES;

  constructor() {
    // The fields of this class are set once `super` returns, so the references, which need
    // `referentialRefService`, are registered after it.
    super(inject(VesselValidatorService).getFormGroup());
    this.registerReference('basePortLocation', 'Location', LocationLevelIds.PORT);
    this.registerReference('registrationLocation', 'Location', LocationLevelIds.COUNTRY);
    this.registerReference('vesselType', 'VesselType');
  }

  get registrationForm(): FormGroup {
    return this.form.get('registration') as FormGroup;
  }

  get featuresForm(): FormGroup {
    return this.form.get('features') as FormGroup;
  }

  isAdmin(): boolean {
    return this.accountService.isAdmin();
  }

  /**
   * Offers enabled references only. Without a `levelId`, as for vessel types, the filter names no
   * level.
   */
  private registerReference(fieldName: string, entityName: string, levelId?: number): void {
    this.registerAutocompleteField(fieldName, {
      service: this.referentialRefService,
      filter: { entityName, levelId, statusId: StatusIds.ENABLE },
    });
  }
}
