import { ComponentFixture, TestBed } from '@angular/core/testing';
import { IonContent, ModalController } from '@ionic/angular';
import { AudioProvider } from '@core/device/audio-provider';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import {
  CARAPACE,
  COD,
  DISCARDED,
  individual,
  LANDED,
  LENGTH,
  LOBSTER,
  provideIndividuals,
  QV_PMFM,
  REASON,
  SORTING,
} from './individuals.fixtures';
import { SubBatchesModal } from './sub-batches.modal';

const cod = (rankOrder: number, length: number, source: object = {}) =>
  individual(rankOrder, { measurementValues: { ...LANDED, [LENGTH]: `${length}` }, ...source });

describe('The modal for the individuals of a species', () => {
  const audio = { playBeepConfirm: vi.fn(), playBeepError: vi.fn() };
  let fixture: ComponentFixture<SubBatchesModal>;
  let modal: SubBatchesModal;

  async function open(list: SubBatch[], inputs: Partial<SubBatchesModal> = {}): Promise<void> {
    fixture = TestBed.createComponent(SubBatchesModal);
    modal = fixture.componentInstance;
    Object.assign(modal, {
      programLabel: 'SEA',
      usageMode: 'FIELD',
      qvPmfm: QV_PMFM,
      availableParents: [COD, LOBSTER],
      parentGroup: COD,
      showParentGroup: false,
      showTaxonNameColumn: false,
      showIndividualCount: false,
      availableSubBatches: list,
      ...inputs,
    });
    await settle();
  }

  async function settle(): Promise<void> {
    await fixture.whenStable();
    modal.markAsLoaded();
    await fixture.whenStable();
  }

  function type(id: number, value: unknown): void {
    const control = modal.form!.measurementValuesForm.get(String(id))!;
    control.markAsDirty();
    control.setValue(value);
  }

  const measured = (id: number) => modal.form!.measurementValuesForm.get(String(id))!.value;
  const rowOf = (rankOrder: number) =>
    modal.dataSource!.rows.find(({ currentData }) => currentData.rankOrder === rankOrder)!;
  const shown = () => modal.dataSource!.rows.map(({ currentData }) => currentData.rankOrder);

  async function apply(): Promise<SubBatch[] | undefined> {
    const dismiss = vi.spyOn(TestBed.inject(ModalController), 'dismiss');
    await modal.close();
    return dismiss.mock.lastCall?.[0] as SubBatch[] | undefined;
  }

  beforeEach(() => {
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    TestBed.configureTestingModule({
      providers: [...provideIndividuals(), { provide: AudioProvider, useValue: audio }],
    });
  });

  it('shows one species, and gives back the individuals of all with what was typed last', async () => {
    const uncounted = cod(2, 32, { individualCount: null });
    const lobster = individual(12, {
      parentGroup: LOBSTER,
      measurementValues: { [CARAPACE]: '7' },
    });
    const stored = [cod(1, 31), uncounted, cod(3, 33, { individualCount: 3 }), lobster];
    await open(stored);
    expect(stored.map(({ rankOrder }) => rankOrder)).toEqual([1, 2, 3, 12]);
    expect(shown()).toEqual([2, 1]);
    expect(modal.displayedColumns).not.toContain(String(CARAPACE));
    type(SORTING, QV_PMFM.qualitativeValues![0]);
    type(LENGTH, 41);
    await modal.doSubmitForm();
    expect([shown(), measured(LENGTH), measured(SORTING)?.id]).toEqual([[13, 2, 1], null, 190]);
    type(LENGTH, 42);
    const result = (await apply())!;
    const ranks = result.map(({ rankOrder }) => rankOrder!).toSorted((a, b) => a - b);
    expect(ranks).toEqual([1, 2, 3, 12, 13, 14]);
    expect(result.find(({ rankOrder }) => rankOrder === 14)!.measurementValues).toEqual({
      ...LANDED,
      [LENGTH]: '42',
    });
    expect(result.find(({ rankOrder }) => rankOrder === 12)).toEqual(lobster);
    expect(audio.playBeepConfirm).toHaveBeenCalledTimes(2);
  });

  it('stays open for an invalid entry until it is erased, and shows it to who looks at the list', async () => {
    const scroll = vi.spyOn(IonContent.prototype, 'scrollToTop').mockResolvedValue();
    await open([cod(1, 31)]);
    type(LENGTH, 41);
    expect(await apply()).toBeUndefined();
    expect(TestBed.inject(ModalController).dismiss).not.toHaveBeenCalled();
    expect(audio.playBeepError).toHaveBeenCalledTimes(1);
    expect([modal.form!.error, scroll.mock.calls.length]).toEqual(['COMMON.FORM.HAS_ERROR', 1]);
    type(LENGTH, null);
    await apply();
    expect(TestBed.inject(ModalController).dismiss).toHaveBeenCalledWith();
  });

  it('corrects the chosen individual, then goes on where it was interrupted', async () => {
    const discard = { ...DISCARDED, [REASON]: '7', [LENGTH]: '9' };
    await open([cod(1, 31), individual(2, { measurementValues: discard })]);
    type(SORTING, QV_PMFM.qualitativeValues![0]);
    await modal.correct(rowOf(1));
    await modal.correct(rowOf(2));
    expect([measured(LENGTH), measured(REASON)?.id]).toEqual([9, 7]);
    type(LENGTH, 10);
    await modal.doSubmitForm();
    expect([measured(SORTING)?.id, measured(LENGTH)]).toEqual([190, null]);
    const result = (await apply())!;
    expect(result.map(({ measurementValues }) => measurementValues[LENGTH]).toSorted()).toEqual([
      '10',
      '31',
    ]);
  });

  it('opens the chosen individual, though the length of another one was just erased', async () => {
    await open([cod(1, 45), cod(2, 38)]);
    await modal.correct(rowOf(1));
    type(LENGTH, null);
    await modal.correct(rowOf(2));
    expect(measured(LENGTH)).toBe(38);
    type(LENGTH, 39);
    const lengths = (await apply())!.map(({ measurementValues }) => measurementValues[LENGTH]);
    expect(lengths.toSorted()).toEqual(['39', '45']);
  });

  it('keeps the menu for an individual that was just added, though its highlight ends', async () => {
    await open([cod(1, 31)]);
    type(SORTING, QV_PMFM.qualitativeValues![0]);
    type(LENGTH, 14);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      await modal.doSubmitForm();
      const click = new MouseEvent('click');
      fixture.nativeElement.dispatchEvent(click);
      modal.clickRow(click, rowOf(2));
      vi.advanceTimersByTime(2000);
    } finally {
      vi.useRealTimers();
    }
    await modal.correct();
    expect(measured(LENGTH)).toBe(14);
  });

  it('lists the individuals of another species when that is chosen in the form', async () => {
    const lobster = individual(2, { parentGroup: LOBSTER });
    await open([cod(1, 31), lobster], { showParentGroup: true });
    modal.form!.form.controls['parentGroup'].setValue(LOBSTER as BatchGroup);
    await settle();
    expect(shown()).toEqual([2]);
  });
});
