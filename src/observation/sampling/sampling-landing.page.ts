import { Component, inject, OnInit } from '@angular/core';
import { FormGroup } from '@angular/forms';
import {
  BehaviorSubject,
  catchError,
  combineLatest,
  debounceTime,
  defer,
  distinctUntilChanged,
  map,
  Observable,
  of,
  startWith,
  Subject,
  switchMap,
} from 'rxjs';
import { isNil, isNotNilOrBlank } from '@core/functions';
import { FormUpdateOptions } from '@core/form/child-form';
import { ParameterLabelGroups } from '@core/model/model-constants';
import { DataOptions } from '@data/editor/data-options.component';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Strategy } from '@referential/model/strategy';
import { TaxonName } from '@referential/model/taxon';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { Landing } from '@trip/model/landing';
import { LandingService } from '@trip/services/landing.service';
import { LandingForm, labelOf } from '../landing/landing.form';
import { LandingPage } from '../landing/landing.page';
import { StrategySummaryCard } from '../landing/strategy-summary.card';
import { PmfmIdsByGroup } from './pmfm-groups';
import { SamplingSampleValidators } from './sampling-sample-validators';
import { SamplingSamplesTable } from './sampling-samples.table';

const WITH_SAMPLES = { fullLoad: true, computeRankOrder: false };

/** How many samples a strategy expects in the quarter of a landing. */
interface PlannedEffort {
  strategyLabel?: string;
  /** Without network nobody knows, and the observer measures what is there. */
  effort: 'some' | 'zero' | 'none' | 'unknown';
}

/** A landing from which individuals are taken and measured, as a sampling strategy plans it. */
@Component({
  selector: 'app-sampling-landing-page',
  templateUrl: './sampling-landing.page.html',
  styleUrl: './sampling-landing.page.scss',
  imports: [
    DataOptions,
    EDITOR_IMPORTS,
    EntityQualityForm,
    LandingForm,
    SamplingSamplesTable,
    StrategySummaryCard,
  ],
  host: { class: 'ion-page' },
})
export class SamplingLandingPage extends LandingPage implements OnInit {
  declare samplesTable: SamplingSamplesTable;

  readonly $pmfmGroups = new BehaviorSubject<PmfmIdsByGroup | null>(null);

  private readonly samplingStrategies = inject(SamplingStrategyService);
  private readonly landings = inject(LandingService);
  private readonly shownLanding$ = new Subject<Landing>();
  private planned: PlannedEffort = { effort: 'unknown' };

  constructor() {
    super({ pathIdAttribute: 'samplingId', autoOpenNextTab: false });
  }

  /** Samples that are there stay with their strategy: both could never be corrected if they locked each other. */
  get noEffortError(): boolean {
    return this.planned.effort === 'none' && this.landingForm.canEditStrategy;
  }
  protected get effortWarning(): string | undefined {
    if (this.planned.effort === 'zero') return 'LANDING.ERROR.ZERO_STRATEGY_EFFORT_ERROR';
    return this.planned.effort === 'none' ? 'LANDING.ERROR.NO_STRATEGY_EFFORT_ERROR' : undefined;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { landingForm, samplesTable } = this;
    const { location, dateTime } = this.form.controls;
    this.follow(location.valueChanges, (place) => (samplesTable.defaultLocation = place));
    // Another strategy may be chosen before its own effort is known.
    landingForm.strategyControl.addValidators(({ value }) =>
      this.noEffortError && labelOf(value) === this.planned.strategyLabel
        ? { noEffort: true }
        : null,
    );
    this.follow(
      combineLatest([
        this.$programLabel,
        landingForm.$strategyLabel,
        dateTime.valueChanges.pipe(startWith(dateTime.value)),
      ]).pipe(
        debounceTime(0),
        switchMap(([program, strategy, date]) => this.checkStrategyEffort(program, strategy, date)),
      ),
      (planned) => this.showEffort(planned),
    );
    // With its first sample or after its last one, the strategy can't be chosen any more, or again.
    this.follow(landingForm.strategyControl.statusChanges, () => this.updateSamplesState());
    this.followOtherSamples();
    void this.loadPmfmGroups();
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.updateSamplesState();
  }

  protected override setValue(landing: Landing): void | Promise<void> {
    this.shownLanding$.next(landing);
    return super.setValue(landing);
  }

  /** A label names the species, and stays. */
  protected override setStrategy(strategy: Strategy | undefined): void {
    const { samplesTable } = this;
    const canEditTaxonName = strategy?.taxonNames.length !== 1;
    samplesTable.modalOptions = { ...samplesTable.modalOptions, canEditTaxonName };
    super.setStrategy(strategy);
  }

  protected override computePageUrl(id: number | 'new'): string | undefined {
    const parentUrl = this.getParentPageUrl();
    return parentUrl && `${parentUrl}/sampling/${id}`;
  }

  /** Samples may have been added before it was known which species the strategy asks for. */
  protected override async getValue(): Promise<Landing> {
    const landing = await super.getValue();
    const samples = landing.samples?.filter(
      ({ taxonGroup, taxonName }) => !taxonGroup && !taxonName,
    );
    if (samples?.length) {
      // All is read: what somebody types during the wait would be lost.
      this.disable();
      const taxonName = await this.loadSpecies();
      samples.forEach((sample) => (sample.taxonName = taxonName));
    }
    return landing;
  }

  /** Somebody else may have given the same labels while the page was open. */
  protected override async onEntitySaved(landing: Landing): Promise<void> {
    const former = labelsOf(this.data);
    const added = labelsOf(landing).filter((label) => !former.includes(label));
    if (added.length) void this.tellOfUsed(added, landing);
  }

  protected override computeSampleRowValidator(
    form: FormGroup,
    pmfms: DenormalizedPmfmStrategy[],
  ): void {
    SamplingSampleValidators.addSampleValidators(form, pmfms, this.$pmfmGroups.value ?? {});
  }

  /** Nothing when the strategy can't be read now: the next save tries it again. */
  private async loadSpecies(): Promise<TaxonName | undefined> {
    const label = this.landingForm.$strategyLabel.value;
    const reading = { programId: this.program?.id };
    const strategy =
      this.strategy ??
      (label && (await this.strategyRefService.loadByLabel(label, reading).catch(() => undefined)));
    return (strategy || undefined)?.taxonNames[0]?.taxonName;
  }

  private async tellOfUsed(added: string[], { id, observedLocationId }: Landing): Promise<void> {
    if (isNil(observedLocationId)) return;
    const reading = { ...WITH_SAMPLES, fetchPolicy: 'no-cache' } as const;
    const { data } = await this.landings
      .loadAllByObservedLocation({ observedLocationId }, reading)
      .catch(() => ({ data: [] }));
    const others = data.filter((other) => other.id !== id).flatMap(labelsOf);
    const labels = added.filter((label) => others.includes(label)).join(', ');
    if (!labels) return;
    await this.showToast({
      type: 'warning',
      message: 'LANDING.ERROR.USED_LABELS',
      messageParams: { labels },
      showCloseButton: true,
    });
  }

  /** Labels are given once in the whole visit. */
  private followOtherSamples(): void {
    const landings$ = this.shownLanding$.pipe(
      map(({ observedLocationId }) => observedLocationId),
      distinctUntilChanged(),
      switchMap((visitId) => this.watchLandings(visitId)),
    );
    this.follow(combineLatest([this.shownLanding$, landings$]), ([shown, landings]) => {
      const others = landings.filter(({ id }) => id !== shown.id);
      this.samplesTable.otherSamples = others.flatMap(({ samples }) => samples ?? []);
    });
  }

  /** Not before samples can be added: those of this landing are shown first. */
  private watchLandings(observedLocationId: number | null | undefined): Observable<Landing[]> {
    if (isNil(observedLocationId)) return of([]);
    const options = { ...WITH_SAMPLES, fetchPolicy: 'cache-and-network' } as const;
    return defer(() => this.samplesTable.ready()).pipe(
      switchMap(() => this.landings.watchAllByObservedLocation({ observedLocationId }, options)),
      map(({ data }) => data),
      this.connection.retryWhenReadable((error) =>
        console.warn('[sampling-landing-page] Cannot load the other landings', error),
      ),
    );
  }

  private checkStrategyEffort(
    programLabel: string | null | undefined,
    strategyLabel: string | undefined,
    date: string | null | undefined,
  ): Observable<PlannedEffort> {
    if (!programLabel || !strategyLabel || !date) return of({ strategyLabel, effort: 'unknown' });
    return defer(() =>
      this.samplingStrategies.loadStrategyEffortByDate(programLabel, strategyLabel, date),
    ).pipe(
      map((planned): PlannedEffort['effort'] => {
        if (!planned) return 'none';
        return planned.expectedEffort === 0 ? 'zero' : 'some';
      }),
      catchError((error) => {
        console.warn('[sampling-landing-page] Cannot load the effort of the strategy', error);
        return of('unknown' as const);
      }),
      map((effort) => ({ strategyLabel, effort })),
    );
  }

  private showEffort(planned: PlannedEffort): void {
    this.planned = planned;
    const { strategyControl } = this.landingForm;
    // The form tells about it only then.
    if (this.effortWarning) strategyControl.markAsTouched();
    strategyControl.updateValueAndValidity();
    this.updateSamplesState();
    this.markForCheck();
  }

  /** Nobody expects samples of a strategy without effort. */
  private updateSamplesState(): void {
    if (!this.enabled) return;
    if (this.noEffortError) this.samplesTable.disable();
    else if (this.samplesTable.disabled) this.samplesTable.enable();
  }

  /** Without them all quantities stand in one group. */
  private async loadPmfmGroups(): Promise<void> {
    try {
      this.$pmfmGroups.next(await this.pmfms.loadIdsGroupByParameterLabels(ParameterLabelGroups));
    } catch (error) {
      console.warn('[sampling-landing-page] Cannot load the groups of parameters', error);
      this.$pmfmGroups.next({});
    }
  }
}

/** Without those that are only the number of the sample. */
function labelsOf(landing: Landing | null): string[] {
  const labels = (landing?.samples ?? []).map(({ label, rankOrder }) =>
    label === `#${rankOrder}` ? undefined : label,
  );
  return labels.filter(isNotNilOrBlank);
}
