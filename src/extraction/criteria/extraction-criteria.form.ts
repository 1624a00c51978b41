import { Component, computed, effect, inject, Input, input } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { FormUpdateOptions } from '@core/form/child-form';
import { fromDateISOString, hasControlKey, isNil, isNotNil } from '@core/functions';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { Criterion, isNotEmptyCriterion } from '@extraction/model/extraction-filter';
import { ExtractionType } from '@extraction/model/extraction-type';
import { AppForm } from '@shared/forms/app-form';
import { focusLastRow } from '@shared/forms/focus-last-row';
import { SharedModule } from '@shared/shared.module';
import {
  CriterionRow,
  ExtractionCriteriaValidatorService,
} from './extraction-criteria-validator.service';
import { OPERATORS, toFieldDefinition } from './value-fields';
import { addValue, withDecimalPoints } from './value-list';

type SheetForm = FormArray<CriterionRow>;

/**
 * The criteria of an extraction, a list of rows for each sheet, of which it shows those of the current one. It emits
 * `onSubmit` when they are to be applied.
 */
@Component({
  selector: 'app-extraction-criteria-form',
  templateUrl: './extraction-criteria.form.html',
  styleUrl: './extraction-criteria.form.scss',
  imports: [SharedModule],
})
export class ExtractionCriteriaForm extends AppForm<Record<string, Criterion[]>> {
  private readonly validator = inject(ExtractionCriteriaValidatorService);

  /** Those of the current sheet, with their shown names. */
  readonly columns = input<ExtractionColumn[] | null>();

  protected readonly definitions = computed(
    () => new Map(this.columns()?.map((column) => [column.columnName, toFieldDefinition(column)])),
  );
  /** Columns with decimals, of all sheets that were shown. */
  private readonly decimalNames = new Set<string>();
  private _type?: ExtractionType;
  private _sheetName?: string;

  constructor() {
    super(new FormGroup<Record<string, SheetForm>>({}));
    effect(() =>
      this.columns()
        ?.filter(({ type }) => type === 'double')
        .forEach(({ columnName }) => this.decimalNames.add(columnName)),
    );
  }

  /** Another type begins without criteria. */
  @Input()
  set type(type: ExtractionType | undefined) {
    if (!type || ExtractionType.equals(type, this._type)) return;
    this._type = type;
    this.reset();
  }
  get type(): ExtractionType | undefined {
    return this._type;
  }

  @Input()
  set sheetName(sheetName: string | null | undefined) {
    if (isNil(sheetName) || sheetName === this._sheetName) return;
    this._sheetName = sheetName;
    this.getSheetForm(sheetName);
    this.markForCheck();
  }
  get sheetName(): string | undefined {
    return this._sheetName;
  }

  /** The rows of the current sheet. */
  get sheetCriteriaForm(): SheetForm | undefined {
    return this.sheets[this._sheetName ?? ''];
  }

  /** Of all sheets; empty rows don't count. */
  get criteriaCount(): number {
    return this.getValueAsCriteriaArray().filter(isNotEmptyCriterion).length;
  }

  hasFilterCriteria(sheetName = this._sheetName): boolean {
    return !!this.sheets[sheetName ?? '']?.getRawValue().some(isNotEmptyCriterion);
  }

  getValueAsCriteriaArray(): Criterion[] {
    return Object.entries(this.sheets).flatMap(([sheetName, rows]) =>
      rows
        .getRawValue()
        .map((criterion) => ({ ...criterion, value: this.readValue(criterion), sheetName })),
    );
  }

  /** Takes the place of all criteria. */
  setCriteria(criteria: Criterion[]): void {
    this.reset();
    for (const criterion of criteria) {
      const rows = this.getSheetForm(criterion.sheetName ?? this._sheetName!);
      if (isEmptyRow(rows.at(-1))) rows.removeAt(-1);
      rows.push(this.validator.getCriterionFormGroup(criterion));
    }
    this.markForCheck();
  }

  /**
   * Adds an empty row, or one for a value of the table. A column has one row: another value takes the place of the first,
   * or joins it with `appendValue`. Gives false when there is nothing to change.
   */
  addFilterCriterion(criterion?: Criterion, options?: { appendValue?: boolean }): boolean {
    const rows = this.getSheetForm(criterion?.sheetName ?? this._sheetName!);
    const last = rows.at(-1);
    const row =
      rows.controls.find(({ value }) => criterion?.name && value.name === criterion.name) ??
      (isEmptyRow(last) ? last : undefined);
    if (row && !criterion?.name) return false;
    const filled = criterion && { ...criterion, value: this.toValue(criterion) };
    if (!row) rows.push(this.validator.getCriterionFormGroup(filled));
    else if (options?.appendValue && this.takesList(row)) {
      row.patchValue({ value: addValue(row.value.value!, criterion!.value) });
    } else this.setCriterionValue(row, filled);
    this.markForCheck();
    return true;
  }

  /** Applies what is left, unless more is to change: the Ctrl key tells. */
  removeFilterCriterion(event: MouseEvent, index: number): void {
    const rows = this.sheetCriteriaForm!;
    if (rows.length > 1) rows.removeAt(index);
    else if (isEmptyRow(rows.at(index))) return;
    else this.setCriterionValue(rows.at(index));
    this.markForCheck();
    if (!hasControlKey(event)) this.onSubmit.emit(event);
  }

  setCriterionValue(row: CriterionRow, criterion?: Criterion): void {
    row.reset(this.validator.getCriterionFormGroup(criterion).getRawValue());
  }

  /** Leaves one empty row for each sheet of the type. */
  override reset(_data?: unknown, options?: FormUpdateOptions): void {
    Object.keys(this.sheets).forEach((name) => this.form.removeControl(name, options));
    this._type?.sheetNames?.forEach((name) => this.getSheetForm(name));
    if (this._sheetName) this.getSheetForm(this._sheetName);
    this.markForCheck();
  }

  protected addByButton(): void {
    this.addFilterCriterion();
    focusLastRow(this.injector);
  }

  protected getOperators({ value: { name } }: CriterionRow): typeof OPERATORS {
    // "Not on that day" can't be said to the server.
    return this.isDay(name) ? OPERATORS.filter(({ symbol }) => symbol !== '!=') : OPERATORS;
  }

  /** Nothing when the row takes no value. */
  protected getCriterionValueDefinition({ value }: CriterionRow): FormFieldDefinition | undefined {
    const { name, operator } = value;
    if (!name || operator === 'NULL' || operator === 'NOT NULL') return undefined;
    return this.definitions().get(name) ?? { key: name, label: name, type: 'string' };
  }

  /** Values of another column make no sense. */
  protected onColumnChange(row: CriterionRow): void {
    const { name, operator } = row.getRawValue();
    this.setCriterionValue(row, {
      name,
      operator: this.isDay(name) && operator === '!=' ? '=' : operator,
    });
  }

  private get sheets(): Record<string, SheetForm> {
    return this.form.controls as Record<string, SheetForm>;
  }

  /** Begins with an empty row, also for a sheet that its type doesn't tell. */
  private getSheetForm(name: string): SheetForm {
    if (!this.sheets[name]) {
      this.form.addControl(name, new FormArray([this.validator.getCriterionFormGroup()]));
    }
    return this.sheets[name];
  }

  private isDay(columnName: string | null | undefined): boolean {
    return this.definitions().get(columnName ?? '')?.type === 'date';
  }

  /** In other columns, "2019,2020" are two years. */
  private readValue({ name, value }: Criterion): Criterion['value'] {
    return isNotNil(value) && this.decimalNames.has(name ?? '')
      ? withDecimalPoints(String(value))
      : value;
  }

  private takesList({ value: { name, operator, value } }: CriterionRow): boolean {
    return !!value && (operator === '=' || operator === '!=') && !this.isDay(name);
  }

  /** A cell's value as its field writes it. */
  private toValue({ name, value }: Criterion): string | null {
    if (isNil(value)) return null;
    if (!this.isDay(name)) return addValue('', value);
    return fromDateISOString(String(value))?.utc().startOf('day').toISOString() ?? null;
  }
}

function isEmptyRow(row: CriterionRow | undefined): boolean {
  return isNotNil(row) && !row.value.name && !row.value.value;
}
