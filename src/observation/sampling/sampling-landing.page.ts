import { ChangeDetectionStrategy, Component, inject, OnInit } from '@angular/core';
import { FormGroup } from '@angular/forms';
import {
  BehaviorSubject,
  catchError,
  combineLatest,
  debounceTime,
  defer,
  map,
  Observable,
  of,
  startWith,
  switchMap,
} from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import { ParameterLabelGroups } from '@core/model/model-constants';
import { DataOptions } from '@data/editor/data-options.component';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonName } from '@referential/model/taxon';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { EditorFooter } from '@shared/editor/editor-footer.component';
import { EditorToolbar } from '@shared/editor/editor-toolbar.component';
import { EntityMetadataComponent } from '@shared/editor/entity-metadata.component';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { LongTextField } from '@shared/fields/long-text.field';
import { SharedModule } from '@shared/shared.module';
import { AddButtonComponent } from '@shared/toolbar/add-button.component';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { Landing } from '@trip/model/landing';
import { LandingForm, labelOf } from '../landing/landing.form';
import { LandingPage } from '../landing/landing.page';
import { StrategySummaryCard } from '../landing/strategy-summary.card';
import { PmfmIdsByGroup } from './pmfm-groups';
import { SamplingSampleValidators } from './sampling-sample-validators';
import { SamplingSamplesTable } from './sampling-samples.table';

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
    AddButtonComponent,
    DataOptions,
    EditorFooter,
    EditorToolbar,
    EntityMetadataComponent,
    EntityQualityForm,
    ErrorLineComponent,
    LandingForm,
    LongTextField,
    SamplingSamplesTable,
    SharedModule,
    StrategySummaryCard,
    TabLabelComponent,
  ],
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SamplingLandingPage extends LandingPage implements OnInit {
  declare samplesTable: SamplingSamplesTable;

  readonly $pmfmGroups = new BehaviorSubject<PmfmIdsByGroup | null>(null);

  private readonly samplingStrategies = inject(SamplingStrategyService);
  private planned: PlannedEffort = { effort: 'unknown' };

  constructor() {
    super({ pathIdAttribute: 'samplingId', autoOpenNextTab: false });
  }

  get zeroEffortWarning(): boolean {
    return this.planned.effort === 'zero';
  }
  get noEffortError(): boolean {
    return this.planned.effort === 'none';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { landingForm, samplesTable } = this;
    const { location, dateTime } = this.form.controls;
    this.registerSubscription(
      location.valueChanges.subscribe((place) => (samplesTable.defaultLocation = place)),
    );
    // Another strategy may be chosen before its own effort is known.
    landingForm.strategyControl.addValidators(({ value }) =>
      this.noEffortError && labelOf(value) === this.planned.strategyLabel
        ? { noEffort: true }
        : null,
    );
    this.registerSubscription(
      combineLatest([
        this.$programLabel,
        landingForm.$strategyLabel,
        dateTime.valueChanges.pipe(startWith(dateTime.value)),
      ])
        .pipe(
          debounceTime(0),
          switchMap(([program, strategy, date]) =>
            this.checkStrategyEffort(program, strategy, date),
          ),
        )
        .subscribe((planned) => this.showEffort(planned)),
    );
    void this.loadPmfmGroups();
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.updateSamplesState();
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
      const taxonName = await this.loadSpecies();
      samples.forEach((sample) => (sample.taxonName = taxonName));
    }
    return landing;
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
    if (this.noEffortError || this.zeroEffortWarning) strategyControl.markAsTouched();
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
