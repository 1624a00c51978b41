/*
 * Drives BatchGroupsTable through its public members and row forms, with stubbed services and
 * modals, and checks what ends up in `table.value`. Test data starts as stored trees: a species,
 * its landed and discarded parts, and one sample under each part. `open` loads such trees into a
 * fresh table, `type` changes one numbered cell of a row, and a save turns the cells back into
 * trees for comparison. On a phone the rows are read-only, so `answerModals` plays the user
 * instead. The program mocks and the modal controller are shared by all tests, so each test sets
 * the replies it needs before the table asks for them.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormGroup } from '@angular/forms';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { firstValueFrom, Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ReferentialRef } from '@core/model';
import { MethodIds, PmfmIds, QualitativeValueIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import type { BatchGroupModal } from '../group-modal/batch-group.modal';
import type { SubBatchesModal } from '../individuals/sub-batches.modal';
import { BatchGroupsTable } from './batch-groups.table';

/**
 * One mock answers for both modals, so this joins the props of the two. An answer finds only those
 * of the modal it stands for: `parentGroup` and `availableParents` come with the individuals, the
 * others with the species.
 */
type ModalProps = Pick<BatchGroupModal, 'value' | 'openSubBatchesModal' | 'availableTaxonGroups'> &
  Pick<SubBatchesModal, 'parentGroup'> & { availableParents: Observable<BatchGroup[]> };

const { LANDING, DISCARD } = QualitativeValueIds.DISCARD_OR_LANDING;
const SORTING = PmfmIds.DISCARD_OR_LANDING;
/**
 * No entry of PMFMS has this id, so no cell shows it. A value stored under it has to survive
 * loading and saving all the same.
 */
const REASON = 95;
const [MEASURED, ESTIMATED, CALCULATED] = [91, 92, 93];

const pmfm = (id: number, label: string, rankOrder: number, more: object = {}) =>
  DenormalizedPmfmStrategy.fromObject({
    id,
    label,
    name: label,
    rankOrder,
    type: 'double',
    ...more,
  });

/**
 * The three weights differ in `methodId`, which tells a measured weight from an estimated or a
 * calculated one. The discard value is listed first, yet the landed cells start at 0 and the
 * discarded ones at 5, as the first test shows.
 */
const PMFMS = [
  pmfm(SORTING, 'DISCARD_OR_LANDING', 1, {
    type: 'qualitative_value',
    qualitativeValues: [
      { id: DISCARD, label: 'DIS', name: 'Discard' },
      { id: LANDING, label: 'LAN', name: 'Landing' },
    ],
  }),
  pmfm(MEASURED, 'BATCH_MEASURED_WEIGHT', 2, {
    methodId: MethodIds.MEASURED_BY_OBSERVER,
    maximumNumberDecimals: 3,
  }),
  pmfm(ESTIMATED, 'BATCH_ESTIMATED_WEIGHT', 3, { methodId: MethodIds.ESTIMATED_BY_OBSERVER }),
  pmfm(CALCULATED, 'BATCH_CALCULATED_WEIGHT', 4, { methodId: MethodIds.CALCULATED }),
];

/**
 * A sorted part with one sample below it. The total weight belongs to the part itself, while
 * `samplingRatio` sits on the child, so a row gathers its cells from two levels of the tree.
 */
function part(label: string, value: number, values: MeasurementValues, samplingRatio: number) {
  return {
    id: value,
    label,
    rankOrder: value === LANDING ? 1 : 2,
    measurementValues: { [SORTING]: `${value}`, ...values },
    children: [{ id: value + 10, label: `${label}.%`, rankOrder: 1, samplingRatio }],
  };
}

/**
 * Only the landed part varies between tests. The discards weigh an estimated 2 in each species, so
 * a column of discards counts as estimated unless a test changes it.
 */
function species(rankOrder: number, landed: MeasurementValues, ratio: number): BatchGroup {
  const label = `SORTING_BATCH#${rankOrder}`;
  // Key 0 is also the number of the first cell inside a row. The text under it would be lost or
  // shown as a weight if the species' own values and the cells were mixed up, so comparing it
  // after a save shows that they are kept apart.
  return BatchGroup.fromObject({
    id: rankOrder,
    label,
    rankOrder,
    taxonGroup: { id: rankOrder, label: `SP${rankOrder}` },
    taxonName: { id: rankOrder, label: `sp${rankOrder}` },
    measurementValues: { 0: 'of the species' },
    children: [
      part(`${label}.LAN`, LANDING, landed, ratio),
      part(`${label}.DIS`, DISCARD, { [REASON]: '7', [ESTIMATED]: '2' }, ratio),
    ] as unknown as Batch[],
  });
}

describe('The species of a catch', () => {
  const loadProgramPmfms = vi.fn();
  const loadTaxonGroups = vi.fn();
  const suggestTaxonNames = vi.fn(async () => ({ data: [{ id: 90 }] }));
  const modalCtrl = { create: vi.fn() };
  let fixture: ComponentFixture<BatchGroupsTable>;
  let table: BatchGroupsTable;

  // The order matters. The program's reply must be set before the component asks for it, `members`
  // must be there before `ngOnInit` reads `mobile` to choose between typing in place and reading,
  // and the value comes only after the columns have settled, because the cells are read through
  // their layout.
  async function open(value: BatchGroup[], pmfms = PMFMS, members: object = {}): Promise<void> {
    loadProgramPmfms.mockResolvedValue(pmfms);
    fixture = TestBed.createComponent(BatchGroupsTable);
    table = fixture.componentInstance;
    Object.assign(table, { mobile: false, programLabel: 'SEA', ...members });
    await settle();
    table.value = value;
    await settle();
  }

  // The first wait lets pending loads end. Marking the table as loaded then releases whatever
  // waits for that, and the second wait lets this work finish.
  async function settle(): Promise<void> {
    await fixture.whenStable();
    table.markAsLoaded();
    await fixture.whenStable();
  }

  const rows = () => table.dataSource!.rows;
  const contents = () => table.value!.map((group) => group.asObject());

  // Opens the row for editing first, as its form is the one that gets the value. `setValue` alone
  // leaves an Angular control pristine, so it is marked dirty by hand, as typing would do.
  function type(index: number, cell: number, value: number | null): void {
    table.onEditRow(undefined, rows()[index]);
    const control = rows()[index].validator!.get(['measurementValues', `${cell}`])!;
    control.setValue(value);
    control.markAsDirty();
  }

  /** What the user does in each modal, which then closes with the result. */
  function answerModals(...answers: ((props: ModalProps) => unknown)[]): void {
    // Resetting also clears the call count. An answer is taken when a modal is created but runs
    // when its dismissal is awaited, so an answer may itself open another modal, which takes the
    // next one: answers are listed in the order of opening.
    modalCtrl.create.mockReset().mockImplementation(async ({ componentProps }) => {
      const answer = answers.shift()!;
      return {
        present: () => undefined,
        onDidDismiss: async () => ({ data: await answer(componentProps) }),
      };
    });
  }

  // Two fish, both landed, so that counts derived from them show up in the landed part and leave
  // the discards alone.
  const landedIndividuals = (parentGroup: BatchGroup) =>
    [1, 2].map((rankOrder) =>
      SubBatch.fromObject({
        label: `SORTING_BATCH_INDIVIDUAL#${rankOrder}`,
        parentGroup,
        measurementValues: { [SORTING]: LANDING },
      }),
    );

  beforeEach(() => {
    // Keeps logged errors out of the test output. `fill` catches its errors and logs them here, so
    // remove this line when an autofill ends without the expected rows.
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AlertController, useValue: {} },
        { provide: ModalController, useValue: modalCtrl },
        { provide: PlatformService, useValue: {} },
        { provide: AccountService, useValue: {} },
        {
          provide: ProgramRefService,
          useValue: { loadProgramPmfms, loadTaxonGroups, suggestTaxonNames },
        },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            // In field mode the table opens the individuals' modal with `showIndividualCount`
            // false.
            isOnFieldMode: () => true,
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
          },
        },
      ],
    });
  });

  it('stay as they are stored, but for the cell that was typed', async () => {
    // These ratios are awkward as percentages: 0.29 * 100 gives 28.999999999999996 in floating
    // point, and 5 / 7 has no finite decimal form. Writing back the shown percentage would change
    // them. The weights also use three methods, and each must stay under its own id.
    const stored = [
      species(1, { [MEASURED]: '3.25' }, 0.29),
      species(2, { [CALCULATED]: '4' }, 5 / 7),
      species(3, { [ESTIMATED]: '10' }, 0.002),
    ];
    // Copied before the table sees the groups, so that nothing done to them later can slip into
    // the expectation.
    const before = structuredClone(stored.map((group) => group.asObject()));
    await open(stored);
    // Cell 0 is the landed weight, cell 2 the sampled percentage (0.29 becomes 29) and cell 5 the
    // weight of the discards.
    expect(rows()[0].currentData.measurementValues).toMatchObject({ 0: 3.25, 2: 29, 5: 2 });
    // Saving repeatedly would reveal a loss that adds up, such as rounding a ratio anew each time.
    // The counts typed are 40, 41 and 42, so the last one stands.
    for (let save = 0; save < 3; save++) {
      type(0, 1, 40 + save);
      await table.save();
      await settle();
    }
    const [landings] = before[0]['children'] as Record<string, unknown>[];
    // `landings` points into `before`, so this one change makes the copy the full expectation.
    landings['individualCount'] = 42;
    expect(contents()).toEqual(before);
    // The table works on clones: the groups it was given keep their empty count.
    expect(stored[0].children[0].individualCount).toBeNull();
  });

  it('are weighed as the program asks for the gear that was chosen last, though the columns stay the same', async () => {
    await open([species(1, {}, 1)]);
    const [sorting, weight] = PMFMS;
    // Same label and method under another id. The cells look as before, but a typed weight must
    // now be written under 97, so the new layout has to replace the old one even though the
    // columns are equal.
    loadProgramPmfms.mockResolvedValue([sorting, Object.assign(weight.clone(), { id: 97 })]);
    table.gearId = 2;
    await settle();
    type(0, 0, 12);
    await table.save();
    expect(table.value![0].children[0].measurementValues).toMatchObject({ 97: '12' });
  });

  it('have one weight, also when it was stored as another gear asks for it', async () => {
    const [sorting, weight] = PMFMS;
    await open([species(1, { [MEASURED]: '10' }, 1)], [sorting, weight]);
    const ofNets = Object.assign(weight.clone(), { id: 97 });
    // Without a gear the reply holds the weights of all gears. That is how the table still
    // recognises 91 as a weight once gear 2 asks only for 97.
    loadProgramPmfms.mockImplementation(async (_label, { gearId }) =>
      gearId ? [sorting, ofNets] : [sorting, weight, ofNets],
    );
    table.gearId = 2;
    await settle();
    expect(rows()[0].currentData.measurementValues[0]).toBe(10);
    type(0, 0, 12);
    await table.save();
    // The whole record is compared: 12 is stored under 97, and the former 10 under 91 must be
    // gone, or the part would have two weights.
    expect(table.value![0].children[0].measurementValues).toEqual({
      [SORTING]: `${LANDING}`,
      97: '12',
    });
  });

  it('are estimated where all of a column are, until the user says otherwise', async () => {
    await open([species(1, { [MEASURED]: '3' }, 0.5), species(2, { [ESTIMATED]: '4' }, 0.5)]);
    // One box for each part, landings first. A measured 3 beside an estimated 4 leaves the landed
    // box unticked, while the discards are estimated in both rows. Setting the boxes on load must
    // not make the table dirty.
    const [landed, discarded] = Object.values(table.weightMethodForm!.controls);
    expect([landed.value, discarded.value, table.dirty]).toEqual([false, true, false]);
    landed.setValue(true);
    expect(table.dirty).toBe(true);
    await table.save();
    // Ticking the box moves the 3 from the measured id to the estimated one, and the weight itself
    // stays the same.
    expect(table.value!.map(({ children }) => children[0].measurementValues)).toEqual([
      { [SORTING]: `${LANDING}`, [ESTIMATED]: '3' },
      { [SORTING]: `${LANDING}`, [ESTIMATED]: '4' },
    ]);
  });

  it('are estimated on a phone, too, when their weight is typed under a ticked box', async () => {
    answerModals(({ value }) => {
      const typed = value!.clone();
      // The modal returns a measured 5, but the only row present has an estimated landed weight,
      // so the landed box is ticked and the new weight has to follow it.
      typed.children = species(2, { [MEASURED]: '5' }, 0.5).children;
      return typed;
    });
    await open([species(1, { [ESTIMATED]: '4' }, 0.5)], PMFMS, { mobile: true });
    await table.openNewRowDetail();
    await table.save();
    const [landings, discards] = table.value![1].children;
    expect(landings.measurementValues).toEqual({ [SORTING]: `${LANDING}`, [ESTIMATED]: '5' });
    expect(discards.measurementValues).toMatchObject({ [ESTIMATED]: '2' });
    const { value } = table;
    // Loading its own result again works out the boxes from the stored methods. Both stay ticked
    // only if the new weight was really saved as an estimate.
    table.value = value;
    await settle();
    expect(table.weightMethodForm!.value).toEqual({ 0: true, 1: true });
  });

  it('must be weighed where the program says so, as exactly as it says, unless nobody weighs them', async () => {
    // Cloned because the next line changes one of them, and PMFMS is shared with the other tests.
    const pmfms = PMFMS.map((item) => item.clone());
    pmfms[1].required = true;
    await open([species(1, {}, 0.5), species(2, {}, 0.5)], pmfms, { taxonGroupsNoWeight: ['SP2'] });
    const errorsAfter = async (row: number, totalWeight: number | null) => {
      type(row, 0, totalWeight as number);
      await settle();
      const { controls } = rows()[row].validator!.get('measurementValues') as FormGroup;
      const wrong = Object.keys(controls).filter((cell) => controls[cell].invalid);
      // Read the errors first, then leave a valid weight behind: a row with a wrong one could not
      // be confirmed when the next call edits another row.
      controls['0'].setValue(1);
      return wrong;
    };
    expect(await errorsAfter(0, null)).toEqual(['0']);
    expect(await errorsAfter(0, 3.25)).toEqual([]);
    // Four decimals, where the program allows three.
    expect(await errorsAfter(0, 3.2512)).toEqual(['0']);
    expect(await errorsAfter(1, null)).toEqual([]);
    type(0, 3, 2);
    // With 2 as the sampled weight, an empty total is accepted although the weight is required.
    expect(await errorsAfter(0, null)).toEqual([]);
  });

  it('show the sampled part that follows from a corrected weight, which is never less than its sample', async () => {
    const weighed = species(1, { [MEASURED]: '10' }, 0.25);
    const [sample] = weighed.children[0].children;
    // The ratio is stored as a number and as the text it came from, total before sample: 2.5 of 10
    // is 0.25.
    sample.samplingRatioText = '10/2.5';
    sample.measurementValues = { [MEASURED]: '2.5' };
    await open([weighed]);
    // A total of 2 is below the sampled 2.5, so the row can't be confirmed.
    type(0, 0, 2);
    expect(table.confirmEditCreate()).toBe(false);
    type(0, 0, 20);
    // A sampled weight of 0 is refused too, even under a total of 20.
    type(0, 3, 0);
    expect(table.confirmEditCreate()).toBe(false);
    type(0, 3, 2.5);
    expect(table.confirmEditCreate()).toBe(true);
    // Confirming the row computes the percentage anew: 2.5 of 20 is 12.5, no longer the stored 25.
    expect(rows()[0].currentData.measurementValues[2]).toBe(12.5);
    // The second save checks that the text is not altered again once it fits the weights.
    for (let save = 0; save < 2; save++) {
      await table.save();
      expect(table.value![0].children[0].children[0].samplingRatioText).toBe('20/2.5');
    }
  });

  it.each([
    ['total', 0],
    ['sampled', 3],
  ])('lose an erased %s weight for good, though a ratio was computed from it', async (_, cell) => {
    const weighed = species(1, { [MEASURED]: '10' }, 0.25);
    const [sample] = weighed.children[0].children;
    // This text still holds both weights, so an erased one could be read back from it. The erased
    // cell must stay empty after the save.
    sample.samplingRatioText = '10/2.5';
    sample.measurementValues = { [MEASURED]: '2.5' };
    await open([weighed]);
    type(0, cell, null);
    expect(table.confirmEditCreate()).toBe(true);
    await table.save();
    expect(rows()[0].currentData.measurementValues[cell]).toBeNull();
    const [part] = table.value![0].children;
    // The total is stored on the part and the sampled weight on its child. That child may be
    // missing after the save, hence the optional access below.
    const batch = cell ? part.children[0] : part;
    expect(batch?.measurementValues[MEASURED]).toBeUndefined();
  });

  it('are read on a phone, and edited elsewhere with all that was measured on them', async () => {
    const counted = species(1, {}, 0.5);
    const [landings, discards] = counted.children;
    landings.individualCount = 12;
    discards.children[0].samplingRatio = null;
    discards.children[0].individualCount = 3;
    // Assigned to the instance, it takes the place of the table's own method. A new species
    // arrives as undefined, for which the default supplies an empty group.
    const openDetailModal = vi.fn(async (group = new BatchGroup()) => {
      const edited = group.clone();
      edited.measurementValues[REASON] = '8';
      return edited;
    });
    await open([counted], PMFMS, { mobile: true, openDetailModal });
    const cells = [...fixture.nativeElement.querySelectorAll('tbody td')] as HTMLElement[];
    const texts = cells.map((cell) => cell.textContent!.trim().replace(/\s+/g, ' '));
    // The landings have no weight, so their weight cell shows the count of 12 instead.
    expect(texts).toContain('12 TRIP.BATCH.TABLE.INDIVIDUAL_UNIT');
    // Three discards were sampled but neither a ratio nor a weight is known, so the cell warns.
    expect(texts).toContain('warning COMMON.MISSING');

    table.clickRow(undefined, rows()[0]);
    await settle();
    table.addRow();
    await settle();
    // `addRow` gives nothing to wait for here, so the second row is polled for.
    await vi.waitFor(() => expect(rows()).toHaveLength(2));
    await table.save();
    // The modal gets the species as it is stored, not the numbered cells of its row.
    expect(openDetailModal.mock.calls[0][0]!.asObject()).toEqual(counted.asObject());
    expect(table.value!.map(({ label, measurementValues }) => [label, measurementValues])).toEqual([
      ['SORTING_BATCH#1', { 0: 'of the species', [REASON]: '8' }],
      ['SORTING_BATCH#2', { [REASON]: '8' }],
    ]);
  });

  it('are measured on a phone before they are added, and stand there once', async () => {
    // The first answer opens the individuals from within the species' modal, which takes the
    // second answer. The third belongs to the second new species.
    answerModals(
      ({ value, openSubBatchesModal }) => openSubBatchesModal!(value!),
      ({ parentGroup }) => landedIndividuals(parentGroup!),
      ({ value }) => value,
    );
    await open([species(1, {}, 0.5)], PMFMS, { mobile: true });
    const changed = vi.fn();
    table.onSubBatchesChanges.subscribe(changed);
    await table.openNewRowDetail();
    await table.openNewRowDetail();
    await table.save();
    // One event with one list of both fish. Opening the individuals puts the new species into the
    // table first, so its modal's result must update that row and not add another.
    expect(changed.mock.calls).toEqual([[[expect.any(SubBatch), expect.any(SubBatch)]]]);
    expect(table.value!.map((group) => [group.label, group.observedIndividualCount])).toEqual([
      ['SORTING_BATCH#1', undefined],
      ['SORTING_BATCH#2', 2],
      ['SORTING_BATCH#3', undefined],
    ]);
    const [landings] = table.value![1].children;
    expect(landings.children[0].individualCount).toBe(2);
  });

  it('are measured on a phone as what they were just corrected to, and sampled as far as counted', async () => {
    let parents: BatchGroup[] = [];
    // The species and a count of 7 are changed on a clone, so the row still has SP1 while the
    // individuals are measured.
    answerModals(
      ({ value, openSubBatchesModal }) => {
        const corrected = value!.clone();
        corrected.taxonGroup = ReferentialRef.fromObject({ id: 9, label: 'SP9' });
        corrected.children[0].individualCount = 7;
        return openSubBatchesModal!(corrected);
      },
      async ({ parentGroup, availableParents }) => {
        parents = await firstValueFrom(availableParents);
        return landedIndividuals(parentGroup!);
      },
    );
    await open([species(1, {}, 0.5)], PMFMS, { mobile: true, taxonGroupsNoWeight: ['SP9'] });
    await table.openRow(1, rows()[0]);
    await table.save();
    // The offered parents must show the correction from the modal, not the species that the row
    // still has.
    expect(parents.map(({ taxonGroup }) => taxonGroup?.label)).toEqual(['SP9']);
    const [sample] = table.value![0].children[0].children;
    // Nobody weighs SP9, so the ratio comes from counts: 2 measured of 7 landed.
    expect([sample.samplingRatio, sample.samplingRatioText]).toEqual([2 / 7, '2/7']);
  });

  it('take their fish along on a phone when they are corrected, and the only name that these can have', async () => {
    const [before, other] = [species(1, {}, 0), species(2, {}, 0)];
    const taxonName = { id: 1 } as never;
    // Two fish for each species, those of the corrected one first.
    const fish = [before, other].flatMap(landedIndividuals);
    fish.forEach((subBatch) => (subBatch.taxonName = taxonName));
    await open([before, other], PMFMS, { mobile: true, availableSubBatches: fish });
    const changed = vi.fn();
    table.onSubBatchesChanges.subscribe(changed);
    const taxonGroup = ReferentialRef.fromObject({ id: 9, label: 'SP9' });
    answerModals(({ value }) => Object.assign(value!, { taxonGroup }));
    await table.openRow(undefined, rows()[0]);
    expect(suggestTaxonNames).toHaveBeenCalledWith(null, { programLabel: 'SEA', taxonGroupId: 9 });
    const names = changed.mock.lastCall![0].map((subBatch: SubBatch) => subBatch.taxonName?.id);
    // The one name suggested for the new species is 90, and it goes to the first two fish only.
    // The event still carries all four, since it stands for the whole list.
    expect(names).toEqual([90, 90, 1, 1]);
  });

  it('get one modal for a double tap, and no number before they have a row', async () => {
    // The first modal is given up and the second accepted. Were the double tap to open two, it
    // would use up both answers.
    answerModals(
      () => undefined,
      ({ value }) => value,
    );
    await open([species(1, {}, 0.5)], PMFMS, { mobile: true });
    await Promise.all([table.openNewRowDetail(), table.openNewRowDetail()]);
    expect(modalCtrl.create).toHaveBeenCalledTimes(1);
    await table.openNewRowDetail();
    await table.save();
    // The abandoned species never had a row, so number 2 is still free for the next one.
    expect(table.value!.map(({ label }) => label)).toEqual(['SORTING_BATCH#1', 'SORTING_BATCH#2']);
  });

  it('are chosen on a phone among those that the trip looks at', async () => {
    loadTaxonGroups.mockResolvedValue([
      { id: 1, label: 'SOL' },
      { id: 2, label: 'COD' },
    ]);
    const offered = vi.fn();
    // The answer returns nothing, so the modal counts as given up and only the offer is checked.
    answerModals(({ availableTaxonGroups }) => offered(availableTaxonGroups));
    await open([], PMFMS, { mobile: true, defaultTaxonGroups: ['SO'] });
    await table.openNewRowDetail();
    expect(offered).toHaveBeenCalledWith([expect.objectContaining({ label: 'SOL' })]);
  });

  it('have their scientific name at once where there is no choice', async () => {
    const unnamed = Object.assign(species(1, {}, 0), { taxonName: null });
    await open([unnamed], PMFMS, { showTaxonNameColumn: true });
    table.onEditRow(undefined, rows()[0]);
    const { taxonGroup, taxonName } = rows()[0].validator!.controls;
    // Marked before the value is set, because listeners run during `setValue` and should find the
    // control as a user's change would leave it.
    taxonGroup.markAsDirty();
    taxonGroup.setValue({ id: 9, label: 'COD' });
    await settle();
    expect(taxonName.value).toMatchObject({ id: 90 });
  });

  it('can be corrected after the program has hidden their scientific names', async () => {
    const nameless = species(1, {}, 0.5);
    nameless.taxonName = null;
    await open([nameless]);
    // The row was made with its rules before this. The rule for the name asks at each check
    // whether the column is shown, otherwise the empty name would keep the row from being
    // confirmed.
    table.showTaxonNameColumn = false;
    await settle();
    type(0, 1, 40);
    await table.save();
    expect(table.value![0].children[0].individualCount).toBe(40);
  });

  it('are filled in once each, with numbers that no deleted one had', async () => {
    await open([species(1, {}, 0.5), species(2, {}, 0.5)]);
    const deleted = vi.fn();
    table.onDeletedGroups.subscribe(deleted);
    await table.cancelOrDelete(undefined, rows()[1]);
    await settle();
    expect(deleted.mock.calls[0][0][0]).toMatchObject({ label: 'SORTING_BATCH#2', rankOrder: 2 });
    const givenUp = await table.addRowToTable();
    // A row that is added and given up uses up no number: the first species filled in below still
    // gets 3.
    await table.cancelOrDelete(undefined, givenUp);
    loadTaxonGroups.mockResolvedValue([
      { id: 9, label: 'SPB', taxonNames: [{ id: 90 }, { id: 91 }] },
      { id: 8, label: 'SPA', taxonNames: [{ id: 80 }] },
      { id: 1, label: 'SP1' },
      { id: 7, label: 'OTHER' },
    ]);
    table.defaultTaxonGroups = ['SP'];
    // Started together on purpose. The runs take turns, so the second finds the species of the
    // first and adds none twice.
    const fillings = [table.autoFillTable(), table.autoFillTable()];
    await settle();
    await Promise.all(fillings);
    // SP1 is there already and OTHER doesn't begin with SP. The remaining two come by label, not
    // in loaded order, and number 2 stays unused after its deletion.
    expect(table.value!.map(({ label, taxonGroup }) => `${label} ${taxonGroup!.label}`)).toEqual([
      'SORTING_BATCH#1 SP1',
      'SORTING_BATCH#3 SPA',
      'SORTING_BATCH#4 SPB',
    ]);
    // Of the first one, the user has typed it; the last one has two.
    expect(table.value!.map(({ taxonName }) => taxonName?.id)).toEqual([1, 80, undefined]);
  });

  it.each([
    ['does not sort them', [PMFMS[1]]],
    ['asks nothing about them', []],
  ])('are not shown when the program %s, and the table says so', async (_, pmfms) => {
    // Without the sorting there are no parts to make cells for, so `qvPmfm` stays undefined
    // whether the program sends a lone weight or nothing.
    await open([], pmfms);
    expect([table.qvPmfm, table.error]).toEqual([undefined, 'TRIP.BATCH.ERROR.NOT_SORTED']);
  });
});
