/*
 * Edits the head of a trip and keeps its lists of observers and metiers in step with what the
 * program shows. The last trip that was set is remembered, so that a list hidden by the program
 * can be filled again when it is shown. The usage mode decides on the rules for the return, and
 * the setter applies them at once. Changes to the form lead, after a short pause, to a new look at
 * the metier filter, which needs a program, a vessel and a date.
 */
import { booleanAttribute, Component, inject, Input, OnInit, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormArray, FormControl } from '@angular/forms';
import { ModalController } from '@ionic/angular/modal-controller';
import { addIcons } from 'ionicons';
import { boat, documentText, locate, location } from 'ionicons/icons';
import { debounceTime, map } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNotEmptyArray, isNotNil, isNotNilOrBlank } from '@core/functions';
import { EntitySource, Person, ReferentialRef, ReferentialUtils, StatusIds } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { UsageMode } from '@core/settings/local-settings';
import { ObserversComponent } from '@data/observers/observers.component';
import { registerProgramField } from '@referential/form/program-field';
import { registerVesselField } from '@referential/form/vessel-field';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import {
  METIER_DEFAULT_FILTER,
  MetierFilter,
  MetierRefService,
} from '@referential/services/metier-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { isSameValue } from '@shared/table/same-value';
import { Trip } from '@trip/model/trip';
import { TripValidatorService } from '@trip/validators/trip-validator.service';
import { Vessel } from '@vessel/model/vessel';

/**
 * Milliseconds without a change before the filter is computed again, so that typing doesn't start
 * a search for every key.
 */
const METIER_FILTER_DELAY = 250;

/** What a trip says of itself: its program, vessel, ports, dates, observers and metiers. */
@Component({
  selector: 'form-trip',
  templateUrl: './trip.form.html',
  styleUrl: './trip.form.scss',
  imports: [ObserversComponent, SharedModule],
})
export class TripForm extends AppForm<EntitySource<Trip>> implements OnInit {
  private readonly validators = inject(TripValidatorService);
  private readonly referentials = inject(ReferentialRefService);
  private readonly vessels = inject(VesselSnapshotService);
  private readonly metiers = inject(MetierRefService);
  /**
   * Has to stand above `online`, which uses it while the fields are being set up.
   */
  private readonly network = inject(NetworkService);
  private readonly modalCtrl = inject(ModalController);

  @Input({ transform: booleanAttribute }) showComment = true;
  @Input({ transform: booleanAttribute }) showAddVessel = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input() vesselDefaultStatus: number = StatusIds.TEMPORARY;

  /**
   * Row that takes the focus after it was added; -1 means none.
   */
  metierFocusIndex = -1;
  /** Only metiers that the vessel has practised around the dates of the trip. */
  enableMetierFilter = false;
  /**
   * True once program, vessel and date are known. The filter can't be switched on before.
   */
  canFilterMetier = false;
  metierFilter: MetierFilter = METIER_DEFAULT_FILTER;

  readonly observersHelper: FormArrayHelper<Person>;
  readonly metiersHelper: FormArrayHelper<ReferentialRef>;
  protected readonly online = toSignal(
    this.network.onNetworkStatusChanges.pipe(map(() => this.network.online)),
  );
  /** The rows of a trip are drawn with it: drawn before, a phone stood still for rows that the trip may not have. */
  protected readonly hasTrip = signal(false);
  protected readonly mobile = this.settings.mobile;
  /**
   * Starts with the mode of the device, so an input with that same mode changes nothing.
   */
  private _usageMode = this.settings.usageMode;
  /**
   * The trip last given to setValue, without later edits of the user. The lists are refilled from
   * it when they are shown again.
   */
  private stored?: EntitySource<Trip>;
  private _showObservers = true;
  private _showMetiers = true;

  constructor() {
    super(
      inject(TripValidatorService).getFormGroup(null, { withObservers: true, withMetiers: true }),
    );
    this.observersHelper = this.createRows(this.observersForm, (observer) =>
      this.validators.getObserverControl(observer),
    );
    this.metiersHelper = this.createRows(this.metiersForm, (metier) =>
      this.validators.getMetierControl(metier),
    );
    // Without a trip, the form starts with one blank metier to fill in.
    this.metiersHelper.resize(1);
    addIcons({ boat, documentText, locate, location });
  }

  /** At sea, the return may still be unknown. */
  @Input()
  set usageMode(usageMode: UsageMode) {
    if (!usageMode || usageMode === this._usageMode) return;
    this._usageMode = usageMode;
    this.validators.updateFormGroup(this.form, { isOnFieldMode: this.isOnFieldMode });
    // New rules count only once a control is validated again. Without these two lines, a return
    // left empty at sea could still pass as valid after a change to 'DESK'.
    this.form.controls['returnDateTime'].updateValueAndValidity();
    this.form.controls['returnLocation'].updateValueAndValidity();
    this.markForCheck();
  }
  get usageMode(): UsageMode {
    return this._usageMode;
  }

  /** While they are hidden, the observers and metiers of the trip stay as they are. */
  @Input({ transform: booleanAttribute })
  set showObservers(showObservers: boolean) {
    if (showObservers === this._showObservers) return;
    this._showObservers = showObservers;
    // The observers of the stored trip go along, so that a list shown again has its rows back.
    this.observersHelper.toggle(showObservers, this.stored?.observers as Person[]);
    this.markForCheck();
  }
  get showObservers(): boolean {
    return this._showObservers;
  }

  @Input({ transform: booleanAttribute })
  set showMetiers(showMetiers: boolean) {
    if (showMetiers === this._showMetiers) return;
    this._showMetiers = showMetiers;
    this.metiersHelper.toggle(showMetiers, this.stored?.metiers as ReferentialRef[]);
    this.markForCheck();
    // While the metiers are hidden the filter isn't kept up to date, so it has to catch up here.
    this.updateMetierFilter();
  }
  get showMetiers(): boolean {
    return this._showMetiers;
  }

  get vesselSnapshot(): VesselSnapshot | null {
    return this.form.controls['vesselSnapshot'].value;
  }
  get observersForm(): FormArray<FormControl<Person | null>> {
    return this.form.controls['observers'] as FormArray;
  }
  get metiersForm(): FormArray<FormControl<ReferentialRef | null>> {
    return this.form.controls['metiers'] as FormArray;
  }

  /** With the program of a saved trip, whose field is locked. */
  override get value(): EntitySource<Trip> {
    return this.form.getRawValue();
  }
  override set value(trip: EntitySource<Trip>) {
    this.setValue(trip);
  }

  protected get isOnFieldMode(): boolean {
    return this.usageMode === 'FIELD';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerFields();
    this.follow(this.form.valueChanges.pipe(debounceTime(METIER_FILTER_DELAY)), () =>
      this.updateMetierFilter(),
    );
  }

  override setValue(
    trip: EntitySource<Trip> | null | undefined,
    options?: FormUpdateOptions,
  ): void | Promise<void> {
    // Without a trip, the stored one, the rows and `hasTrip` stay as they are.
    if (!trip) return super.setValue(trip, options);
    this.hasTrip.set(true);
    this.stored = trip;
    // An empty list is shown as one blank row: no observers become [null], which makes a length of
    // 1.
    const observers = isNotEmptyArray(trip.observers) ? trip.observers : [null];
    const metiers = isNotEmptyArray(trip.metiers) ? trip.metiers : [null];
    // Must come before the values are set, because a form array passes values only to controls
    // that it already has. For two metiers there have to be two rows first. Hidden lists keep
    // their size.
    if (this.showObservers) this.observersHelper.resize(observers.length);
    if (this.showMetiers) this.metiersHelper.resize(metiers.length);
    const result = super.setValue({ ...trip, observers, metiers } as EntitySource<Trip>, options);
    // Done at once, so that the metier fields don't work with the filter of the previous trip
    // until the pause is over.
    this.updateMetierFilter();
    return result;
  }

  addMetier(): void {
    this.metiersHelper.add();
    // Counted after the row was added: when two rows have become three, index 2 gets the focus. On
    // a mobile device the focus isn't moved.
    if (!this.mobile) this.metierFocusIndex = this.metiersHelper.size() - 1;
  }

  toggleFilteredMetier(): void {
    // Switching off works at any time, switching on only when the filter has all it needs.
    this.enableMetierFilter = !this.enableMetierFilter && this.canFilterMetier;
    this.updateMetierFilter();
  }

  /**
   * Takes the raw value of the form by default, which includes locked fields such as the program
   * of a saved trip.
   */
  updateMetierFilter(value = this.value): void {
    if (!this.showMetiers) return;
    const { id: tripId, program, vesselSnapshot, departureDateTime, returnDateTime } = value;
    const programLabel = program?.label;
    const vesselId = vesselSnapshot?.id;
    // The return is preferred; the departure stands in while the return is unknown.
    const date = returnDateTime ?? departureDateTime;
    this.canFilterMetier = isNotNilOrBlank(programLabel) && isNotNil(vesselId) && isNotNil(date);
    // The condition is checked again here, since a field may have been emptied after the switch
    // was turned on. The default filter then applies, but the switch stays on, so the narrower
    // filter comes back once the field is filled in.
    const filter =
      this.enableMetierFilter && this.canFilterMetier
        ? { ...METIER_DEFAULT_FILTER, programLabel, vesselId, date, tripId }
        : METIER_DEFAULT_FILTER;
    // Another filter makes the fields search again.
    if (!isSameValue(filter, this.metierFilter)) this.metierFilter = filter as MetierFilter;
    this.markForCheck();
  }

  async addVesselModal(): Promise<void> {
    // The code of the modal is loaded only when it is opened. The departure goes along as the date
    // on which the new vessel was first seen.
    const data = await getFromModal<Vessel>(
      this.modalCtrl,
      () => import('@vessel/form/vessel.modal').then((m) => m.VesselModal),
      {
        componentProps: {
          defaultStatus: this.vesselDefaultStatus,
          firstSeen: this.form.controls['departureDateTime'].value,
        },
        cssClass: 'modal-large',
      },
    );
    // Closed without a vessel: the field keeps what it had.
    if (!data) return;
    const control = this.form.controls['vesselSnapshot'];
    control.setValue(VesselSnapshot.fromVessel(data));
    // A value set by code doesn't count as an edit, so without this the form wouldn't know of the
    // change.
    control.markAsDirty();
    this.markForCheck();
  }

  private createRows<T extends { id?: number }>(
    rows: FormArray,
    createControl: (value?: T | null) => FormControl<T | null>,
  ): FormArrayHelper<T> {
    return new FormArrayHelper<T>(
      rows,
      createControl,
      ReferentialUtils.equals,
      ReferentialUtils.isEmpty,
    );
  }

  private registerFields(): void {
    const { mobile, referentials } = this;
    registerProgramField(this, referentials, mobile);
    registerVesselField(this, this.vessels, this.settings.getFieldDisplayAttributes('location'));
    this.registerAutocompleteField('location', {
      service: referentials,
      filter: { entityName: 'Location', levelId: LocationLevelIds.PORT },
    });
    const metier = this.registerAutocompleteField('metier', { service: this.metiers, mobile });
    // Only the label gets a size of its own; the other attributes leave theirs undefined. The list
    // has to match the order of the attributes.
    metier.columnSizes = metier.attributes.map((name) => (name === 'label' ? 3 : undefined));
  }
}
