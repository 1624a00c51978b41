/*
 * Binds to one form group the fields that observed locations and landings share, on top of the
 * measurement values handled by its base class. A program chosen in the form sets `programLabel`,
 * and new location levels register the location field again. Observers live in a FormArray whose
 * rows one helper keeps in step with the record, both when a record is set and when they are shown
 * or hidden. The group given to the constructor must have the controls `program` and `observers`.
 */
import { booleanAttribute, Directive, inject, Input, OnInit } from '@angular/core';
import { FormArray, FormControl, FormGroup } from '@angular/forms';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNilOrBlank, isNotNil } from '@core/functions';
import { Person, ReferentialUtils } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmsFormOptions } from '@data/measurement/pmfms-form';
import { DataRootEntityValidatorService } from '@data/validators/data-root-entity-validator.service';
import { registerProgramField } from '@referential/form/program-field';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';

/**
 * By default `disable` makes a control emit `valueChanges`, which would run the program listener
 * of `ngOnInit` as if a program had been chosen.
 */
const SILENTLY = { emitEvent: false };

/** Base of the forms of observed locations and of landings: for which program, where, when and by whom. */
@Directive()
export abstract class ObservationForm<T extends ObservedLocation | Landing>
  extends MeasurementValuesForm<T>
  implements OnInit
{
  /** False: an empty form is valid. */
  @Input({ transform: booleanAttribute }) required = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input({ transform: booleanAttribute }) showComment = true;

  readonly observersHelper: FormArrayHelper<Person>;
  protected readonly referentials = inject(ReferentialRefService);
  private _showObservers = true;
  private _locationLevelIds = [LocationLevelIds.PORT];

  protected constructor(
    form: FormGroup,
    validators: Pick<DataRootEntityValidatorService<T>, 'getObserverControl'>,
    options?: PmfmsFormOptions,
  ) {
    super(form, options);
    this.observersHelper = new FormArrayHelper<Person>(
      this.observersForm,
      (observer) => validators.getObserverControl(observer),
      ReferentialUtils.equals,
      ReferentialUtils.isEmpty,
    );
  }

  /** While they are hidden, the observers of the record stay as they are. */
  @Input({ transform: booleanAttribute })
  set showObservers(showObservers: boolean) {
    if (showObservers === this._showObservers) return;
    this._showObservers = showObservers;
    this.observersHelper.toggle(showObservers, this.data?.observers);
    this.markForCheck();
  }
  get showObservers(): boolean {
    return this._showObservers;
  }

  @Input()
  set locationLevelIds(locationLevelIds: number[]) {
    this._locationLevelIds = locationLevelIds;
    // The filter takes the levels at the moment of registration, so new ones count only once the
    // field is registered again.
    this.registerLocationField();
    this.markForCheck();
  }
  get locationLevelIds(): number[] {
    return this._locationLevelIds;
  }

  get observersForm(): FormArray<FormControl<Person | null>> {
    return this.form.controls['observers'] as FormArray;
  }

  /**
   * Program, observers and measurement values don't count: a form with just a program is still
   * empty. Raw values include those of disabled controls.
   */
  override get empty(): boolean {
    const { location, startDateTime, dateTime, comments } = this.form.getRawValue();
    const hasDate = !!(startDateTime ?? dateTime);
    return ReferentialUtils.isEmpty(location) && !hasDate && isNilOrBlank(comments);
  }
  override get valid(): boolean {
    return super.valid || (!this.required && this.empty);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    registerProgramField(this, this.referentials, this.settings.mobile);
    // Needed for forms that are given no levels: the default, ports, then applies.
    this.registerLocationField();
    this.follow(
      this.form.controls['program'].valueChanges,
      (chosen) => (this.programLabel = chosen?.label),
    );
  }

  override setValue(record: T | null | undefined, options?: FormUpdateOptions): void {
    // A FormArray adds no controls when values are set, so the rows must be there first. Three
    // observers give three rows, none gives one row to fill in; a null record leaves the rows
    // alone.
    if (record && this.showObservers) this.observersHelper.resize(record.observers?.length || 1);
    super.setValue(record, options);
  }

  /** The program of a saved record stays. */
  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    // Enabling a group enables its controls too, so this has to come after it.
    if (isNotNil(this.data?.id)) this.form.controls['program'].disable(SILENTLY);
  }

  private registerLocationField(): void {
    this.registerAutocompleteField('location', {
      service: this.referentials,
      filter: { entityName: 'Location', levelIds: this.locationLevelIds },
    });
  }
}
