/*
 * Edits a landing whose samples normally share one species, and keeps that species, the samples
 * and their quantities in step. A species picked among the landing's measured values goes through
 * followSpecies to showSpecies, which finds its taxon group by label, sets taxonGroupControl and
 * hands the group's id to the samples table. When the table answers with other quantities,
 * followMeasures removes the values that no longer belong, or restores the former species if the
 * user refuses. Samples are rewritten only after a choice of the user, which is told by dirty
 * flags; getValue writes that choice into the saved landing.
 */
import { Component, inject } from '@angular/core';
import { AbstractControl, FormControl, FormGroup } from '@angular/forms';
import { ModalController } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { flag } from 'ionicons/icons';
import {
  BehaviorSubject,
  combineLatest,
  defer,
  distinctUntilChanged,
  filter,
  Observable,
  of,
  startWith,
  Subscription,
  switchMap,
} from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { isNil, isNotNil, isNotNilOrBlank, removeDuplicatesFromArray } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { escapeMessageParams } from '@core/messages/message-params';
import { ReferentialRef, ReferentialUtils } from '@core/model';
import { PmfmIds, TaxonGroupLabels, TaxonGroupTypeIds } from '@core/model/model-constants';
import { ReferentialFilter } from '@core/model/referential-filter';
import { SharedValidators } from '@core/validators/shared-validators';
import { DataOptions } from '@data/editor/data-options.component';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName } from '@referential/model/pmfm-name';
import { Program } from '@referential/model/program';
import { TaxonGroup } from '@referential/model/taxon';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { UpdateViewOptions } from '@shared/editor/entity-editor';
import { Landing } from '@trip/model/landing';
import { Sample } from '@trip/model/sample';
import { SamplesTable } from '@trip/sample/samples.table';
import { LandingForm } from '../landing/landing.form';
import { LandingPage } from '../landing/landing.page';
import { AuctionControlValidators } from './auction-control-validators';

/**
 * One vessel's lots of a species, controlled at an auction: each sample is a checkpoint. What is measured there follows
 * from the species, which is itself one of the landing's measured values.
 */
@Component({
  selector: 'app-auction-control',
  templateUrl: './auction-control.page.html',
  styleUrl: '../location/observed-location.form.scss',
  imports: [
    DataOptions,
    EDITOR_IMPORTS,
    EntityQualityForm,
    LandingForm,
    PmfmFormField,
    SamplesTable,
  ],
  host: { class: 'ion-page' },
})
export class AuctionControlPage extends LandingPage {
  /** Those of the program; none when they can't be loaded. */
  readonly $taxonGroups = new BehaviorSubject<TaxonGroup[] | null>(null);
  /** What is measured on the landing. */
  readonly $pmfms = new BehaviorSubject<DenormalizedPmfmStrategy[] | null>(null);
  /** The species of all samples. Empty while each has its own. */
  readonly taxonGroupControl = new FormControl<TaxonGroup | null>(null, SharedValidators.entity);

  /**
   * Found by showPmfms, hence undefined until both the landing's quantities and the program's
   * groups have arrived.
   */
  controlledSpeciesPmfmId?: number;
  /** For fish of any species, the samples may be of one that the program doesn't list. */
  showOtherTaxonGroup = false;
  /**
   * Turned on by stored samples, by a species that holds for all, or by fish of any species. This
   * class doesn't turn it off again.
   */
  showSamplesTable = false;
  /** What to look at on the chosen species, in Markdown. */
  helpContent?: string;

  /** The species that the samples were measured as, and what is measured on it. */
  private measured: {
    /**
     * Changes only once the samples have been adapted, so it still names the former species while
     * the user is being asked. At the start there are no quantities, and nothing can be missing
     * from the next ones.
     */
    species?: ReferentialRef | null;
    pmfms: readonly DenormalizedPmfmStrategy[];
  } = { pmfms: [] };
  private readonly referentials = inject(ReferentialRefService);
  private readonly modalCtrl = inject(ModalController);

  constructor() {
    super({
      pathIdAttribute: 'controlId',
      autoOpenNextTab: false,
      tabGroupAnimationDuration: '0s',
    });
    this.historyIcon = { icon: 'flag' };
    addIcons({ flag });
  }

  /** A text that stands for no species would be lost. */
  override get invalid(): boolean {
    return super.invalid || this.taxonGroupControl.invalid;
  }
  override get valid(): boolean {
    // Not the same as asking whether the control is valid: a disabled control is neither valid nor
    // invalid in Angular, and must not make the page invalid.
    return super.valid && !this.taxonGroupControl.invalid;
  }

  protected get measuredForm(): FormGroup {
    return this.landingForm.measurementValuesForm;
  }

  private get speciesControl(): AbstractControl<ReferentialRef | null> | null {
    // While the id is unknown this looks for a control named "undefined", finds none and gives
    // null. Callers have to allow for that.
    return this.measuredForm.get(String(this.controlledSpeciesPmfmId));
  }

  private get isSpeciesChosenByUser(): boolean {
    // What the page sets by itself leaves both flags alone, so loading a landing is no choice.
    // After a refused change the flag stays set, with the former species as the choice.
    return !!this.speciesControl?.dirty || this.taxonGroupControl.dirty;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const taxonGroup = this.registerAutocompleteField('taxonGroup', {
      suggestFn: (value, criteria?: Partial<ReferentialFilter>) =>
        this.suggestTaxonGroups(value, criteria),
    });
    taxonGroup.columnSizes = taxonGroup.attributes.map((name) =>
      name === 'label' ? 3 : undefined,
    );
    // valueChanges doesn't repeat earlier values, so this must be in place before followSpecies
    // starts to set the control.
    this.follow(this.taxonGroupControl.valueChanges, (group) => this.followTaxonGroup(group));
    this.follow(this.watchTaxonGroups(), (groups) => this.$taxonGroups.next(groups));
    // Waits until both are there. An empty list of groups counts as an answer, so a failed load
    // doesn't keep the landing's quantities from being shown.
    this.follow(
      combineLatest([
        this.landingForm.$pmfms.pipe(filter(isNotNil)),
        this.$taxonGroups.pipe(filter(isNotNil)),
      ]),
      ([pmfms, groups]) => this.showPmfms(pmfms, groups),
    );
    this.registerSubscription(this.followSpecies());
    this.follow(this.samplesTable.$pmfms.pipe(filter(isNotNil)), (pmfms) =>
      this.followMeasures(pmfms),
    );
  }

  override async updateView(data: Landing | null, options?: UpdateViewOptions): Promise<void> {
    const hasVessel = isNotNilOrBlank(this.route.snapshot.queryParams['vessel']);
    // A new landing that comes with a vessel in its address has its general part begun already and
    // opens at the samples; otherwise the caller's choice of tab holds.
    const openTabIndex = isNil(data?.id) && hasVessel ? this.tabs.samples : options?.openTabIndex;
    await super.updateView(data, { ...options, openTabIndex });
  }

  async openHelpModal(event?: Event): Promise<void> {
    event?.preventDefault();
    await getFromModal(
      this.modalCtrl,
      () => import('@shared/modals/help.modal').then((m) => m.AppHelpModal),
      {
        componentProps: {
          title: this.translate.instant('COMMON.BTN_SHOW_HELP'),
          markdownContent: this.helpContent,
        },
        cssClass: 'modal-large',
      },
    );
  }

  protected override async onEntityLoaded(landing: Landing): Promise<void> {
    await super.onEntityLoaded(landing);
    // Later on, the user stays where they are.
    if (!this.data) this.setSelectedTabIndex(this.tabs.samples);
  }

  protected override async setProgram(program: Program | undefined): Promise<void> {
    await super.setProgram(program);
    // They are those of the auction.
    this.landingForm.configure({ showLocation: false, showDateTime: false, showObservers: false });
  }

  protected override async setValue(landing: Landing): Promise<void> {
    this.landingForm.forceOptional = this.isOnFieldMode;
    await super.setValue(landing);
    if (landing.samples?.length) this.showSamplesTable = true;
    // Drops the species and the dirty flag of the landing shown before, without telling
    // followTaxonGroup of an empty species in between.
    this.taxonGroupControl.reset(null, { emitEvent: false });
    // Needed although followSpecies is listening: that one passes over a species equal to the
    // last, so a reload with the same species would leave the control empty. It comes last because
    // it reads the new samples from the table.
    this.showSpecies(this.speciesControl?.value);
  }

  protected override async getValue(): Promise<Landing> {
    const landing = await super.getValue();
    // Without a choice the samples are saved as they are, so a landing with hake and sole keeps
    // both.
    if (!this.isSpeciesChosenByUser) return landing;
    const taxonGroup = this.taxonGroupControl.value;
    // Also reaches samples whose row was never opened and whose rules have therefore never run.
    // The result consists of copies, and these receive the species below.
    landing.samples = this.computePercentages(landing.samples);
    if (taxonGroup) landing.samples.forEach((sample) => (sample.taxonGroup = taxonGroup));
    return landing;
  }

  protected override async computeTitle({ id, vesselSnapshot }: Landing): Promise<string> {
    const prefix = this.computeTitlePrefix('AUCTION_CONTROL.TITLE_PREFIX');
    // A new landing whose vessel is already known gets the title with the vessel.
    if (isNil(id) && ReferentialUtils.isEmpty(vesselSnapshot)) {
      return prefix + this.translate.instant('AUCTION_CONTROL.NEW.TITLE');
    }
    // An empty marking also falls back to the name.
    const vessel = vesselSnapshot?.exteriorMarking || vesselSnapshot?.name;
    return (
      prefix + this.translate.instant('AUCTION_CONTROL.EDIT.TITLE', escapeMessageParams({ vessel }))
    );
  }

  protected override computePageUrl(id: number | 'new'): string | undefined {
    const parentUrl = this.getParentPageUrl();
    // Without a parent there is no address; with one, landing 7 is at control/7 below it.
    return parentUrl && `${parentUrl}/control/${id}`;
  }

  protected override computeSampleRowValidator(
    form: FormGroup,
    pmfms: DenormalizedPmfmStrategy[],
  ): Subscription {
    const { taxonGroup, taxonName } = form.controls;
    // Its column is hidden: a sample without species could never be confirmed.
    if (!taxonGroup.value && !taxonName.value) taxonGroup.setValue(this.taxonGroupControl.value);
    // The rules last until the returned subscription is ended, which is up to the caller.
    return AuctionControlValidators.addSampleValidators(form, pmfms, {
      markForCheck: () => this.markForCheck(),
    });
  }

  protected override getFirstInvalidTabIndex(): number {
    const { landingForm, samplesTable, measuredForm, taxonGroupControl, tabs } = this;
    // The measured values belong to the landing's form, but an error in them leads to the samples,
    // as does one in the table or the species. Only when they are not invalid does an error of
    // that form lead to the general tab.
    if (landingForm.invalid && !measuredForm.invalid) return tabs.general;
    const isInvalid = [landingForm, samplesTable, taxonGroupControl].some(({ invalid }) => invalid);
    if (!isInvalid) return -1;
    return this.oneTabMode ? tabs.general : tabs.samples;
  }

  /** In the field, each checkpoint has the time at which it is added. */
  protected override followDate(value: unknown): void {
    super.followDate(value);
    // Done after the inherited method, so that a default set there doesn't remain.
    if (this.isOnFieldMode) this.samplesTable.defaultSampleDate = undefined;
  }

  private watchTaxonGroups(): Observable<TaxonGroup[]> {
    // Another program makes switchMap drop the load that is still running for the former one. The
    // load is wrapped in defer because a promise can't run twice: each retry has to call the
    // service anew.
    return this.$programLabel.pipe(
      filter(isNotNilOrBlank),
      distinctUntilChanged(),
      switchMap((label) =>
        defer(() => this.programRefService.loadTaxonGroups(label!)).pipe(
          this.connection.retryWhenReadable((error) => {
            console.warn('[control] Cannot load the taxon groups of the program', error);
            // Empty rather than null: null would be filtered out in ngOnInit and the page would
            // wait. The list is replaced when a later try succeeds.
            this.$taxonGroups.next([]);
          }),
        ),
      ),
    );
  }

  private showPmfms(pmfms: DenormalizedPmfmStrategy[], groups: TaxonGroup[]): void {
    const species = pmfms.find(
      ({ id, label }) => id === PmfmIds.CONTROLLED_SPECIES || label === 'TAXON_GROUP',
    );
    // Must be set before $pmfms emits, since followSpecies reacts at once and finds the control of
    // the species by this id.
    this.controlledSpeciesPmfmId = species?.id;
    this.$pmfms.next(
      pmfms.map((pmfm) => (pmfm === species ? this.withSpeciesOf(groups, pmfm) : pmfm)),
    );
    this.markForCheck();
  }

  /** Offers only the species of the program, under its names. */
  private withSpeciesOf(
    groups: TaxonGroup[],
    pmfm: DenormalizedPmfmStrategy,
  ): DenormalizedPmfmStrategy {
    // With no groups to compare with, dropping what isn't found would leave nothing to choose, so
    // the quantity stays as it is.
    if (!groups.length || !pmfm.qualitativeValues?.length) return pmfm;
    // The received quantity must keep its full list: showPmfms uses it again when the groups
    // arrive after a failed load.
    const own = pmfm.clone();
    own.qualitativeValues = pmfm.qualitativeValues.flatMap((value) => {
      // Values and groups have ids of their own and meet by label. The result keeps the id of the
      // value, which is what the landing stores, and takes the name of the group.
      const group = groups.find(({ label }) => label === value.label);
      if (group) return ReferentialRef.fromObject({ ...value, name: group.name });
      console.warn(
        `Ignore invalid QualitativeValue {label: ${value.label}} (not found in taxon groups of the program ${this.program?.label})`,
      );
      return [];
    });
    return own;
  }

  private followSpecies(): Subscription {
    return this.$pmfms
      .pipe(
        filter(isNotNil),
        switchMap(() => {
          // Looked up again whenever the quantities change, as the control may be another one by
          // then. Its present value is put in front because valueChanges tells only of later ones;
          // without a control the species is null.
          const { speciesControl } = this;
          return speciesControl?.valueChanges.pipe(startWith(speciesControl.value)) ?? of(null);
        }),
        // Until a typed text stands for a species, the former one holds.
        filter((species) => typeof species !== 'string'),
        distinctUntilChanged<ReferentialRef | null>(ReferentialUtils.equals),
      )
      .subscribe((species) => this.showSpecies(species));
  }

  private showSpecies(species: ReferentialRef | null | undefined): void {
    const group = this.findTaxonGroup(species);
    // Has to be known before the next line, where computeTaxonGroup reads it.
    this.showOtherTaxonGroup = group?.label === TaxonGroupLabels.FISH;
    // Runs followTaxonGroup at once, which sets the column and the default species of the table
    // before its quantities are asked for.
    this.taxonGroupControl.setValue(this.computeTaxonGroup(group));
    // Without a species on the landing, the one that all samples share decides what is measured.
    this.samplesTable.taxonGroupId = group?.id ?? this.taxonGroupControl.value?.id;
    if (this.showOtherTaxonGroup) this.showSamplesTable = true;
    void this.loadHelp(species);
    this.markForCheck();
  }

  /** Where those of the program can't be loaded, the samples still know their own. */
  private findTaxonGroup(species: ReferentialRef | null | undefined): TaxonGroup | undefined {
    if (!species) return undefined;
    // Those of the program come first, so a group found in both places is taken from the program.
    const groups = [...(this.$taxonGroups.value ?? []), ...this.listSampledGroups()];
    return groups.find(({ label }) => label === species.label);
  }

  /** Only a choice of the user changes the species of the samples. */
  private computeTaxonGroup(group: TaxonGroup | undefined): TaxonGroup | null {
    // The user's choice overrules what the samples say. For fish of any species it doesn't name a
    // single one, so the samples are consulted all the same.
    if (this.isSpeciesChosenByUser && !this.showOtherTaxonGroup) return group ?? null;
    const sampled = this.listSampledGroups();
    const isGiven = group && !this.showOtherTaxonGroup;
    // Hake on the landing and on two samples makes one group, which then holds for all. A sample
    // of sole makes it two, and the result is null: the samples keep their own.
    const groups = isGiven ? distinct([group, ...sampled]) : sampled;
    return groups.length === 1 ? groups[0] : null;
  }

  /** What is measured has changed with the species. */
  private async followMeasures(pmfms: readonly DenormalizedPmfmStrategy[]): Promise<void> {
    const { samplesTable, speciesControl, measured } = this;
    if (this.isSpeciesChosenByUser) {
      // Compared by id, so a quantity that both species have keeps its values.
      const gone = measured.pmfms.filter((former) => !pmfms.some(({ id }) => id === former.id));
      if (!(await this.canDeleteValues(gone))) {
        // Setting the former species loads its quantities and leads here again. As measured is
        // still unchanged, nothing is missing then and no second question follows.
        return speciesControl?.setValue(measured.species ?? null);
      }
      // This includes computed quantities, about which the user wasn't asked.
      const samples = samplesTable.value?.map((sample) => withoutValues(sample, gone));
      samplesTable.value = this.computePercentages(samples);
    }
    // Also reached when a landing has just been loaded: its values stay untouched, and this is
    // what the next choice is compared with.
    this.measured = { species: speciesControl?.value, pmfms };
  }

  /** Nobody could see or correct them below another species. What is computed follows by itself. */
  private async canDeleteValues(pmfms: DenormalizedPmfmStrategy[]): Promise<boolean> {
    // A quantity is worth a question only if at least one sample has a value for it; blank ones go
    // silently.
    const lost = pmfms.filter(
      ({ id, isComputed }) =>
        !isComputed &&
        this.samplesTable.value?.some(({ measurementValues }) =>
          isNotNilOrBlank(measurementValues[id!]),
        ),
    );
    if (!lost.length) return true;
    const question = 'AUCTION_CONTROL.CONFIRM_DELETE_VALUES';
    const names = lost.map((pmfm) => getPmfmName(pmfm)).join(', ');
    const { alertCtrl, translate } = this;
    // A question closed without an answer counts as a refusal.
    return !!(await Alerts.askConfirmation(question, alertCtrl, translate, undefined, { names }));
  }

  private computePercentages(samples: Sample[] | null | undefined): Sample[] {
    // Taken from the table at the time of the call, so in followMeasures these are already the
    // quantities of the new species.
    const { pmfms } = this.samplesTable.measurementsDataService;
    return (samples ?? []).map((sample) => AuctionControlValidators.withPercentages(sample, pmfms));
  }

  private listSampledGroups(): TaxonGroup[] {
    // Samples without a species are left out, so they don't prevent the others from agreeing on
    // one.
    const groups = (this.samplesTable.value ?? []).map(({ taxonGroup }) => taxonGroup);
    return distinct(groups.filter(isNotNil));
  }

  private followTaxonGroup(taxonGroup: TaxonGroup | null): void {
    const { samplesTable, taxonGroupControl } = this;
    // The control is created on its own, outside the landing's form, so the page has to be told
    // that there is something to save.
    if (taxonGroupControl.dirty) this.markAsDirty();
    // While a text is half typed, the table keeps the column and the default of the last species.
    if (taxonGroupControl.invalid) return;
    // A species for all needs no column, and new samples start with it. Without one, each row has
    // to show and ask for its own.
    samplesTable.showTaxonGroupColumn = !taxonGroup;
    samplesTable.defaultTaxonGroup = taxonGroup;
    if (taxonGroup) this.showSamplesTable = true;
    this.markForCheck();
  }

  /** The species that the program doesn't list itself. */
  private suggestTaxonGroups(value: unknown, criteria?: Partial<ReferentialFilter>) {
    // The program's groups are left out of the suggestions. If they couldn't be loaded, nothing is
    // left out.
    return this.referentials.suggest(value, {
      entityName: 'TaxonGroup',
      levelId: this.program?.taxonGroupType?.id ?? TaxonGroupTypeIds.FAO,
      searchAttribute: criteria?.searchAttribute,
      excludedIds: (this.$taxonGroups.value ?? []).map(({ id }) => id).filter(isNotNil),
    });
  }

  /** What the program says of its quantities lacks the descriptions. */
  private async loadHelp(species: ReferentialRef | null | undefined): Promise<void> {
    // Emptied before loading, so the advice on the former species is never shown beside the new
    // one.
    this.helpContent = undefined;
    if (!species || isNil(this.controlledSpeciesPmfmId)) return;
    // A failed load leaves the page without help but doesn't disturb the editing; showSpecies
    // doesn't wait for it either.
    const pmfm = await this.pmfms
      .load(this.controlledSpeciesPmfmId, { fetchPolicy: 'cache-first' })
      .catch(() => undefined);
    // Another species may have been chosen meanwhile.
    if (!pmfm || this.speciesControl?.value?.id !== species.id) return;
    const values = pmfm.parameter?.qualitativeValues;
    // The species is one of the quantity's values, so its id is compared with theirs and not with
    // that of a taxon group.
    this.helpContent = values?.find(({ id }) => id === species.id)?.description;
    this.markForCheck();
  }
}

function withoutValues(sample: Sample, pmfms: DenormalizedPmfmStrategy[]): Sample {
  const copy = sample.clone();
  // The key itself goes: a value set to null would still be an entry for a quantity that the new
  // species doesn't have.
  for (const { id } of pmfms) delete copy.measurementValues[id!];
  return copy;
}

function distinct(groups: TaxonGroup[]): TaxonGroup[] {
  // By id, because samples of one species may each carry an object of their own; compared as
  // objects, they would look like several species.
  return removeDuplicatesFromArray<TaxonGroup>(groups, 'id');
}
