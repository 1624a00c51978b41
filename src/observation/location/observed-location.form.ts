import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  OnInit,
} from '@angular/core';
import { FormArray, FormControl } from '@angular/forms';
import { addIcons } from 'ionicons';
import { documentText, location } from 'ionicons/icons';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import {
  fromDateISOString,
  isNilOrBlank,
  isNotEmptyArray,
  isNotNil,
  toDateISOString,
} from '@core/functions';
import { Person, ReferentialUtils } from '@core/model';
import { AcquisitionLevelCodes, LocationLevelIds } from '@core/model/model-constants';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { ObserversComponent } from '@data/observers/observers.component';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { LongTextField } from '@shared/fields/long-text.field';
import { SharedModule } from '@shared/shared.module';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { ObservedLocation } from '@trip/model/observed-location';
import { ObservedLocationValidatorService } from '@trip/validators/observed-location-validator.service';

const SILENTLY = { emitEvent: false };

/** Where and when observers were in a port or at an auction, who they were, and what is measured there. */
@Component({
  selector: 'form-observed-location',
  templateUrl: './observed-location.form.html',
  styleUrl: './observed-location.form.scss',
  imports: [ErrorLineComponent, LongTextField, ObserversComponent, PmfmFormField, SharedModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ObservedLocationForm
  extends MeasurementValuesForm<ObservedLocation>
  implements OnInit
{
  /** False: an empty form is valid. */
  @Input({ transform: booleanAttribute }) required = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input({ transform: booleanAttribute }) showComment = true;

  readonly observersHelper: FormArrayHelper<Person>;
  private readonly referentials = inject(ReferentialRefService);
  private _showObservers = true;
  private _showEndDateTime = true;
  private _locationLevelIds = [LocationLevelIds.PORT];
  /** The record has an end of its own, whatever its program asks for. */
  private hasEndDateTime = false;

  constructor() {
    const validators = inject(ObservedLocationValidatorService);
    super(validators.getFormGroup());
    this.acquisitionLevel = AcquisitionLevelCodes.OBSERVED_LOCATION;
    this.observersHelper = new FormArrayHelper<Person>(
      this.observersForm,
      (observer) => validators.getObserverControl(observer),
      ReferentialUtils.equals,
      ReferentialUtils.isEmpty,
    );
    this.registerSubscription(
      this.form.controls['startDateTime'].valueChanges.subscribe(() => this.updateEndDateTime()),
    );
    addIcons({ documentText, location });
  }

  @Input({ transform: booleanAttribute })
  set showObservers(showObservers: boolean) {
    if (showObservers === this._showObservers) return;
    this._showObservers = showObservers;
    this.observersHelper.toggle(showObservers);
    this.markForCheck();
  }
  get showObservers(): boolean {
    return this._showObservers;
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

  @Input()
  set locationLevelIds(locationLevelIds: number[]) {
    this._locationLevelIds = locationLevelIds;
    this.registerLocationField();
    this.markForCheck();
  }
  get locationLevelIds(): number[] {
    return this._locationLevelIds;
  }

  get observersForm(): FormArray<FormControl<Person | null>> {
    return this.form.controls['observers'] as FormArray;
  }

  override get empty(): boolean {
    const { location, startDateTime, comments } = this.form.getRawValue();
    return ReferentialUtils.isEmpty(location) && !startDateTime && isNilOrBlank(comments);
  }

  override get valid(): boolean {
    return super.valid || (!this.required && this.empty);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { mobile } = this.settings;
    const program = this.registerAutocompleteField('program', {
      service: this.referentials,
      filter: { entityName: 'Program' },
      mobile,
    });
    program.columnSizes = program.attributes.map((name) => (name === 'label' ? 4 : undefined));
    this.registerLocationField();
    this.registerSubscription(
      this.form.controls['program'].valueChanges.subscribe(
        (chosen) => (this.programLabel = chosen?.label),
      ),
    );
  }

  override setValue(
    record: ObservedLocation | null | undefined,
    options?: FormUpdateOptions,
  ): void {
    if (!record) return super.setValue(record, options);
    const { observers, startDateTime, endDateTime } = record;
    if (this.showObservers) {
      this.observersHelper.resize(isNotEmptyArray(observers) ? observers.length : 1);
    }
    this.hasEndDateTime = (endDateTime?.diff(startDateTime, 'second') ?? 0) !== 0;
    super.setValue(record, options);
    this.updateEndDateTime();
  }

  /** The program of a saved record stays. */
  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    if (isNotNil(this.data?.id)) this.form.controls['program'].disable({ emitEvent: false });
  }

  private registerLocationField(): void {
    this.registerAutocompleteField('location', {
      service: this.referentials,
      filter: { entityName: 'Location', levelIds: this.locationLevelIds },
    });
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
