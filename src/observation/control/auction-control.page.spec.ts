/*
 * Runs the page on a made-up landing whose services are replaced, and checks what it shows and
 * what reaches the save mock. A test calls open first, as it creates the fixture on which settle
 * waits; choose then plays the user who picks a species. The replaced program gives each species a
 * quantity whose id is that of the species itself, so the columns of the samples table tell for
 * which species they were loaded.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AlertController } from '@ionic/angular';
import { sleep } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { UsageMode } from '@core/settings/local-settings';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonGroup } from '@referential/model/taxon';
import { ProgramPmfmsOptions } from '@referential/services/program-ref.service';
import { Landing } from '@trip/model/landing';
import { Sample } from '@trip/model/sample';
import { PROGRAM, provideLandingPage } from '../landing/landing-page-fixture';
import { AuctionControlPage } from './auction-control.page';

const SPECIES = PmfmIds.CONTROLLED_SPECIES;
const HAKE = { id: 21, label: 'HKE', name: 'Hake' };
const SOLE = { id: 22, label: 'SOL', name: 'Sole' };
/**
 * These values share only their labels with the taxon groups. Ids differ by 100 (121 for hake,
 * whose group is 21) and the name is the label, so a test can see whether a name came from the
 * program's groups: Hake instead of HKE.
 */
const VALUES = [HAKE, SOLE].map(({ id, label }) => ({ id: id + 100, label, name: label }));
const MEASURED_ON_ALL = 500;

/**
 * Ids, ranks and labels count from 1, in the order of the given species. Labels such as #1 pass
 * the digits rule of the checkpoint form.
 */
const checkpoints = (...groups: object[]) =>
  groups.map((taxonGroup, index) => ({
    id: index + 1,
    rankOrder: index + 1,
    label: `#${index + 1}`,
    sampleDate: '2026-05-04T07:00:00.000Z',
    taxonGroup,
    measurementValues: { [MEASURED_ON_ALL]: '4' },
  }));

describe('The page of an auction control', () => {
  const save = vi.fn(async (landing: Landing) => landing);
  const loadTaxonGroups = vi.fn(async () => [HAKE, SOLE].map((group) => new TaxonGroup(group)));
  // The role with which a question is closed. A test that expects one sets it before choosing a
  // species.
  let answer: string;
  let fixture: ComponentFixture<AuctionControlPage>;

  async function open(samples: object[], usageMode?: UsageMode): Promise<AuctionControlPage> {
    // The landing itself is always one of hake (value 121), whichever species its checkpoints
    // have.
    const record = {
      id: 7,
      observedLocationId: 12,
      program: PROGRAM,
      vesselSnapshot: { id: 9 },
      location: { id: 14 },
      dateTime: '2026-05-04T07:00:00.000Z',
      measurementValues: { [SPECIES]: String(VALUES[0].id) },
      samples,
    };
    // Closes as soon as it is presented, so a question never holds up a test.
    const alert = { present: async () => undefined, onDidDismiss: async () => ({ role: answer }) };
    TestBed.configureTestingModule({
      providers: [
        ...provideLandingPage({
          record,
          save,
          usageMode,
          programs: { loadTaxonGroups, loadProgramPmfms },
        }),
        { provide: AlertController, useValue: { create: async () => alert } },
      ],
    });
    vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    fixture = TestBed.createComponent(AuctionControlPage);
    fixture.detectChanges();
    await settle();
    return fixture.componentInstance;
  }

  // The pause gives chained loads time to end: a chosen species makes the table load its
  // quantities, and only then are the values of the checkpoints looked at.
  const settle = async () => {
    await sleep(20);
    await fixture.whenStable();
  };
  const columns = ({ samplesTable }: AuctionControlPage) =>
    samplesTable.shownPmfms.map(({ id }) => id);
  const savedSpecies = () =>
    save.mock.lastCall![0].samples!.map(({ taxonGroup }) => taxonGroup?.id);

  async function choose(page: AuctionControlPage, value: object): Promise<void> {
    const control = page.landingForm.measurementValuesForm.controls[SPECIES];
    // The page tells a choice of the user from its own changes by this flag, and reads it while
    // setValue runs. Set afterwards, it would come too late.
    control.markAsDirty();
    control.setValue(value);
    await settle();
  }

  beforeEach(() => {
    // Calls are forgotten between tests, so lastCall is one of the running test.
    vi.clearAllMocks();
    for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  });

  it('keeps its checkpoints, with the columns of their species, though the program does not tell its species', async () => {
    // The page then goes on with an empty list of groups and finds hake among the checkpoints by
    // its label.
    loadTaxonGroups.mockRejectedValueOnce(new Error('No network'));
    const page = await open(checkpoints(...Array(30).fill(HAKE)));
    expect([page.showSamplesTable, columns(page)]).toEqual([true, [MEASURED_ON_ALL, HAKE.id]]);
    // Only the comments are edited. No species counts as chosen, so the checkpoints go to the save
    // with the species they had.
    page.form.controls['comments'].setValue('Late');
    page.form.controls['comments'].markAsDirty();
    expect(await page.save()).toBe(true);
    expect(savedSpecies()).toEqual(Array(30).fill(HAKE.id));
  });

  it('offers the species of the program once the server answers, though a first answer was lost', async () => {
    loadTaxonGroups.mockRejectedValueOnce(new Error('No answer'));
    const page = await open([]);
    const offered = () =>
      page.$pmfms
        .value!.find(({ id }) => id === SPECIES)!
        .qualitativeValues!.map(({ name }) => name);
    // Without groups to compare with, the values are offered unchanged, under their own names.
    expect(offered()).toEqual(['HKE', 'SOL']);
    // Lets the failed load run again; the mock refuses just once, so this time the groups come.
    await TestBed.inject(ConnectionSequence).retryReading();
    await settle();
    expect(offered()).toEqual(['Hake', 'Sole']);
  });

  it('gives all checkpoints the species that is chosen last, and shows what is measured on it', async () => {
    const page = await open(checkpoints(HAKE, HAKE));
    await choose(page, VALUES[1]);
    // The quantity of hake (21) gives way to that of sole (22). No question is asked, as none of
    // the checkpoints has a value for 21.
    expect(columns(page)).toEqual([MEASURED_ON_ALL, SOLE.id, PmfmIds.DIRTY_INDIV_PCT]);
    expect(await page.save()).toBe(true);
    expect(savedSpecies()).toEqual([SOLE.id, SOLE.id]);
  });

  // The value 3 is measured on hake alone and is at stake when sole is chosen, while 4 belongs to
  // both species and stays either way.
  it.each([
    ['deletes', 'confirm', SOLE, { [MEASURED_ON_ALL]: '4' }],
    ['keeps', 'cancel', HAKE, { [MEASURED_ON_ALL]: '4', [HAKE.id]: '3' }],
  ])('%s what is not measured on a corrected species, after a question', async (...row) => {
    const [, role, species, values] = row;
    answer = role;
    const [checkpoint] = checkpoints(HAKE);
    const measurementValues = { [MEASURED_ON_ALL]: '4', [HAKE.id]: '3' };
    const page = await open([{ ...checkpoint, measurementValues }]);
    await choose(page, VALUES[1]);
    // A refusal sets the species back to hake, which starts another round of loading; this second
    // wait is for that round.
    await settle();
    expect(await page.save()).toBe(true);
    expect(savedSpecies()).toEqual([species.id]);
    expect(save.mock.lastCall![0].samples![0].measurementValues).toEqual(values);
  });

  it('forgets a species that is half typed in a checkpoint when one is chosen for all', async () => {
    const page = await open(checkpoints(HAKE, SOLE));
    const { samplesTable } = page;
    samplesTable.clickRow(undefined, samplesTable.dataSource!.rows[0]);
    await settle();
    // A text instead of a species, left in a row that is still being edited. The choice for all
    // must replace it, or it would stand in the way of the save.
    samplesTable.editedRow!.validator!.controls['taxonGroup'].setValue('hak');
    // Here the species is chosen in the page's own control and not among the measured values; a
    // dirty flag on either one counts as a choice.
    page.taxonGroupControl.markAsDirty();
    page.taxonGroupControl.setValue(new TaxonGroup(SOLE));
    expect(await page.save()).toBe(true);
    expect(savedSpecies()).toEqual([SOLE.id, SOLE.id]);
  });

  it('shows and saves the percentages of the species that is chosen, also of checkpoints that nobody opens', async () => {
    const [checkpoint] = checkpoints(HAKE);
    // Neither count is among the quantities of the program here. They are still used, because a
    // control is made for each stored key as well: 5 of 10 gives 50.
    const counted = { [PmfmIds.SAMPLE_INDIV_COUNT]: '10', [PmfmIds.DIRTY_INDIV_COUNT]: '5' };
    const page = await open([{ ...checkpoint, measurementValues: counted }]);
    await choose(page, VALUES[1]);
    const [row] = page.samplesTable.dataSource!.rows;
    // In the table the percentage is a number; in the saved landing below it is a text like the
    // other values.
    expect(row.currentData.measurementValues).toMatchObject({ [PmfmIds.DIRTY_INDIV_PCT]: 50 });
    expect(await page.save()).toBe(true);
    expect(save.mock.lastCall![0].samples![0].measurementValues).toEqual({
      ...counted,
      [PmfmIds.DIRTY_INDIV_PCT]: '50',
    });
  });

  it('gives new checkpoints the present time in the field, also after a save was refused', async () => {
    const page = await open(checkpoints(HAKE), 'FIELD');
    save.mockRejectedValueOnce(new Error('Not now'));
    page.form.controls['comments'].markAsDirty();
    expect(await page.save()).toBe(false);
    const checkpoint = new Sample();
    await page.samplesTable.onNewEntity(checkpoint);
    // Compared with undefined, dayjs takes the present moment. A default left over from the
    // landing's date would differ.
    expect(checkpoint.sampleDate!.isSame(undefined, 'hour')).toBe(true);
  });

  it('leaves checkpoints of several species as they are, until one is chosen', async () => {
    const page = await open(checkpoints(HAKE, SOLE));
    // Hake from the landing and the checkpoints, plus sole, makes two species. None holds for all,
    // so each row has to show its own.
    expect(page.samplesTable.showTaxonGroupColumn).toBe(true);
    page.form.controls['comments'].markAsDirty();
    expect(await page.save()).toBe(true);
    expect(savedSpecies()).toEqual([HAKE.id, SOLE.id]);
  });
});

/** Each species has a quantity of its own. */
async function loadProgramPmfms(
  _programLabel: string,
  { acquisitionLevel, taxonGroupId }: ProgramPmfmsOptions = {},
): Promise<DenormalizedPmfmStrategy[]> {
  // The landing level has the species alone. At other levels hake is assumed while no species is
  // given, and only sole has a percentage to compute.
  const pmfms =
    acquisitionLevel === 'LANDING'
      ? [{ id: SPECIES, type: 'qualitative_value', qualitativeValues: VALUES }]
      : [
          MEASURED_ON_ALL,
          taxonGroupId ?? HAKE.id,
          ...(taxonGroupId === SOLE.id ? [PmfmIds.DIRTY_INDIV_PCT] : []),
        ].map((id) => ({ id, type: 'integer' }));
  return pmfms.map((pmfm) => DenormalizedPmfmStrategy.fromObject(pmfm as never));
}
