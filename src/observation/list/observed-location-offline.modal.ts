/*
 * Turns an earlier import filter into a form, and the form back into a filter. `setValue` reads
 * the program and places again and patches them in; the change of program then starts a lookup
 * that finds its location levels, drops places outside of them and ends `loading`. Which fields
 * are enabled depends on `enableHistory` and on the levels found, and `updateFields` applies both.
 * `validate` refuses while a lookup runs, then dismisses the modal with `getValue`.
 */
import { Component, inject, Input } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, Validators } from '@angular/forms';
import { ModalController } from '@ionic/angular/modal-controller';
import dayjs, { Dayjs } from 'dayjs';
import { switchMap, tap } from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNotNil, messageOf } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { DateFormatPipe, DateFromNowPipe } from '@core/pipes/date.pipes';
import { PlatformService } from '@core/platform/platform.service';
import { SharedValidators } from '@core/validators/shared-validators';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { ObservedLocationOfflineFilter } from '@trip/model/observed-location-filter';

interface Period {
  value: number;
  unit: 'day' | 'week' | 'month';
}

interface PeriodLabel extends Period {
  /**
   * What the form's `periodDuration` holds, such as "15 day".
   */
  key: string;
  label: string;
  startDate: Dayjs;
}

/** Asks which landings the device shall keep for work without network. Its result is the filter of an import. */
@Component({
  selector: 'app-observed-location-offline-modal',
  templateUrl: './observed-location-offline.modal.html',
  imports: [SharedModule],
})
export class ObservedLocationOfflineModal extends AppForm<ObservedLocationOfflineFilter> {
  @Input() title = 'OBSERVED_LOCATION.OFFLINE_MODAL.TITLE';

  /**
   * The form starts with "15 day", which has to be the key of one of these: a key without an entry
   * gives a filter without a period.
   */
  readonly periodDurations: readonly Period[] = [
    { value: 1, unit: 'week' },
    { value: 15, unit: 'day' },
    { value: 1, unit: 'month' },
    { value: 3, unit: 'month' },
    { value: 6, unit: 'month' },
  ];
  readonly periodDurationLabels: readonly PeriodLabel[];
  /** Until the value is shown, and while the places of a program are looked up. */
  loading = true;

  private readonly programs = inject(ProgramRefService);
  private readonly referentials = inject(ReferentialRefService);
  private readonly modalCtrl = inject(ModalController);
  private readonly mobile = inject(PlatformService).mobile;
  /** Empty: the program has no place to choose from. */
  private locationLevelIds: number[] = [];

  constructor() {
    super(
      new FormGroup({
        program: new FormControl<ReferentialRef | null>(null, [
          Validators.required,
          SharedValidators.entity,
        ]),
        enableHistory: new FormControl(true, Validators.required),
        location: new FormControl<ReferentialRef[] | null>(null, Validators.required),
        periodDuration: new FormControl<string | null>('15 day', Validators.required),
      }),
    );
    const dateFormat = inject(DateFormatPipe);
    const dateFromNow = inject(DateFromNowPipe);
    this.periodDurationLabels = this.periodDurations.map((period) => {
      // Counted once, when the modal is made. For 15 days, on 20 March at 10:30 UTC, this is 5
      // March at 10:30; the label shows that date, and the import starts at its midnight.
      const date = dayjs.utc().subtract(period.value, period.unit);
      const length = dateFromNow.transform(date, { withoutSuffix: true });
      return {
        ...period,
        key: keyOf(period.value, period.unit),
        label: `${length} (${dateFormat.transform(date)})`,
        startDate: date.startOf('day'),
      };
    });
    this.registerAutocompleteField('program', {
      service: this.referentials,
      filter: { entityName: 'Program' },
      mobile: this.mobile,
    });
    this.offerLocations([]);
    const { program, enableHistory } = this.form.controls;
    // `loading` rises together with the change, before anything is read, so `validate` can't pass
    // with places of the program before. Failed reads are caught in `found`: an error would end
    // this stream, and later choices of a program would go unnoticed.
    this.follow(
      program.valueChanges.pipe(
        tap(() => (this.loading = true)),
        switchMap((chosen) => this.findLocationLevels(chosen?.label)),
        switchMap((levelIds) => this.keepLocationsAt(levelIds)),
      ),
      (levelIds) => {
        this.offerLocations(levelIds);
        this.markAsLoaded();
      },
    );
    this.follow(enableHistory.valueChanges, () => this.updateFields());
  }

  @Input()
  override set value(value: ObservedLocationOfflineFilter) {
    // A setter can't wait: the form changes later, when the reads are done. Until then the getter
    // tells what the form holds, not what was set.
    void this.setValue(value);
  }
  override get value(): ObservedLocationOfflineFilter {
    return this.getValue();
  }

  /** Shows what can still be found of an earlier choice, and why the rest can't be read. */
  override async setValue(filter: ObservedLocationOfflineFilter | null | undefined): Promise<void> {
    if (!filter) return;
    const { programLabel, locationIds = [], periodDuration, periodDurationUnit } = filter;
    const program = programLabel && (await this.found(this.programs.loadByLabel(programLabel)));
    // Each place is read on its own, so one that fails doesn't take the others with it: of 7 and
    // 8, 8 remains when 7 can't be read.
    const locations = await Promise.all(
      locationIds.map((id) => this.found(this.referentials.loadById(id, 'Location'))),
    );
    const found = locations.filter(isNotNil);
    // An earlier choice without a period clears the "15 day" of the start, and the user has to
    // choose one.
    const hasPeriod = periodDuration && periodDurationUnit;
    this.enable();
    // `program` emits even when it is patched with null, and this is what ends `loading` for a
    // filter without a program. `location` takes its value although it is still disabled.
    this.form.patchValue({
      program: program || null,
      location: found.length ? found : null,
      periodDuration: hasPeriod ? keyOf(periodDuration, periodDurationUnit) : null,
    });
  }

  /** Without a history it is empty, and no landing is imported. */
  getValue(): ObservedLocationOfflineFilter {
    // The value of an enabled group leaves out disabled controls. Without a history the three are
    // undefined, and the result is an empty object.
    const { program, location, periodDuration } = this.form.value;
    console.debug('[observed-location-offline] Modal form.value:', this.form.value);
    // The start date comes from this list, so an earlier choice of three months reaches back from
    // today, not from the day it was made.
    const period = this.periodDurationLabels.find(({ key }) => key === periodDuration);
    return {
      ...(program && { programLabel: program.label }),
      ...(location?.length && { locationIds: location.map(({ id }: ReferentialRef) => id) }),
      ...(period && {
        startDate: period.startDate,
        periodDuration: period.value,
        periodDurationUnit: period.unit,
      }),
    };
  }

  /**
   * Enabling the group enables each of its controls, so those that don't apply have to be disabled
   * again afterwards.
   */
  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.updateFields();
  }

  markAsLoaded(): void {
    this.loading = false;
    this.markForCheck();
  }

  override cancel(): void {
    // The role tells this from a confirmed choice without history, which is an empty filter with
    // the role "OK".
    void this.modalCtrl.dismiss(undefined, 'CANCEL');
  }

  async validate(_event?: Event): Promise<void> {
    // During a lookup `location` may be disabled and thus not required, or hold places that are
    // about to be dropped.
    if (this.loading) return;
    await AppFormUtils.waitWhilePending(this);
    if (this.valid) await this.modalCtrl.dismiss(this.getValue(), 'OK');
    else this.showErrors();
  }

  /** Nothing for what can't be read: the user chooses again. */
  private async found<T>(loading: Promise<T | undefined>): Promise<T | undefined> {
    try {
      return await loading;
    } catch (error) {
      this.error = messageOf(error);
      return undefined;
    }
  }

  /** None when the program has no place at its levels. */
  private async findLocationLevels(programLabel: string | undefined): Promise<number[]> {
    const program = programLabel && (await this.found(this.programs.loadByLabel(programLabel)));
    if (!program) return [];
    const { OBSERVED_LOCATION_LOCATION_LEVEL_IDS } = ProgramProperties;
    const levelIds = program.getPropertyAsNumbers(OBSERVED_LOCATION_LOCATION_LEVEL_IDS) ?? [];
    const filter = { entityName: 'Location', levelIds };
    // One record is enough to learn whether there is any place at these levels.
    const first = await this.found(this.referentials.loadAll(0, 1, null, null, filter));
    // Only an empty answer counts as "no places". After a failed read `first` is undefined and the
    // levels are kept.
    return first?.data.length === 0 ? [] : levelIds;
  }

  /** From those of the program before, nothing would be imported. */
  private async keepLocationsAt(levelIds: number[]): Promise<number[]> {
    const { location } = this.form.controls;
    const chosen: ReferentialRef[] = location.value ?? [];
    if (!levelIds.length || !chosen.length) return levelIds;
    const includedIds = chosen.map(({ id }) => id!);
    const filter = { entityName: 'Location', levelIds, includedIds };
    // The ids limit the answer to the chosen places, so their number is a sufficient page size.
    const found = await this.found(this.referentials.loadAll(0, chosen.length, null, null, filter));
    // After a failed read `kept` is undefined, and the choice stays as it is. Otherwise, with 7
    // and 8 chosen and 8 found, 8 is kept.
    const kept = found && chosen.filter(({ id }) => found.data.some((place) => place.id === id));
    // Null rather than an empty list when no place is left, as in `setValue`; the required field
    // then asks for a new choice.
    if (kept && kept.length < chosen.length) location.setValue(kept.length ? kept : null);
    return levelIds;
  }

  /**
   * Registers the field again, because its filter carries the levels, and updates the fields,
   * because no levels means no place to ask for.
   */
  private offerLocations(levelIds: number[]): void {
    this.locationLevelIds = levelIds;
    this.registerAutocompleteField('location', {
      service: this.referentials,
      filter: { entityName: 'Location', levelIds },
    });
    this.updateFields();
  }

  /** Only a history needs to be chosen. */
  private updateFields(): void {
    // Enabling a single control would make a disabled group enabled again.
    if (this.disabled) return;
    const { program, enableHistory, location, periodDuration } = this.form.controls;
    const hasHistory = enableHistory.value;
    setEnabled(program, hasHistory);
    setEnabled(periodDuration, hasHistory);
    setEnabled(location, hasHistory && this.locationLevelIds.length > 0);
    this.markForCheck();
  }
}

/**
 * The labels and `setValue` both build their keys here, so that an earlier choice of 3 and "month"
 * meets the entry "3 month".
 */
function keyOf(value: number, unit: string): string {
  return `${value} ${unit}`;
}

/**
 * Silent on purpose: each lookup ends in `updateFields`, and if enabling `program` emitted a
 * change, that would start the next lookup, without end.
 */
function setEnabled(control: AbstractControl, enabled: boolean): void {
  if (enabled) control.enable({ emitEvent: false });
  else control.disable({ emitEvent: false });
}
