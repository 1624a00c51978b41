import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { addIcons } from 'ionicons';
import { documentText, location } from 'ionicons/icons';
import { FormUpdateOptions } from '@core/form/child-form';
import { fromDateISOString, isNil, toDateISOString } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { ObserversComponent } from '@data/observers/observers.component';
import { ObservationForm } from '@observation/observation.form';
import { SharedModule } from '@shared/shared.module';
import { ObservedLocation } from '@trip/model/observed-location';
import { ObservedLocationValidatorService } from '@trip/validators/observed-location-validator.service';

const SILENTLY = { emitEvent: false };

/** Where and when observers were in a port or at an auction, who they were, and what is measured there. */
@Component({
  selector: 'form-observed-location',
  templateUrl: './observed-location.form.html',
  styleUrl: './observed-location.form.scss',
  imports: [ObserversComponent, PmfmFormField, SharedModule],
})
export class ObservedLocationForm extends ObservationForm<ObservedLocation> {
  private _showEndDateTime = true;
  /** The record has an end of its own, whatever its program asks for. */
  private hasEndDateTime = false;

  constructor() {
    const validators = inject(ObservedLocationValidatorService);
    super(validators.getFormGroup(), validators);
    this.acquisitionLevel = AcquisitionLevelCodes.OBSERVED_LOCATION;
    this.follow(this.form.controls['startDateTime'].valueChanges, () => this.updateEndDateTime());
    addIcons({ documentText, location });
  }

  /** While it is hidden, the end follows the start. */
  @Input({ transform: booleanAttribute })
  set showEndDateTime(showEndDateTime: boolean) {
    this._showEndDateTime = showEndDateTime;
    this.updateEndDateTime();
    this.markForCheck();
  }
  get showEndDateTime(): boolean {
    return this._showEndDateTime || this.hasEndDateTime;
  }

  override setValue(
    record: ObservedLocation | null | undefined,
    options?: FormUpdateOptions,
  ): void {
    if (!record) return super.setValue(record, options);
    const { startDateTime, endDateTime } = record;
    this.hasEndDateTime = (endDateTime?.diff(startDateTime, 'second') ?? 0) !== 0;
    super.setValue(record, options);
    this.updateEndDateTime();
  }

  /** Gives up a place that the program doesn't allow. One that can't be looked up stays. */
  async checkLocation(): Promise<void> {
    const { location } = this.form.controls;
    const chosen = location.value as ReferentialRef | null;
    if (isNil(chosen?.id)) return;
    const filter = { entityName: 'Location', id: chosen.id, levelIds: this.locationLevelIds };
    const allowed = await this.referentials.loadAll(0, 1, null, null, filter).catch(() => null);
    if (allowed?.data.length === 0 && location.value === chosen) location.setValue(null);
  }

  /** One that has only followed the start is none: a field that appears is empty. */
  private updateEndDateTime(): void {
    const { startDateTime, endDateTime } = this.form.controls;
    const follower = followerOf(startDateTime.value);
    if (!this.showEndDateTime) endDateTime.setValue(follower, SILENTLY);
    else if (follower && endDateTime.value === follower) endDateTime.setValue(null, SILENTLY);
  }
}

/** The end of a record that asks for none. */
function followerOf(startDateTime: string | null): string | null {
  return toDateISOString(fromDateISOString(startDateTime)?.add(1, 'ms')) ?? null;
}
