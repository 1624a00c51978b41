/*
 * Wraps a table of measured quantities so that a form control can hold its rows as a plain array.
 * Values from the control go through writeValue into the table; edits, confirmed rows and
 * deletions come back through emitChange, which reads all rows, drops the unfilled ones and tells
 * the control only about real differences. The last array exchanged is kept for that comparison. A
 * lone blank row is held open for typing, but is neither an entry nor an error.
 */
import {
  Component,
  ElementRef,
  forwardRef,
  inject,
  input,
  DestroyRef,
  Injector,
  OnInit,
  signal,
  ViewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  ControlValueAccessor,
  NgControl,
  TouchedChangeEvent,
  ValidationErrors,
  Validator,
} from '@angular/forms';
import { filter, map, merge, switchMap } from 'rxjs';
import { isNilOrBlank } from '@core/functions';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { PmfmFilter } from '@referential/services/pmfm.service';
import { fieldAccessor, fieldValidator } from '@shared/fields/field.base';
import { isSameValue } from '@shared/table/same-value';
import { TableElement } from '@shared/table/table-element';
import { PmfmStrategiesTable } from '../pmfm-strategies.table';
import { fromRow } from '../pmfm-strategy-rows';
import { isFilled } from './sampling-pmfms';

/**
 * A table of what is measured, as the field of a control. The control knows at once what is typed in the open row, so that
 * nobody has to close it first; rows that name nothing don't count.
 */
@Component({
  selector: 'app-sample-pmfms',
  template: `
    <app-pmfm-strategies-table
      #table
      [canEdit]="!disabled()"
      [canDelete]="!disabled()"
      [pmfmFilter]="pmfmFilter()"
      [saveBeforeDelete]="false"
      showDetailsColumns="false"
      showHeaderRow="false"
      showIdColumn="false"
      showPmfmLabel="false"
      showSelectColumn="false"
      showToolbar="false"
      sticky
      withDetails="false"
    />
  `,
  imports: [PmfmStrategiesTable],
  providers: [
    fieldAccessor(forwardRef(() => SamplePmfmsField)),
    fieldValidator(forwardRef(() => SamplePmfmsField)),
  ],
  host: { '(focusout)': 'onFocusOut($event)' },
})
export class SamplePmfmsField implements ControlValueAccessor, OnInit, Validator {
  /** Which quantities are offered. */
  readonly pmfmFilter = input<PmfmFilter>();

  @ViewChild('table', { static: true }) private readonly table!: PmfmStrategiesTable;

  /**
   * Locked until the control reports its own state through setDisabledState.
   */
  protected readonly disabled = signal(true);
  private onTouched: () => void = () => undefined;
  private onChange: (entries: PmfmStrategy[]) => void = () => undefined;
  private onValidatorChange: () => void = () => undefined;
  /** As the control has them. */
  private entries: PmfmStrategy[] = [];
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);

  ngOnInit(): void {
    const { onStartEditingRow, onConfirmEditCreateRow, onCancelOrDeleteRow } = this.table;
    // Only the row opened last is followed, as switchMap drops the one before. The row itself is
    // passed on instead of its value, because the next step looks at its validator.
    const edits = onStartEditingRow.pipe(
      switchMap((row) => row.validator!.valueChanges.pipe(map(() => row))),
    );
    // A pristine row changes its value only through code, not by typing, so it is left out.
    // Cancelled and deleted rows skip this test, since a removal counts even if nothing was typed.
    const edited = merge(edits, onConfirmEditCreateRow).pipe(
      filter(({ validator }) => validator!.dirty),
    );
    merge(edited, onCancelOrDeleteRow)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.emitChange());
    this.table.loadingSubject
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.openEmptyRow());
    // Not injected at construction: it needs this field first, as its accessor.
    this.injector
      .get(NgControl, null, { self: true })!
      .control!.events.pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((event) => {
        // When the control is marked as touched, for instance by a failed save, the open row has
        // to show its errors too.
        if (event instanceof TouchedChangeEvent && event.touched) this.showErrors();
      });
  }

  /** Without entries there is a row to fill. */
  writeValue(entries: PmfmStrategy[] | null): void {
    // The blank row is shown but not kept in the entries, so the comparison in emitChange doesn't
    // take it for a value of the control.
    this.entries = entries ?? [];
    const shown = this.entries.length ? this.entries : [new PmfmStrategy()];
    this.table.setValue(shown, { emitEvent: true });
  }

  registerOnChange(onChange: (entries: PmfmStrategy[]) => void): void {
    this.onChange = onChange;
  }

  registerOnTouched(onTouched: () => void): void {
    this.onTouched = onTouched;
  }

  registerOnValidatorChange(onValidatorChange: () => void): void {
    this.onValidatorChange = onValidatorChange;
  }

  /**
   * The table is enabled before the blank row is opened, as a row can't be edited in a disabled
   * table.
   */
  setDisabledState(disabled: boolean): void {
    this.disabled.set(disabled);
    if (disabled) this.table.disable();
    else {
      this.table.enable();
      this.openEmptyRow();
    }
  }

  /**
   * A text typed without a choice makes the open row invalid but not blank, and so gives an error.
   * A blank open row gives none, even though the table is invalid.
   */
  validate(): ValidationErrors | null {
    const { editedRow, invalid } = this.table;
    return invalid && !isLeftEmpty(editedRow!) ? { pmfm: true } : null;
  }

  protected onFocusOut({ relatedTarget }: FocusEvent): void {
    // Moving between cells keeps the focus inside and doesn't count as leaving. If the focus goes
    // to no element at all, relatedTarget is null, contains gives false, and the field is touched.
    if (!this.element.contains(relatedTarget as Node | null)) this.onTouched();
  }

  private emitChange(): void {
    const { rows } = this.table.dataSource!;
    // Goes over all rows, including the open one, so a choice reaches the control while its row is
    // still being edited.
    const entries = rows
      .map((row) => fromRow(this.table.dataSource!.toEntity(row)))
      .filter(isFilled);
    // The new entries are stored before the control is told, so that they are already the basis of
    // comparison for whatever its listeners set off.
    if (!isSameValue(entries, this.entries)) {
      this.entries = entries;
      this.onChange(entries);
    } else {
      // A text without a choice is no entry, and an error.
      this.onValidatorChange();
    }
    // After the last row is deleted, writing an empty value brings back a blank row to fill.
    if (rows.length) this.openEmptyRow();
    else this.writeValue([]);
  }

  private showErrors(): void {
    const { editedRow } = this.table;
    // A blank row is skipped, as marking it would show errors in a row that validate accepts.
    if (editedRow && !isLeftEmpty(editedRow)) editedRow.validator!.markAllAsTouched();
    this.table.markForCheck();
  }

  /** Closed, it would look like nothing. */
  private openEmptyRow(): void {
    const { rows } = this.table.dataSource!;
    // Does nothing with several rows or a filled one, so it can be called after each change of
    // loading state without disturbing an edit.
    if (rows.length === 1 && isLeftEmpty(rows[0])) this.table.onEditRow(undefined, rows[0]);
  }
}

/**
 * Looks at the raw values of the controls, so text that hasn't become a choice yet already makes
 * the row count as filled.
 */
function isLeftEmpty({ validator }: TableElement<PmfmStrategy>): boolean {
  const { pmfm, parameter } = validator!.controls;
  return isNilOrBlank(pmfm.value) && isNilOrBlank(parameter.value);
}
