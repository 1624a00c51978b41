import { Component, computed, inject, input, OnInit } from '@angular/core';
import { FormControl } from '@angular/forms';
import { filter, merge } from 'rxjs';
import { MatAutocompleteFieldAddOptions, SuggestFn } from '@core/form/autocomplete-field-config';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNotNil, suggestFromArray, SuggestOptions } from '@core/functions';
import { ReferentialRef, ReferentialUtils, StatusIds } from '@core/model';
import {
  LocationLevelIds,
  ParameterLabelGroups,
  TaxonomicLevelIds,
} from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppliedStrategy, StrategyDepartment } from '@referential/model/applied-strategy';
import { Program } from '@referential/model/program';
import { i18nSuffixOf } from '@referential/model/program-options';
import { Strategy } from '@referential/model/strategy';
import { TaxonNameStrategy } from '@referential/model/taxon-strategy';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { StrategyService } from '@referential/services/strategy.service';
import { DIGIT, Mask, MaskedInput } from '@shared/fields/masked-input';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { ReferenceRowsComponent } from './reference-rows.component';
import { SamplePmfmsField } from './sample-pmfms.field';
import { SamplingChoices } from './sampling-choices';
import { SamplingLabel } from './sampling-label';
import {
  createRowsHelper,
  createSamplingForm,
  SamplingControls,
  yearIn,
} from './sampling-strategy.controls';
import { mergeSampling, readSampling } from './sampling-strategy.merge';
import { TakenSamples } from './taken-samples';
import { ReferenceName, UsedReferences, UsedReferencesService } from './used-references.service';

const SILENTLY = { emitEvent: false };

/** One line of a sampling plan: what to sample, where, how much in each quarter, and what to measure on each sample. */
@Component({
  selector: 'app-sampling-strategy-form',
  templateUrl: './sampling-strategy.form.html',
  styleUrl: './sampling-strategy.form.scss',
  imports: [MaskedInput, ReferenceRowsComponent, SamplePmfmsField, SharedModule],
  providers: [SamplingLabel, TakenSamples],
})
export class SamplingStrategyForm extends AppForm<Strategy> implements OnInit {
  readonly program = input<Program | null>(null);

  readonly controls = this.form.controls as unknown as SamplingControls;
  readonly departmentsHelper = createRowsHelper<StrategyDepartment>(
    this.controls.departments,
    'department',
    ['id', 'strategyId', 'location', 'privilege'],
  );
  readonly appliedStrategiesHelper = createRowsHelper<AppliedStrategy>(
    this.controls.appliedStrategies,
    'location',
    ['id', 'strategyId'],
  );
  readonly taxonNamesHelper = createRowsHelper<TaxonNameStrategy>(
    this.controls.taxonNames,
    'taxonName',
    ['strategyId', 'priorityLevel'],
  );
  readonly calcifiedFractionsHelper = new FormArrayHelper<ReferentialRef>(
    this.controls.pmfmsFraction,
    (fraction) => new FormControl(fraction ?? null, SharedValidators.entity),
    ReferentialUtils.equals,
    ReferentialUtils.isEmpty,
  );
  /** Fields that offer only what the program uses already. */
  readonly autocompleteFilters: Partial<Record<ReferenceName, boolean>> = {};

  readonly label = inject(SamplingLabel);
  protected readonly samples = inject(TakenSamples);

  protected readonly i18nSuffix = computed(() => i18nSuffixOf(this.program()));
  protected readonly pmfmFilters = {
    weight: { levelLabels: ParameterLabelGroups.WEIGHT },
    length: { levelLabels: ParameterLabelGroups.LENGTH },
    maturity: { levelLabels: ParameterLabelGroups.MATURITY },
  };

  private readonly strategies = inject(StrategyService);
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly usedReferences = inject(UsedReferencesService);
  private usedByProgram?: Promise<UsedReferences>;
  private data = new Strategy();

  constructor() {
    super(createSamplingForm());
  }

  override get pending(): boolean {
    return super.pending || this.label.isPending;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { sex, age } = this.controls;
    this.label.connect(this.controls);
    this.samples.connect(this.controls);
    this.registerAutocompleteFields();
    this.follow(merge(sex.valueChanges, age.valueChanges).pipe(filter(() => this.enabled)), () =>
      this.enableDependents(),
    );
  }

  /** The strategy itself stays as it is. */
  override setValue(strategy: Strategy | null | undefined): void {
    if (!strategy) return;
    this.data = strategy;
    const choices = readSampling(strategy);
    const { analyticReference, locations, fractions, year, ...others } = choices;
    this.departmentsHelper.resize(choices.departments.length || 1);
    this.appliedStrategiesHelper.resize(locations.length || 1);
    this.taxonNamesHelper.resize(choices.taxonNames.length || 1);
    this.calcifiedFractionsHelper.resize(fractions.length || 1);
    this.form.reset(
      {
        ...others,
        analyticReference: analyticReference && { label: analyticReference },
        year: new Date(Date.UTC(year, 0)).toISOString(),
        appliedStrategies: locations,
        pmfms: [choices.weights, choices.lengths, choices.maturities],
        pmfmsFraction: fractions,
      },
      SILENTLY,
    );
    this.label.show(strategy, year);
    void this.nameAnalyticReference(analyticReference);
    void this.loadSamples(strategy);
  }

  /** The strategy to save: the one that is shown, with what the user has changed. */
  getValue(): Strategy {
    return mergeSampling(this.data, this.getChoices());
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    if (this.samples.exist) this.samples.lock();
    this.enableDependents();
  }

  /** Only the number is typed: the rest of the code is given. */
  protected selectMask(field: HTMLInputElement, mask: Mask): void {
    field.setSelectionRange(mask.indexOf(DIGIT), mask.length, 'backward');
  }

  private getChoices(): SamplingChoices {
    const value = this.controls;
    const [weights, lengths, maturities] = value.pmfms.getRawValue().map((rows) => rows ?? []);
    return {
      label: value.label.value ?? undefined,
      comments: value.comments.value ?? undefined,
      analyticReference: this.getAnalyticReference(),
      year: yearIn(value)!,
      departments: value.departments.getRawValue().map((row) => StrategyDepartment.fromObject(row)),
      taxonNames: value.taxonNames.getRawValue().map((row) => TaxonNameStrategy.fromObject(row)),
      locations: value.appliedStrategies
        .getRawValue()
        .map((row) => AppliedStrategy.fromObject(row)),
      efforts: value.efforts.getRawValue() as SamplingChoices['efforts'],
      weights,
      lengths,
      maturities,
      fractions: value.pmfmsFraction.getRawValue().filter(isNotNil),
      sex: value.sex.value ?? undefined,
      age: value.age.value ?? undefined,
    };
  }

  private getAnalyticReference(): string | undefined {
    const { value } = this.controls.analyticReference;
    const label = typeof value === 'string' ? value : value?.label;
    // An empty text clears the stored one.
    return label ?? (this.data.analyticReference && '');
  }

  /** The strategy only has its label. */
  private async nameAnalyticReference(label: string | undefined): Promise<void> {
    if (!label) return;
    const control = this.controls.analyticReference;
    const shown = control.value;
    try {
      const found = await this.usedReferences.findAnalyticReference(label);
      if (found && control.value === shown) control.setValue(found, SILENTLY);
    } catch (error) {
      console.debug('[sampling-strategy-form] Error on load AnalyticReference', error);
    }
  }

  private async loadSamples(strategy: Strategy): Promise<void> {
    if (!(await this.samples.load(strategy))) return;
    // A page that saves meanwhile stays closed.
    if (this.enabled) this.enable(SILENTLY);
    this.markForCheck();
  }

  /** What nobody sees takes no part in the checks. */
  private enableDependents(): void {
    const { sex, age, pmfms, pmfmsFraction } = this.controls;
    const maturities = pmfms.at(2);
    if (sex.value && !this.samples.exist) maturities.enable(SILENTLY);
    else maturities.disable(SILENTLY);
    if (age.value) pmfmsFraction.enable(SILENTLY);
    else pmfmsFraction.disable(SILENTLY);
  }

  private registerAutocompleteFields(): void {
    const { ENABLE, TEMPORARY } = StatusIds;
    const statusIds = [ENABLE, TEMPORARY];
    const byName = { attributes: ['name'], columnNames: ['REFERENTIAL.NAME'] };
    const suggestReferences: SuggestFn<ReferentialRef, object> = (value, filterBy) =>
      this.referentialRefs.suggest(value, filterBy);

    this.registerField(
      'analyticReference',
      (value, filterBy) => this.strategies.suggestAnalyticReferences(value, filterBy),
      { columnSizes: [3, undefined], compareWith: hasSameLabel, filter: { statusIds } },
    );
    this.registerField('department', suggestReferences, {
      columnSizes: [4, 8],
      filter: { entityName: 'Department', statusIds },
    });
    this.registerField('location', suggestReferences, {
      filter: { entityName: 'Location', statusIds, levelIds: [LocationLevelIds.ICES_DIVISION] },
    });
    this.registerField(
      'taxonName',
      (value, filterBy) => this.referentialRefs.suggestTaxonNames(value, filterBy),
      {
        ...byName,
        filter: {
          statusIds: [ENABLE],
          levelIds: [TaxonomicLevelIds.SPECIES, TaxonomicLevelIds.SUBSPECIES],
        },
      },
    );
    this.registerField('fraction', suggestReferences, {
      ...byName,
      filter: { entityName: 'Fraction', statusIds },
    });
  }

  private registerField(
    name: ReferenceName,
    suggestAll: SuggestFn<ReferentialRef, object>,
    options: MatAutocompleteFieldAddOptions<ReferentialRef, object>,
  ): void {
    this.registerAutocompleteField<ReferentialRef, object>(name, {
      ...options,
      mobile: this.settings.mobile,
      suggestFn: async (value, filterBy) => {
        if (!this.autocompleteFilters[name]) return suggestAll(value, filterBy);
        const used = await this.loadUsedReferences();
        return suggestFromArray(used[name], value, filterBy as SuggestOptions);
      },
    });
  }

  /** Once, unless it fails: the next search tries again. */
  private loadUsedReferences(): Promise<UsedReferences> {
    return (this.usedByProgram ??= this.usedReferences.load(this.data.programId!).catch((error) => {
      this.usedByProgram = undefined;
      throw error;
    }));
  }
}

/** All that a strategy holds of its analytic reference. */
function hasSameLabel(a: unknown, b: unknown): boolean {
  return (a as ReferentialRef | null)?.label === (b as ReferentialRef | null)?.label;
}
