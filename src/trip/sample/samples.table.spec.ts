/*
 * Runs the real table against a stubbed modal controller, settings and program service. Each test
 * opens the table with inputs and samples, then works on its rows, either directly or through the
 * modal. For the modal, a test sets `inModal`, which gets the props that the table passes and
 * plays the user by calling their callbacks. What it returns goes through `onSave` and then back
 * to the table as the result. The checks read `table.value`, the rows or `table.error`.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController, Platform } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Sample } from '@trip/model/sample';
import { SampleValidatorService } from '@trip/validators/sample-validator.service';
// Fetched ahead, and not in the time of a test.
import './sample.modal';
import type { SampleModal } from './sample.modal';
import { SamplesTable } from './samples.table';

/**
 * Not mandatory here, so rows without a length can still be confirmed.
 */
const LENGTH = DenormalizedPmfmStrategy.fromObject({ id: 1, type: 'double' });
const SOLE = TaxonName.fromObject({ id: 7, label: 'SOL', name: 'Solea solea' });
const COD = TaxonName.fromObject({ id: 8, label: 'COD', name: 'Gadus morhua' });
const NOON = dayjs('2026-03-01T12:00:00Z');

const nothing = () => Promise.resolve({ data: [] });

describe('The table of samples', () => {
  /** What the observer does in the modal, and the sample with which it closes. */
  let inModal: (props: SampleModal) => Promise<Sample | undefined>;
  let fixture: ComponentFixture<SamplesTable>;
  let table: SamplesTable;

  async function open(inputs: Partial<SamplesTable>, samples: Sample[]): Promise<void> {
    fixture = TestBed.createComponent(SamplesTable);
    table = fixture.componentInstance;
    // The given inputs come last and win over these two. The acquisition level also shows up in
    // the labels, as in `SURVIVAL_TEST#2`.
    const all = { programLabel: 'SEA', acquisitionLevel: 'SURVIVAL_TEST', ...inputs };
    // `setInput` runs the transforms of the inputs and marks the view as changed, which a plain
    // assignment would not do.
    for (const [name, value] of Object.entries(all)) fixture.componentRef.setInput(name, value);
    // Given only after the inputs, so that the rows are built for the right program, columns and
    // defaults.
    table.value = samples;
    await fixture.whenStable();
    table.markAsLoaded();
    await fixture.whenStable();
  }

  // Says yes to every question about the platform, whichever is asked. The tests call it before
  // the table is created.
  const onPhone = () => vi.spyOn(TestBed.inject(Platform), 'is').mockReturnValue(true);
  const rows = () => table.dataSource!.rows;

  beforeEach(() => {
    const work = async (props: SampleModal) => {
      const data = await inModal(props);
      // Saves before the result is handed out, in the order of the real modal. A modal left
      // without a sample saves nothing.
      if (data) await props.onSave!(data);
      return { data };
    };
    const create = async ({ componentProps }: { componentProps: SampleModal }) => {
      // Holds the one run of `inModal` for this modal. Without it a second caller would play the
      // user again and add the samples twice.
      let closed: ReturnType<typeof work> | undefined;
      // Several may wait for its end.
      const onDidDismiss = () => (closed ??= work(componentProps));
      return { present: () => undefined, onDidDismiss };
    };
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: { create } },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: () => ['label', 'name'],
            // Only `FIELD` counts as work in the field, so a test picks the behaviour through the
            // input `usageMode`.
            isOnFieldMode: (mode: string) => mode === 'FIELD',
          },
        },
        {
          provide: ProgramRefService,
          useValue: {
            // The measures of tests that pass no `pmfms` themselves.
            loadProgramPmfms: () => Promise.resolve([LENGTH]),
            suggestTaxonGroups: nothing,
            suggestTaxonNames: nothing,
          },
        },
      ],
    });
  });

  it('puts the first sample of the modal into the opened row, adds the next ones, and keeps what was typed', async () => {
    onPhone();
    const test = { rankOrder: 1, label: 'SURVIVAL_TEST#1', taxonName: SOLE, sampleDate: NOON };
    // Not saved yet: nothing but its row tells it from a new one.
    await open({ usageMode: 'FIELD', defaultTaxonName: SOLE }, [Sample.fromObject(test)]);

    inModal = async ({ value, onSaveAndNew }) => {
      // The first sample handed over is the opened row itself, so it must change that row and not
      // add one. The answer is the next sample, numbered 2.
      const second = await onSaveAndNew!(Object.assign(value!, { comments: 'first' }));
      expect(second).toMatchObject({ rankOrder: 2, label: 'SURVIVAL_TEST#2', taxonName: SOLE });
      // Cod is typed for the second sample only: the third starts again from the default species,
      // sole.
      const third = await onSaveAndNew!(Object.assign(second!, { taxonName: COD }));
      // The last sample isn't handed over in burst mode but returned, and so reaches the table
      // through `onSave`.
      return Object.assign(third!, { sampleDate: NOON });
    };
    await table.openRow(undefined, rows()[0]);
    await table.save();

    expect(table.value).toMatchObject([
      { label: 'SURVIVAL_TEST#1', taxonName: SOLE, comments: 'first' },
      { label: 'SURVIVAL_TEST#2', taxonName: COD },
      { label: 'SURVIVAL_TEST#3', taxonName: SOLE },
    ]);
    // Compared as a moment, since the date in the table need not be the same object.
    expect(table.value![2].sampleDate!.isSame(NOON)).toBe(true);
  });

  it.each([
    { isMandatory: false, corrected: {} },
    { isMandatory: true, corrected: { 5: '25' } },
  ])(
    'gives samples that were stored without a measure no default of it, unless one is corrected that needs it: $isMandatory',
    async ({ isMandatory, corrected }) => {
      // The default 25 is meant for new samples. The two stored ones lack the measure, and only
      // the first is opened and changed.
      const grade = { id: 5, type: 'double', defaultValue: 25, isMandatory };
      const fish = [1, 2].map((id) => ({ id, rankOrder: id, sampleDate: NOON, taxonName: SOLE }));
      await open(
        { pmfms: [DenormalizedPmfmStrategy.fromObject(grade as never)] },
        fish.map((source) =>
          Sample.fromObject({ ...source, label: `SURVIVAL_TEST#${source.id}` } as never),
        ),
      );
      table.clickRow(undefined, rows()[0]);
      await fixture.whenStable();
      rows()[0].validator!.patchValue({ comments: 'seen' });
      // `patchValue` leaves the row clean, so the mark stands for the user's typing.
      rows()[0].validator!.markAsDirty();
      await table.save();
      // When the measure is mandatory the corrected row takes the default, as the text '25'. The
      // second row stays empty in both cases, because nobody touched it.
      expect(table.value!.map(({ measurementValues }) => measurementValues)).toEqual([
        corrected,
        {},
      ]);
      const row = await table.addRowToTable();
      // A new row does get the default, and here still as the number 25.
      expect(row.currentData.measurementValues).toEqual({ 5: 25 });
    },
  );

  it('demands what is limited to one species of no other, and keeps what is stored of it', async () => {
    const limits = { isMandatory: true, referenceTaxonIds: [SOLE.id] };
    const pmfm = { id: 5, type: 'double', ...limits };
    const ofSole = DenormalizedPmfmStrategy.fromObject(pmfm as never);
    // Index 0 is the sole, with no value though it needs one; index 1 is the cod, with a stored
    // '3' that it would not be asked for.
    const fish = [SOLE, COD].map(({ id, label }, index) =>
      Sample.fromObject({
        rankOrder: index + 1,
        label: `SURVIVAL_TEST#${index + 1}`,
        sampleDate: NOON,
        taxonName: { id, label, referenceTaxonId: id },
        measurementValues: index ? { 5: '3' } : {},
      } as never),
    );
    await open({ pmfms: [ofSole], showTaxonNameColumn: true } as Partial<SamplesTable>, fish);
    const [sole, cod] = rows();
    const openRow = async (row: typeof sole) => {
      table.clickRow(undefined, row);
      await fixture.whenStable();
    };
    await openRow(cod);
    cod.validator!.patchValue({ comments: 'seen' });
    cod.validator!.markAsDirty();
    // The measure is limited to reference taxon 7 and the cod has 8, so nothing is missing.
    expect(table.confirmEditCreate()).toBe(true);
    await openRow(sole);
    expect(table.confirmEditCreate()).toBe(false);
    // Turned into a cod, the row no longer needs the measure, and can be saved without it.
    sole.validator!.patchValue({ taxonName: { id: COD.id, referenceTaxonId: COD.id } });
    await table.save();
    expect(table.value!.map(({ measurementValues }) => measurementValues[5])).toEqual([
      undefined,
      '3',
    ]);
  });

  describe('with a measure that is limited to sole', () => {
    // One stored cod, with the free measure 1 and with measure 5, which is limited to sole and so
    // is not asked of it.
    async function openCod(measurementValues: object, defaultValue?: number): Promise<void> {
      const ofSole = { id: 5, type: 'double', referenceTaxonIds: [SOLE.id], defaultValue };
      const pmfms = [LENGTH, DenormalizedPmfmStrategy.fromObject(ofSole as never)];
      const taxonName = { ...COD, referenceTaxonId: COD.id };
      const cod = { id: 8, rankOrder: 1, label: 'A', sampleDate: NOON, taxonName };
      await open({ pmfms, showTaxonNameColumn: true }, [
        Sample.fromObject({ ...cod, measurementValues } as never),
      ]);
    }

    it('gives a cod no default of it', async () => {
      await openCod({ 1: '3' }, 7);
      await table.save();
      // The default 7 must not slip in through a save, even though no row was opened.
      expect(table.value![0].measurementValues).toEqual({ 1: '3' });
    });

    it('keeps what is stored of a cod whose species was erased, and the row taken back', async () => {
      await openCod({ 1: '3', 5: '4' });
      const [row] = rows();
      table.clickRow(undefined, row);
      await fixture.whenStable();
      // Without a species the row can't be matched to the limit for a while. Taking it back must
      // restore the species together with both values, the unasked '4' included.
      row.validator!.controls['taxonName'].setValue(null);
      await table.cancelOrDelete(undefined, row, true);
      await table.save();
      expect(table.value![0].measurementValues).toEqual({ 1: '3', 5: '4' });
    });
  });

  it('begins a sample with the species of the one before', async () => {
    const samples = [COD, SOLE].map((taxonName, index) =>
      Sample.fromObject({ rankOrder: index + 1, taxonName } as never),
    );
    await open({ usageMode: 'FIELD' }, samples);
    const next = new Sample();
    await table.onNewEntity(next);
    // No default species is set, so the last row decides: sole, not the cod of the first row. The
    // number follows the highest, 2.
    expect(next).toMatchObject({ rankOrder: 3, taxonName: SOLE });
  });

  it('deletes the row that the modal was opened on, and no other of the same number', async () => {
    onPhone();
    // Neither has an id and both have number 1, so only the row itself tells them apart.
    const twins = ['a', 'b'].map((comments) => Sample.fromObject({ rankOrder: 1, comments }));
    await open({}, twins);
    const answers: unknown[] = [];
    inModal = async ({ onDelete, value }) => {
      answers.push(await onDelete!(new Event('click'), value!));
      return undefined;
    };
    await table.openRow(undefined, rows()[1]);
    // Runs the same `inModal` for a sample that is in no row yet. Its deletion is answered with
    // true as well, but must leave the remaining row alone.
    await table.openNewRowDetail();
    expect(answers).toEqual([true, true]);
    expect(rows().map((row) => row.currentData.comments)).toEqual(['a']);
  });

  it.each([
    ['lacks one', null, SOLE],
    ['was given another one', COD, COD],
  ])(
    'gives a sample in the modal its species when that comes later: it %s',
    async (_, typed, expected) => {
      onPhone();
      await open({ usageMode: 'FIELD' }, []);
      // Stands in for the form of the modal, which isn't drawn here; the table gets it through
      // `onReady`.
      const form = TestBed.inject(SampleValidatorService).getFormGroup();
      inModal = async ({ onReady }) => {
        onReady!({ form, isNew: true } as SampleModal);
        form.patchValue({ taxonName: typed });
        // The default arrives while the modal is open and after `onReady`, so the table has to
        // pass it on to a form it already knows. It may fill an empty species but not replace the
        // typed cod.
        fixture.componentRef.setInput('defaultTaxonName', SOLE);
        return undefined;
      };
      await table.openNewRowDetail();
      expect(form.value.taxonName).toMatchObject({ id: expected.id });
    },
  );

  it('points out the label of another sample before the row is closed, and lets the user keep it', async () => {
    const samples = ['BAG 1', 'BAG 2'].map((label, index) =>
      Sample.fromObject({
        rankOrder: index + 1,
        label,
        sampleDate: NOON,
        taxonName: SOLE,
      } as never),
    );
    await open({ showLabelColumn: true }, samples);
    // Samples from outside this table, whose labels count as used too.
    fixture.componentRef.setInput('otherSamples', [Sample.fromObject({ label: 'BAG 3' } as never)]);
    const [row] = rows();
    table.clickRow(undefined, row);
    await fixture.whenStable();
    // The error is read right after each label, while the row is still open. 'bag 2' matches the
    // second row despite its case, 'BAG 4' is free, 'BAG 1' is the row's own, and 'BAG 3' belongs
    // to the other samples.
    const errors = ['bag 2', 'BAG 4', 'BAG 1', 'BAG 3'].map((label) => {
      row.validator!.controls['label'].setValue(label);
      return table.error;
    });
    const used = 'TRIP.SAMPLE.ERROR.USED_NAME';
    expect(errors).toEqual([used, null, null, used]);
    // The row still holds the used label 'BAG 3'. It is a hint and no refusal, so the row closes
    // and the hint goes.
    expect([table.confirmEditCreate(), table.error]).toEqual([true, null]);
  });

  it('tells which hidden field refuses a row, until its default comes', async () => {
    // The date has neither a column nor a default, so the user could not see what the new row
    // lacks.
    await open({ showDateTimeColumn: false, usageMode: 'DESK', defaultTaxonName: SOLE }, []);
    table.addRow();
    await fixture.whenStable();
    expect(table.confirmEditCreate()).toBe(false);
    // The message has to name the field, since no cell can show the error.
    expect(table.error).toContain('Sample date');
    // Reaches the row that is already open, so the next attempt to confirm it succeeds without any
    // typing.
    fixture.componentRef.setInput('defaultSampleDate', NOON);
    expect(table.confirmEditCreate()).toBe(true);
    expect(table.error).toBeNull();
    expect(table.toEntity(rows()[0])).toMatchObject({ rankOrder: 1, taxonName: SOLE });
    expect(table.toEntity(rows()[0]).sampleDate!.isSame(NOON)).toBe(true);
  });
});
