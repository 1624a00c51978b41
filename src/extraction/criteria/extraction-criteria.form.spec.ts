/*
 * Checks how the criteria form keeps its rows in step with clicks, typing, removals and changes of
 * type or sheet. Each test gets a fresh form with three columns and two sheets, of which `OP` is
 * the current one. The helpers `click` and `remove` act as the table and the delete button would,
 * `values` reads the rows back, and `submitted` counts how often the form asks to be applied.
 */
import { ComponentRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { Criterion } from '@extraction/model/extraction-filter';
import { ExtractionType } from '@extraction/model/extraction-type';
import { ExtractionCriteriaForm } from './extraction-criteria.form';

describe('ExtractionCriteriaForm', () => {
  let form: ExtractionCriteriaForm;
  let submitted: number;

  beforeEach(() => {
    // With an empty template the rows are tested as data alone, and no field components need
    // providers.
    TestBed.configureTestingModule({
      providers: [{ provide: LocalSettingsService, useValue: {} }],
    }).overrideComponent(ExtractionCriteriaForm, { set: { template: '', imports: [] } });
    const component: ComponentRef<ExtractionCriteriaForm> =
      TestBed.createComponent(ExtractionCriteriaForm).componentRef;
    const columns = [
      { columnName: 'port', type: 'string' },
      { columnName: 'date', type: 'date' },
      { columnName: 'weight', type: 'double' },
    ];
    component.setInput(
      'columns',
      columns.map((column) => ExtractionColumn.fromObject(column)),
    );
    form = component.instance;
    // The type comes first: its setter resets the form, which makes a row for both sheets.
    form.type = ExtractionType.fromObject({ label: 'catches', sheetNames: ['OP', 'CT'] });
    form.sheetName = 'OP';
    submitted = 0;
    form.onSubmit.subscribe(() => submitted++);
  });

  const click = (name: string, value: unknown, appendValue = false) =>
    form.addFilterCriterion({ name, operator: '=', value, sheetName: 'OP' }, { appendValue });
  // Leaves out `endValue`, so a test that needs it reads the row itself.
  const values = () =>
    form
      .sheetCriteriaForm!.getRawValue()
      .map(({ name, operator, value }) => [name, operator, value]);
  const remove = (index: number, ctrlKey = false) =>
    form.removeFilterCriterion(new MouseEvent('click', { ctrlKey }), index);

  it('has one empty row for each sheet, and adds no second one', () => {
    expect(form.getValueAsCriteriaArray().map(({ sheetName }) => sheetName)).toEqual(['OP', 'CT']);
    expect(form.addFilterCriterion()).toBe(false);
    expect([form.criteriaCount, form.valid]).toEqual([0, true]);
    form.sheetName = 'a sheet that the type does not tell';
    expect(values()).toEqual([[null, '=', null]]);
  });

  // A comma inside a value puts it in quotation marks, so the joined text still reads as two
  // values. A plain click replaces them, also with 0, which is not taken for empty. A day holds no
  // list: the second date replaces the first in spite of `appendValue`, cut to midnight UTC.
  it('takes values of the table, one row for each column', () => {
    click('port', 'Lorient, FR');
    click('port', 'Brest', true);
    expect(values()).toEqual([['port', '=', '"Lorient, FR", Brest']]);
    click('port', 0);
    click('date', '2026-07-06T09:30:00.000Z');
    click('date', '2026-07-07T09:30:00.000Z', true);
    expect(values()).toEqual([
      ['port', '=', '0'],
      ['date', '=', '2026-07-07T00:00:00.000Z'],
    ]);
    expect([form.criteriaCount, form.hasFilterCriteria('CT')]).toEqual([2, false]);
  });

  it.each([
    ['weight', '12,5', '12.5'],
    ['weight', '12,5, -0,75, 3', '12.5, -0.75, 3'],
    ['weight', '10,12,14', '10,12,14'],
    ['port', '2019,2020', '2019,2020'],
  ])('reads what is typed for a column by its type: %s = %s', (name, typed, value) => {
    // Runs the effect that collects the names of decimal columns; without it, "12,5" would come
    // back unchanged.
    TestBed.tick();
    form.sheetCriteriaForm!.at(0).patchValue({ name, value: typed });
    expect(form.getValueAsCriteriaArray()[0].value).toBe(value);
  });

  it('applies a removal at once, unless the Ctrl key is held', () => {
    click('port', 'Brest');
    click('date', '2026-07-06T09:30:00.000Z');
    remove(0, true);
    expect([values().length, submitted]).toEqual([1, 0]);
    // This removal empties the last row and submits; the next finds it empty and returns before it
    // submits, so the count stays 1.
    remove(0);
    remove(0);
    expect([values(), submitted]).toEqual([[[null, '=', null]], 1]);
  });

  // The operator decides what is missing: BETWEEN needs an end value, and a change to ">" must
  // also clear the error already set on that control.
  it('asks for the missing half of a criterion', () => {
    const row = form.sheetCriteriaForm!.at(0);
    row.patchValue({ name: 'port', operator: 'BETWEEN', value: 'A' });
    expect([form.valid, row.controls.endValue.errors]).toEqual([false, { required: true }]);
    row.patchValue({ operator: '>' });
    expect([form.valid, row.controls.endValue.errors]).toEqual([true, null]);
  });

  it('keeps its criteria when its type is read again', () => {
    const criteria: Criterion[] = [{ name: 'port', operator: 'NULL', sheetName: 'CT' }];
    form.setCriteria(criteria);
    // Another object, but an equal type, so the setter returns before its reset. "sales" below
    // differs and empties the form.
    form.type = ExtractionType.fromObject({ label: 'catches', sheetNames: ['OP', 'CT'] });
    expect(form.hasFilterCriteria('CT')).toBe(true);
    form.type = ExtractionType.fromObject({ label: 'sales', sheetNames: ['SL'] });
    expect(form.criteriaCount).toBe(0);
  });
});
