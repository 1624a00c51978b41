/*
 * Edits the main fields of a landing, and keeps its strategy in a control outside the form group.
 * On the way in, setValue takes the strategy label out of the measured values and puts it in that
 * control; on the way out, getValue writes it back. A label that passes the check goes through
 * followStrategy to the source of the pmfms and then to $strategyLabel. Because the control stands
 * apart, the state getters and the methods that mark, enable or disable the form have to include
 * it themselves.
 */
import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormControl, ValidationErrors, Validators } from '@angular/forms';
import { ModalController } from '@ionic/angular/modal-controller';
import { addIcons } from 'ionicons';
import { boat, documentText, location } from 'ionicons/icons';
import { BehaviorSubject, catchError, filter, map, Observable, of, switchMap, timer } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { SuggestResult } from '@core/form/autocomplete-field-config';
import { FormUpdateOptions } from '@core/form/child-form';
import { JobUtils, suggestFromArray } from '@core/functions';
import { isInUse } from '@core/model';
import { AcquisitionLevelCodes, PmfmIds } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { ObserversComponent } from '@data/observers/observers.component';
import { ObservationForm } from '@observation/observation.form';
import { registerVesselField } from '@referential/form/vessel-field';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { SharedModule } from '@shared/shared.module';
import { Landing } from '@trip/model/landing';
import { LandingValidatorService } from '@trip/validators/landing-validator.service';
import { Vessel } from '@vessel/model/vessel';

/** A strategy of the list, that of a stored landing, of which only the label is known, or what is being typed. */
export type StrategyChoice = { id?: number; label?: string } | string | null;

/**
 * Milliseconds a typed label has to rest before it is looked up.
 */
const TYPING_DELAY = 250;
const SILENTLY = { emitEvent: false };

/**
 * Which vessel landed its catch, where and when, who saw it, and what is measured there.
 *
 * A host may put something of its own after the strategy (`afterStrategy`) and above the comments (`beforeComment`).
 */
@Component({
  selector: 'app-landing-form',
  templateUrl: './landing.form.html',
  styleUrl: '../location/observed-location.form.scss',
  imports: [ObserversComponent, PmfmFormField, SharedModule],
})
export class LandingForm extends ObservationForm<Landing> implements OnInit {
  @Input() i18nPrefix = 'LANDING.EDIT.';
  @Input({ transform: booleanAttribute }) showProgram = true;
  @Input({ transform: booleanAttribute }) showVessel = true;
  @Input({ transform: booleanAttribute }) allowAddNewVessel = false;
  @Input({ transform: booleanAttribute }) showLocation = true;
  @Input({ transform: booleanAttribute }) showDateTime = true;
  @Input({ transform: booleanAttribute }) showMeasurements = true;

  /**
   * Holds the label followed last, so a late subscriber gets it at once; undefined stands for no
   * strategy.
   */
  readonly $strategyLabel = new BehaviorSubject<string | undefined>(undefined);
  readonly strategyControl = new FormControl<StrategyChoice>(null, {
    validators: Validators.required,
    // Angular runs this only once the required rule has passed, so an empty field costs no
    // request.
    asyncValidators: ({ value }) => this.checkStrategy(value),
  });

  private readonly network = inject(NetworkService);
  private readonly modalCtrl = inject(ModalController);
  private readonly programs = inject(ProgramRefService);
  private readonly strategies = inject(StrategyRefService);
  private readonly vessels = inject(VesselSnapshotService);
  private _canEditStrategy = false;
  private _requiredStrategy = false;
  private _showStrategy = false;

  constructor() {
    const validators = inject(LandingValidatorService);
    const form = validators.getFormGroup(null, { withObservers: true, withMeasurements: false });
    // The arrow puts off reading `this`, which does not exist until super has returned. Passing
    // the method itself would fail here.
    super(form, validators, { mapPmfms: (pmfms) => this.mapPmfms(pmfms) });
    this.acquisitionLevel = AcquisitionLevelCodes.LANDING;
    // A label is followed only once it is VALID. While the check is pending, or after the field
    // was emptied, the pmfms of the former strategy stay.
    this.follow(
      this.strategyControl.statusChanges.pipe(filter((status) => status === 'VALID')),
      () => this.followStrategy(labelOf(this.strategyControl.value)),
    );
    // Its page may add rules, and says beside the field what they found.
    this.follow(this.strategyControl.events, () => this.markForCheck());
    addIcons({ boat, documentText, location });
  }

  /** The strategy has a field of its own. */
  @Input({ transform: booleanAttribute })
  set showStrategy(showStrategy: boolean) {
    if (showStrategy === this._showStrategy) return;
    this._showStrategy = showStrategy;
    // mapPmfms depends on this flag, so the list already given has to be mapped again when it
    // changes.
    this.source.remap();
    this.markForCheck();
  }
  get showStrategy(): boolean {
    return this._showStrategy;
  }

  @Input({ transform: booleanAttribute })
  override set requiredStrategy(requiredStrategy: boolean) {
    this._requiredStrategy = requiredStrategy;
    super.requiredStrategy = requiredStrategy;
    // The input may be set before or after the landing, so both this setter and setValue look
    // whether the list must be given empty.
    this.measureNothingWithoutStrategy();
  }
  override get requiredStrategy(): boolean {
    return this._requiredStrategy;
  }

  @Input({ transform: booleanAttribute })
  set canEditStrategy(canEditStrategy: boolean) {
    this._canEditStrategy = canEditStrategy;
    this.updateStrategyState();
  }
  get canEditStrategy(): boolean {
    return this._canEditStrategy;
  }

  override get valid(): boolean {
    // Asks for the absence of faults and not for strategyControl.valid, since a disabled control
    // is never valid in Angular and would block a form whose strategy is merely locked.
    return super.valid && !this.isStrategy('invalid', 'pending');
  }
  override get invalid(): boolean {
    return super.invalid || this.isStrategy('invalid');
  }
  override get pending(): boolean {
    return super.pending || this.isStrategy('pending');
  }
  override get dirty(): boolean {
    return super.dirty || this.isStrategy('dirty');
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerAutocompleteField('strategy', {
      suggestFn: (value) => this.suggestStrategies(value as StrategyChoice),
      attributes: ['label'],
      columnSizes: [12],
      // The value may be a text still being typed or an object with a label; labelOf copes with
      // both, and null shows as an empty field.
      displayWith: (value) => labelOf(value as StrategyChoice) ?? '',
      showAllOnFocus: false,
      showPanelOnFocus: false,
    });
    registerVesselField(this, this.vessels, this.settings.getFieldDisplayAttributes('location'));
  }

  /** For hosts that learn from the program what is shown and asked for. */
  configure(options: Partial<LandingForm>): void {
    // Assigning goes through the setters, so showStrategy, requiredStrategy and canEditStrategy
    // take effect one by one, in the order of the keys given.
    Object.assign(this, options);
    this.markForCheck();
  }

  override setValue(landing: Landing | null | undefined, options?: FormUpdateOptions): void {
    // Without a landing the strategy control and the followed label stay as they are.
    if (!landing) return super.setValue(landing, options);
    const label = landing.measurementValues?.[PmfmIds.STRATEGY_LABEL] as string | undefined;
    // Wrapped as an object, a stored label passes checkStrategy without a lookup, so an old
    // landing stays valid without network. The reset also leaves the control pristine and
    // untouched.
    this.strategyControl.reset(label ? { label } : null, SILENTLY);
    // The silent reset emits no status, so the subscription of the constructor does not hear of it
    // and the label has to be followed here. An empty label counts as none.
    this.followStrategy(label || undefined);
    super.setValue(landing, options);
    this.measureNothingWithoutStrategy();
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    // The control is not part of the form group, so enabling the group does not reach it; whether
    // it opens still depends on canEditStrategy.
    this.updateStrategyState();
  }

  override disable(options?: FormUpdateOptions): void {
    super.disable(options);
    this.updateStrategyState();
  }

  override markAsPristine(options?: FormUpdateOptions): void {
    this.strategyControl.markAsPristine(options);
    super.markAsPristine(options);
  }

  override markAsTouched(options?: FormUpdateOptions): void {
    this.strategyControl.markAsTouched(options);
    super.markAsTouched(options);
  }

  override markAsUntouched(options?: FormUpdateOptions): void {
    this.strategyControl.markAsUntouched(options);
    super.markAsUntouched(options);
  }

  async addVesselModal(): Promise<void> {
    const data = await getFromModal<Vessel>(
      this.modalCtrl,
      () => import('@vessel/form/vessel.modal').then((m) => m.VesselModal),
      {
        componentProps: { firstSeen: this.form.controls['dateTime'].value },
        cssClass: 'modal-large',
      },
    );
    // Closed without a vessel, the modal leaves the former choice alone.
    if (!data) return;
    const control = this.form.controls['vesselSnapshot'];
    control.setValue(VesselSnapshot.fromVessel(data));
    // Setting a value from code does not make a control dirty, so without this the new vessel
    // would not count as a change.
    control.markAsDirty();
    this.markForCheck();
  }

  protected override getValue(): Landing {
    const landing = super.getValue();
    // Without a field of its own the label is measured like any other value, and the form group
    // already holds it.
    if (!this.showStrategy) return landing;
    // The former label is taken out first, so that emptying the field also removes it. With 'A12'
    // in the field, { 101: '40', label 'A1' } becomes { 101: '40', label 'A12' }; with an empty
    // field only { 101: '40' } is left.
    const { [PmfmIds.STRATEGY_LABEL]: _former, ...measured } = landing.measurementValues ?? {};
    const label = labelOf(this.strategyControl.value);
    landing.measurementValues = label ? { ...measured, [PmfmIds.STRATEGY_LABEL]: label } : measured;
    return landing;
  }

  /** Where the strategy has its own field, its label is not asked for a second time. */
  private mapPmfms(pmfms: DenormalizedPmfmStrategy[]): DenormalizedPmfmStrategy[] {
    return this.showStrategy ? pmfms.filter(({ id }) => id !== PmfmIds.STRATEGY_LABEL) : pmfms;
  }

  private followStrategy(strategyLabel: string | undefined): void {
    // An unchanged label must not start the source again, for instance when the control is enabled
    // and reports VALID once more.
    if (strategyLabel === this.$strategyLabel.value) return;
    // The source is set before the label is announced, so subscribers of $strategyLabel find it
    // already on the new strategy.
    this.source.set({ strategyLabel });
    this.$strategyLabel.next(strategyLabel);
  }

  /** Else the form would wait for a list that never comes. */
  private measureNothingWithoutStrategy(): void {
    if (this.requiredStrategy && !this.$strategyLabel.value) this.source.give([]);
  }

  private updateStrategyState(): void {
    const { strategyControl } = this;
    const canEdit = this.enabled && this.canEditStrategy;
    // Enabling again would run the validators and emit events for nothing, so only a real change
    // goes through.
    if (canEdit === strategyControl.enabled) return;
    if (canEdit) strategyControl.enable();
    else strategyControl.disable();
    this.markForCheck();
  }

  /** A strategy that can't be chosen now is neither wrong nor missing. */
  private isStrategy(...states: ('invalid' | 'pending' | 'dirty')[]): boolean {
    // A hidden strategy counts for nothing, whatever state its control is in. A disabled one is
    // neither invalid nor pending, yet it can still be dirty.
    return this.showStrategy && states.some((state) => this.strategyControl[state]);
  }

  /** A typed text counts when a strategy of the program has that label. */
  private checkStrategy(value: StrategyChoice): Observable<ValidationErrors | null> {
    // An object comes from the list or from a stored landing and is accepted as it is; only typed
    // text is looked up.
    if (typeof value !== 'string') return of(null);
    const programId = this.form.controls['program'].value?.id;
    // Angular drops the running check when the value changes, so the timer also limits requests:
    // with 'A' and then 'A1' typed within 250 ms, only 'A1' is asked for. The label must match
    // exactly, and a lookup that ends in an error is treated like an unknown label.
    return timer(TYPING_DELAY).pipe(
      switchMap(() =>
        JobUtils.askAgain(() => this.strategies.loadByLabel(value, { programId, cache: false })),
      ),
      catchError(() => of(undefined)),
      map((strategy) => (strategy?.label === value ? null : { entity: true })),
    );
  }

  /** Without network, those that were imported with the program. */
  private async suggestStrategies(value: StrategyChoice): Promise<SuggestResult<unknown>> {
    const { programLabel } = this;
    if (!programLabel) return [];
    // A strategy already chosen is no search text, so opening the list again offers all of them.
    const searched = typeof value === 'string' ? value : '*';
    // The strategies inside the program are filtered here by isInUse and by label, since no server
    // does it.
    if (this.network.offline) {
      const program = await this.programs.loadByLabel(programLabel);
      return suggestFromArray(program?.strategies?.filter(isInUse), searched, {
        searchAttribute: 'label',
      });
    }
    const strategies = {
      entityName: 'Strategy',
      searchAttribute: 'label',
      levelLabel: programLabel,
    };
    // Asks the server each time, so a strategy added since the last search is offered too.
    const latest = { fetchPolicy: 'network-only' } as const;
    return this.referentials.suggest(searched, strategies, 'label', 'asc', latest);
  }
}

export function labelOf(strategy: StrategyChoice): string | undefined {
  // An empty text or label becomes undefined, so callers have a single value for no strategy.
  return (typeof strategy === 'string' ? strategy : strategy?.label) || undefined;
}
