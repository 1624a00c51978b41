/*
 * Holds the form of a product and keeps its strata, its lists of columns and its preview of the
 * documentation in step. The controls come from the validator service, and a FormArrayHelper adds,
 * removes and resizes the strata. setValue sizes the array before it writes the values, while
 * updateLists reads the columns of each sheet into signals. columnsOf and clearMissingColumns then
 * work from those signals, so updateLists has to be done before either gives a useful result.
 */
import {
  booleanAttribute,
  Component,
  inject,
  Input,
  OnInit,
  signal,
  ViewChild,
} from '@angular/core';
import { FormArray } from '@angular/forms';
import { debounceTime, distinctUntilChanged, filter } from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNil, isNilOrBlank, isNotNilOrBlank } from '@core/functions';
import { StatusIds, StatusValue } from '@core/model';
import { DispatchedColumns, ExtractionUtils } from '@extraction/criteria/extraction-utils';
import { AggregationStrata } from '@extraction/model/aggregation-strata';
import { AggregationType } from '@extraction/model/aggregation-type';
import { AggregationService } from '@extraction/services/aggregation.service';
import { ExtractionTitles } from '@extraction/services/extraction-titles.service';
import { ReferentialForm } from '@referential/form/referential.form';
import { AppForm } from '@shared/forms/app-form';
import { focusLastRow } from '@shared/forms/focus-last-row';
import { SharedModule } from '@shared/shared.module';
import {
  AggregationTypeValidatorService,
  DOCUMENTATION_MAX_LENGTH,
  StrataForm,
} from './aggregation-type-validator.service';
import { PROCESSING_FREQUENCIES } from './processing-frequency';

const TEXTS = 'EXTRACTION.AGGREGATION.EDIT.';
/**
 * In milliseconds, counted anew from each change: the preview follows once typing pauses that
 * long, not at every key.
 */
const PREVIEW_DELAY = 350;

/**
 * TEMPORARY is offered as private; it is also what AggregationService gives a product that is
 * saved without a status.
 */
const STATUSES: readonly StatusValue[] = [
  { id: StatusIds.ENABLE, icon: 'eye', label: `${TEXTS}STATUS_ENUM.PUBLIC` },
  { id: StatusIds.TEMPORARY, icon: 'eye-off', label: `${TEXTS}STATUS_ENUM.PRIVATE` },
  { id: StatusIds.DISABLE, icon: 'close', label: `${TEXTS}STATUS_ENUM.DISABLE` },
];

/** The columns that a layer names, each with the columns of a sheet that can take its place. */
const COLUMN_FIELDS = [
  { name: 'timeColumnName', text: 'TIME_COLUMN', kind: 'timeColumns' },
  { name: 'spatialColumnName', text: 'SPACE_COLUMN', kind: 'spatialColumns' },
  { name: 'aggColumnName', text: 'AGG_COLUMN', kind: 'aggColumns' },
  { name: 'techColumnName', text: 'TECH_COLUMN', kind: 'techColumns' },
] as const;

/** Edits a product: its head, its layers on the map, how often it is computed, and its documentation. */
@Component({
  selector: 'app-aggregation-type-form',
  templateUrl: './aggregation-type.form.html',
  styleUrl: './aggregation-type.form.scss',
  imports: [ReferentialForm, SharedModule],
})
export class AggregationTypeForm extends AppForm<AggregationType> implements OnInit {
  /**
   * Static, because ngOnInit already uses it, before Angular has gone through the view for the
   * first time.
   */
  @ViewChild('referentialForm', { static: true }) readonly referentialForm!: ReferentialForm;

  @Input({ transform: booleanAttribute }) showError = true;

  readonly frequenciesById = PROCESSING_FREQUENCIES;
  readonly aggFunctions = ['SUM', 'AVG'].map((value) => ({
    value,
    label: `${TEXTS}AGG_FUNCTION.${value}`,
  }));
  readonly stratumHelper: FormArrayHelper<Partial<AggregationStrata>>;

  protected readonly statuses = STATUSES;
  protected readonly frequencies = Object.values(PROCESSING_FREQUENCIES);
  protected readonly columnFields = COLUMN_FIELDS;
  protected readonly documentationMaxLength = DOCUMENTATION_MAX_LENGTH;
  protected readonly showMarkdownPreview = signal(true);
  protected readonly markdownContent = signal<string | null>(null);
  protected readonly sheetNames = signal<readonly string[]>([]);
  /**
   * Keyed by sheet name. updateLists replaces it as a whole along with sheetNames, so that both
   * describe the same product.
   */
  private readonly columns = signal<Readonly<Record<string, DispatchedColumns>>>({});

  protected readonly titles = inject(ExtractionTitles);
  private readonly products = inject(AggregationService);
  /** Whose columns can be chosen. */
  protected data?: AggregationType;

  constructor() {
    const validator = inject(AggregationTypeValidatorService);
    super(validator.getFormGroup());
    this.stratumHelper = new FormArrayHelper<Partial<AggregationStrata>>(
      this.stratumFormArray,
      (strata) => validator.getStrataFormGroup(strata),
      (a, b) => a === b,
      (strata) => isNilOrBlank(strata?.sheetName),
    );
    const { documentation, isSpatial } = this.form.controls;
    this.follow(documentation.valueChanges.pipe(debounceTime(PREVIEW_DELAY)), (text) =>
      this.markdownContent.set(text),
    );
    // Adds or removes the strata when the user switches isSpatial. Enabling or disabling a control
    // emits its value again, which distinctUntilChanged drops. It stands before the filter so that
    // values seen while disabled are remembered too: true set while disabled, then true again on
    // enabling, toggles nothing. While the form is disabled, sizing the array is left to setValue.
    this.follow(
      isSpatial.valueChanges.pipe(
        distinctUntilChanged(),
        filter(() => this.enabled),
      ),
      (spatial) => this.stratumHelper.toggle(spatial),
    );
  }

  get stratumFormArray(): FormArray<StrataForm> {
    return this.form.controls['stratum'] as FormArray;
  }

  get strataForms(): StrataForm[] {
    return this.stratumFormArray.controls;
  }

  get isSpatial(): boolean {
    return this.form.controls['isSpatial'].value;
  }

  /** With the label, which can't be changed once the product is saved. */
  override get value(): AggregationType {
    // Angular leaves disabled controls out of form.value, so the label is read from its own
    // control.
    return { ...this.form.value, label: this.form.controls['label'].value };
  }
  override set value(value: AggregationType) {
    this.setValue(value);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.referentialForm.entityName = 'AggregationType';
  }

  override setValue(
    value: AggregationType | null | undefined,
    options?: FormUpdateOptions,
  ): void | Promise<void> {
    const { isSpatial, stratum, documentation } = value ?? {};
    this.stratumHelper.allowEmptyArray = !isSpatial;
    // The rows must exist before super.setValue, since an Angular array doesn't grow to fit the
    // value written to it. A spatial product with no stratum still gets one row to fill in, max(1,
    // 0) = 1; with three it gets three, and a product that isn't spatial gets none.
    this.stratumHelper.resize(isSpatial ? Math.max(1, stratum?.length ?? 0) : 0);
    // A blank documentation closes the preview, and a preview that was closed stays closed: from
    // then on only toggleDocPreview opens it.
    this.showMarkdownPreview.update((shown) => shown && isNotNilOrBlank(documentation));
    // Set directly, so that a newly shown product doesn't wait for the delay of the preview.
    this.markdownContent.set(documentation ?? null);
    return super.setValue(value, options);
  }

  /** Reads the columns that the layers of a product can use. */
  async updateLists(type = this.data): Promise<void> {
    if (isNil(type)) return;
    this.data = type;
    const sheets = type.sheetNames ?? [];
    // The sheets are read at the same time, and Promise.all keeps their order, so columns[0]
    // belongs to sheets[0]. If one of them fails, the call rejects and the former lists stay.
    const columns = await Promise.all(
      sheets.map(async (sheet) =>
        this.titles.translateColumns(await this.products.loadColumns(type, sheet), type),
      ),
    );
    // Another product may have been asked for during the wait. Its call has replaced this.data, so
    // this late answer must not overwrite its lists.
    if (type !== this.data) return;
    this.sheetNames.set(sheets);
    this.columns.set(
      Object.fromEntries(
        sheets.map((sheet, index) => [sheet, ExtractionUtils.dispatchColumns(columns[index])]),
      ),
    );
  }

  toggleDocPreview(): void {
    this.showMarkdownPreview.update((shown) => !shown);
  }

  /**
   * A sheet whose columns haven't been read gives an empty list, not an error.
   */
  protected columnsOf({ controls }: StrataForm, kind: keyof DispatchedColumns) {
    return this.columns()[controls.sheetName.value ?? '']?.[kind] ?? [];
  }

  /** Unseen, a column of the former sheet would be saved with the new one. */
  protected clearMissingColumns(strata: StrataForm): void {
    // Going from a sheet with weight to one without it sets aggColumnName to null, and the
    // required check then makes the form invalid until another column is chosen. A name that the
    // new sheet also has is kept. Call it after the sheet has changed and its columns are read:
    // with an empty list, no name counts as known.
    for (const { name, kind } of COLUMN_FIELDS) {
      const control = strata.controls[name];
      const isKnown = this.columnsOf(strata, kind).some(
        ({ columnName }) => columnName === control.value,
      );
      if (!isKnown && isNotNilOrBlank(control.value)) control.setValue(null);
    }
  }

  protected addStrata(): void {
    this.stratumHelper.add();
    focusLastRow(this.injector, '.strata');
  }

  protected removeStrata(index: number): void {
    this.stratumHelper.removeAt(index);
    // Removing a control doesn't make an Angular array dirty by itself. Marking it also marks the
    // parent form, so that the removal counts as a change to save.
    this.stratumFormArray.markAsDirty();
    this.markForCheck();
  }
}
