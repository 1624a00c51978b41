/*
 * Runs the real AggregationTypeForm in a TestBed, with the aggregation service replaced by one
 * that answers from a fixed table of columns. Each test calls open, which reads the lists, sets
 * the value and enables the form, then looks at the strata and the state of the form. Together
 * they check that strata keep their identifiers, follow isSpatial and lose the columns that their
 * sheet doesn't have.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AggregationType } from '@extraction/model/aggregation-type';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { AggregationService } from '@extraction/services/aggregation.service';
import { AggregationTypeForm } from './aggregation-type.form';

/**
 * Both sheets share year and square but differ in the other two, so a change of sheet leaves some
 * names without a column.
 */
const COLUMNS: Record<string, string[]> = {
  CT: ['year', 'square', 'weight', 'species'],
  OP: ['year', 'square', 'fishing_time', 'gear'],
};

describe('The form of a product', () => {
  async function open(stratum: object[], isSpatial = true) {
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: LocalSettingsService, useValue: {} },
        {
          provide: AggregationService,
          useValue: {
            loadColumns: async (_: unknown, sheet: string) =>
              ExtractionColumn.fromList(
                COLUMNS[sheet].map((columnName) => ({
                  columnName,
                  name: columnName,
                  type: ['species', 'gear'].includes(columnName) ? 'string' : 'integer',
                })),
              ),
          },
        },
      ],
    });
    const fixture = TestBed.createComponent(AggregationTypeForm);
    const form = fixture.componentInstance;
    await fixture.whenStable();
    const type = AggregationType.fromObject({
      id: 1,
      label: 'P',
      name: 'P',
      statusId: 1,
      processingFrequencyId: 0,
      isSpatial,
      sheetNames: ['CT', 'OP'],
      stratum: stratum as AggregationType['stratum'],
    });
    // Enabling comes last: the form reacts to isSpatial only while it is enabled, and by then
    // setValue has already sized the strata.
    await form.updateLists(type);
    form.value = type.asObject() as unknown as AggregationType;
    form.enable();
    await fixture.whenStable();
    return { fixture, form };
  }

  it('keeps each layer with its identifier, and which is the default one', async () => {
    const strata = (id: number, sheetName: string, isDefault: boolean) => ({
      id,
      sheetName,
      isDefault,
      timeColumnName: 'year',
      spatialColumnName: 'square',
      aggColumnName: 'weight',
      aggFunction: 'SUM',
    });
    const stratum = [strata(4, 'CT', false), strata(5, 'OP', true)];
    const { fixture, form } = await open(stratum);
    const { textContent } = fixture.nativeElement;
    expect(textContent).not.toContain('EXTRACTION.SHEET');
    expect(textContent).toContain('Square');
    // By default Angular emits the value of isSpatial again on both calls. Taken for a change,
    // that could rebuild the rows and lose the identifiers 4 and 5.
    form.disable();
    form.enable();
    expect(form.value.stratum).toMatchObject(stratum);
    expect([form.valid, form.dirty]).toEqual([true, false]);
  });

  it('asks for a layer once the product is spatial, and for none before', async () => {
    const { form } = await open([], false);
    expect(form.valid).toBe(true);
    form.form.controls['isSpatial'].setValue(true);
    // The new row has defaults for time, space and function, but neither a sheet nor an aggregated
    // column. Both are required, so the form turns invalid.
    expect(form.value.stratum).toMatchObject([{ timeColumnName: 'year', aggFunction: 'SUM' }]);
    expect(form.valid).toBe(false);
    form.form.controls['isSpatial'].setValue(false);
    expect([form.valid, form.strataForms.length]).toEqual([true, 0]);
  });

  it('empties the columns that another sheet lacks', async () => {
    const { fixture, form } = await open([
      { sheetName: 'CT', aggColumnName: 'weight', techColumnName: 'species' },
    ]);
    const [strata] = form.strataForms;
    // The class doesn't follow this control by itself, so the test calls clearMissingColumns. OP
    // has neither weight nor species, and both names go to null.
    strata.controls.sheetName.setValue('OP');
    form['clearMissingColumns'](strata);
    await fixture.whenStable();
    expect(strata.value).toMatchObject({
      timeColumnName: null,
      spatialColumnName: null,
      aggColumnName: null,
      techColumnName: null,
    });
  });
});
