import { booleanAttribute, Component, inject, Input, OnInit, signal } from '@angular/core';
import { AbstractControl, FormGroup, ValidationErrors } from '@angular/forms';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { BehaviorSubject, filter, Subject, switchMap, tap } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { DeviceLocation, GeoCoordinates } from '@core/device/device-location';
import { FormUpdateOptions } from '@core/form/child-form';
import {
  framePainted,
  fromDateISOString,
  isNil,
  isNotNil,
  isNotNilOrBlank,
  isString,
  JobUtils,
  removeDuplicatesFromArray,
} from '@core/functions';
import { Toasts } from '@core/messages/toasts';
import { EntitySource, ReferentialRef } from '@core/model';
import { UsageMode } from '@core/settings/local-settings';
import { METIER_DEFAULT_FILTER } from '@referential/services/metier-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { Operation } from '@trip/model/operation';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Trip } from '@trip/model/trip';
import { OperationValidatorService } from '@trip/validators/operation-validator.service';

type PositionName = 'startPosition' | 'endPosition';
type MetierRef = ReferentialRef;

const LOCATION_OPTIONS: PositionOptions = {
  maximumAge: 30_000,
  timeout: 10_000,
  enableHighAccuracy: true,
};

/** With which gear, for what, when and where a fishing operation took place. */
@Component({
  selector: 'app-form-operation',
  templateUrl: './operation.form.html',
  styleUrl: './operation.form.scss',
  imports: [SharedModule],
})
export class OperationForm extends AppForm<EntitySource<Operation>> implements OnInit {
  private readonly validators = inject(OperationValidatorService);
  private readonly referentials = inject(ReferentialRefService);
  private readonly location = inject(DeviceLocation);
  private readonly accountService = inject(AccountService);
  private readonly translate = inject(TranslateService);
  private readonly toasts = inject(ToastController);

  @Input({ transform: booleanAttribute }) showComment = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input() defaultLatitudeSign?: '+' | '-' | null;
  @Input() defaultLongitudeSign?: '+' | '-' | null;

  readonly latLongFormat = this.accountService.latLongFormat;
  readonly mobile = this.settings.mobile;
  /** The position that the device is being asked for. */
  readonly locating = signal<PositionName | undefined>(undefined);

  /** On a silent line, it takes a while until the device is asked for the metiers of the gear. */
  protected readonly awaitsMetiers = signal(false);
  private readonly gears = new BehaviorSubject<PhysicalGear[]>([]);
  private readonly metiers = new BehaviorSubject<MetierRef[]>([]);
  private readonly gearChanges = new Subject<PhysicalGear | null | undefined>();
  /** By the user, and the metiers of the gear are not known yet. */
  private isGearChosen = false;
  /** A form that is enabled reports its values anew: only another gear than this one was chosen. */
  private shownGearId?: number;
  private _usageMode: UsageMode = this.settings.isOnFieldMode() ? 'FIELD' : 'DESK';
  private _trip?: Trip;
  private _lastOperations: Operation[] = [];

  constructor() {
    super(inject(OperationValidatorService).getFormGroup());
    for (const date of this.dates) {
      date.addValidators((control) => this.findErrorOfDate(control));
    }
  }

  /** At sea, the end may still be to come. */
  @Input()
  set usageMode(usageMode: UsageMode | undefined) {
    const resolved = this.settings.isOnFieldMode(usageMode) ? 'FIELD' : 'DESK';
    if (resolved === this._usageMode) return;
    this._usageMode = resolved;
    this.validators.updateFormGroup(this.form, { isOnFieldMode: this.isOnFieldMode });
    this.markForCheck();
  }
  get usageMode(): UsageMode {
    return this._usageMode;
  }

  @Input()
  set lastOperations(operations: Operation[] | null) {
    this._lastOperations = operations ?? [];
    if (!this.metiers.value.length) this.followGear();
  }

  /** Its gears are to choose from, and the operation lies within its dates. */
  set trip(trip: Trip | undefined) {
    this._trip = trip;
    if (!trip) return;
    const gears = trip.gears ?? [];
    this.gears.next(gears);
    const held: PhysicalGear | null = this.gearControl.value;
    if (isNotNil(held?.id) && gears.length) {
      const ofTrip = gears.find((gear) => gear.equals(held));
      this.gearControl.setValue(ofTrip ?? null, { emitEvent: false });
      if (!ofTrip) this.metierControl.setValue(null, { emitEvent: false });
    }
    this.followGear();
    this.dates.forEach((date) => date.updateValueAndValidity());
    this.markForCheck();
  }
  get trip(): Trip | undefined {
    return this._trip;
  }

  get isOnFieldMode(): boolean {
    return this.usageMode === 'FIELD';
  }
  get enableGeolocation(): boolean {
    return this.isOnFieldMode && this.mobile;
  }
  get startPosition(): FormGroup {
    return this.form.controls['startPosition'] as FormGroup;
  }
  get endPosition(): FormGroup {
    return this.form.controls['endPosition'] as FormGroup;
  }

  /** Saved before, the operation would keep the metier of its former gear. */
  override get pending(): boolean {
    return super.pending || (this.isGearChosen && this.awaitsMetiers());
  }

  private get gearControl(): AbstractControl {
    return this.form.controls['physicalGear'];
  }
  private get metierControl(): AbstractControl {
    return this.form.controls['metier'];
  }
  private get endDateTime(): AbstractControl {
    return this.form.controls['endDateTime'];
  }
  private get dates(): AbstractControl[] {
    return [this.form.controls['startDateTime'], this.endDateTime];
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const gearAttributes = this.settings.getFieldDisplayAttributes('gear');
    this.registerAutocompleteField('physicalGear', {
      items: this.gears,
      attributes: ['rankOrder', ...gearAttributes.map((name) => `gear.${name}`)],
      mobile: this.mobile,
    });
    this.registerAutocompleteField('taxonGroup', { items: this.metiers, mobile: this.mobile });
    this.follow(this.gearControl.valueChanges, () => this.updateMetierState());
    this.follow(
      this.gearControl.valueChanges.pipe(filter((gear) => gear?.id !== this.shownGearId)),
      (gear) => this.onPhysicalGearChanged(gear),
    );
    // Of two gears chosen in quick succession, the last one decides.
    this.follow(
      this.gearChanges.pipe(
        tap(() => this.awaitsMetiers.set(true)),
        switchMap((gear) => this.tryToLoadMetiers(gear)),
      ),
      (metiers) => {
        this.awaitsMetiers.set(false);
        if (metiers) this.showMetiers(metiers);
      },
    );
  }

  override setValue(
    operation: EntitySource<Operation> | null | undefined,
    options?: FormUpdateOptions,
  ): void | Promise<void> {
    const result = super.setValue(operation, options);
    this.isGearChosen = false;
    this.followGear();
    return result;
  }

  /** A metier is one of a gear: without gear, there is none to choose. */
  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.updateMetierState();
  }

  onPhysicalGearChanged(gear: PhysicalGear | null): void {
    this.shownGearId = gear?.id;
    this.isGearChosen = true;
    this.gearChanges.next(gear);
  }

  /** By their target species. Those that administrators have added have none: their own names must do. */
  async loadMetiers(gear?: PhysicalGear | null): Promise<MetierRef[] | undefined> {
    if (isNil(gear?.id)) return undefined;
    console.debug(
      `[operation-form] Loading Metier ref items for the gear: ${gear.gear?.label ?? ''}`,
    );
    const load = async (searchJoin?: string) => {
      const filter = { ...METIER_DEFAULT_FILTER, searchJoin, levelId: gear.gear?.id };
      const { data } = await this.referentials.loadAll(0, 100, null, null, filter, {
        withTotal: false,
      });
      return data;
    };
    const targeted = await load('TaxonGroup');
    return targeted.length ? targeted : load();
  }

  /** Takes the device's position, unless the user has typed one meanwhile. */
  async onFillPositionClick(event: Event, name: PositionName): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    if (this.locating()) return;
    const group = this.form.controls[name] as FormGroup;
    const before = positionOf(group);
    this.locating.set(name);
    try {
      const coordinates = await this.getGeoCoordinates();
      if (!isSamePosition(positionOf(group), before)) return;
      group.patchValue(coordinates);
      group.markAsDirty();
      if (name === 'endPosition' && !this.endDateTime.value) this.endNow();
      this.markAsDirty();
      this.form.updateValueAndValidity();
    } catch {
      void Toasts.show(this.toasts, this.translate, {
        type: 'error',
        message: 'TRIP.OPERATION.ERROR.NO_POSITION',
      });
    } finally {
      this.locating.set(undefined);
      this.markForCheck();
    }
  }

  async getGeoCoordinates(options?: PositionOptions): Promise<GeoCoordinates> {
    try {
      return await this.location.current({ ...LOCATION_OPTIONS, ...options });
    } catch (error) {
      console.error('[operation-form] Cannot get the position of the device', error);
      throw error;
    }
  }

  copyPosition(event: Event, source: PositionName, target: PositionName): void {
    event.preventDefault();
    event.stopPropagation();
    this.form.controls[target].patchValue(positionOf(this.form.controls[source] as FormGroup));
    this.markAsDirty();
  }

  /** Fields show no seconds: with them, an end typed in the same minute would lie before the start. */
  private endNow(): void {
    this.endDateTime.markAsDirty();
    this.endDateTime.setValue(dayjs().startOf('minute').toISOString());
  }

  private followGear(): void {
    const gear: PhysicalGear | null = this.gearControl.value;
    this.shownGearId = gear?.id;
    this.updateMetierState();
    this.gearChanges.next(gear);
  }

  /** A gear that is typed is known only once its field is left: by then, Tab has to find the metier open. */
  private updateMetierState(): void {
    const gear: PhysicalGear | string | null = this.gearControl.value;
    const hasGear = isNotNilOrBlank(isString(gear) ? gear : gear?.id);
    const canChoose = this.enabled && hasGear;
    if (canChoose === this.metierControl.enabled) return;
    if (canChoose) this.metierControl.enable({ emitEvent: false });
    else this.metierControl.disable({ emitEvent: false });
    this.markForCheck();
  }

  private async tryToLoadMetiers(gear?: PhysicalGear | null): Promise<MetierRef[] | undefined> {
    // A stored operation is shown first: it has its metier.
    if (!this.isGearChosen && isNotNil(this.form.controls['id'].value)) await framePainted();
    try {
      const metiers = await JobUtils.askAgain(() => this.loadMetiers(gear));
      return metiers?.length ? metiers : this.metiersOfTrip(gear);
    } catch (error) {
      console.error('[operation-form] Cannot load the metiers', error);
      return undefined;
    }
  }

  /** Those that the trip has practised with the gear: all that a device without network and reference data can offer. */
  private metiersOfTrip(gear?: PhysicalGear | null): MetierRef[] {
    const gearId = gear?.gear?.id;
    const practised = this._lastOperations
      .map(({ metier }) => metier)
      .filter(isNotNil)
      .filter((metier) => isNotNil(gearId) && metier.gear?.id === gearId);
    return removeDuplicatesFromArray<MetierRef>(practised, 'id');
  }

  /**
   * A stored metier stays, whatever the list says. One chosen for another gear, or taken over from the last operation, stays
   * only if this gear has it, too.
   */
  private showMetiers(metiers: MetierRef[]): void {
    const held: MetierRef | null = this.metierControl.value;
    const isProposal = isNil(this.form.controls['id'].value) && metiers.length > 0;
    const mayStay = !this.isGearChosen && !isProposal;
    this.isGearChosen = false;
    const found =
      held &&
      (metiers.find(({ id }) => id === held.id) ??
        metiers.find(({ label }) => label === held.label));
    if (isNotNil(held?.id) && !mayStay && found?.id !== held.id) {
      this.metierControl.setValue(found ?? null);
    }
    const keepsHeld = isNotNil(held?.id) && mayStay && !found;
    this.metiers.next(keepsHeld ? [held, ...metiers] : metiers);
    this.markForCheck();
  }

  /** What was stored is not questioned until somebody changes it. */
  private findErrorOfDate(control: AbstractControl): ValidationErrors | null {
    const isStored = isNotNil(this.form.controls['id'].value) && !control.dirty;
    const date = fromDateISOString(control.value);
    if (isStored || !date || !this._trip) return null;
    const { departureDateTime, returnDateTime } = this._trip;
    // It may begin in the minute of the departure.
    const earliest = control === this.endDateTime ? date.subtract(1, 'minute') : date;
    if (departureDateTime && earliest.isBefore(departureDateTime)) {
      return this.toError('TRIP.OPERATION.ERROR.FIELD_DATE_BEFORE_TRIP');
    }
    if (returnDateTime && !date.isBefore(returnDateTime)) {
      return this.toError('TRIP.OPERATION.ERROR.FIELD_DATE_AFTER_TRIP');
    }
    return null;
  }

  private toError(key: string): ValidationErrors {
    return { msg: this.translate.instant(key) };
  }
}

function positionOf(group: FormGroup): GeoCoordinates {
  const { latitude, longitude } = group.getRawValue();
  return { latitude, longitude };
}

function isSamePosition(a: GeoCoordinates, b: GeoCoordinates): boolean {
  return a.latitude === b.latitude && a.longitude === b.longitude;
}
