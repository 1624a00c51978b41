import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Params } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { BehaviorSubject, NEVER, of, Subject } from 'rxjs';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { Operation } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { provideTripPage, TripServiceFixture } from '@trip/pages/trip/trip-page-fixture';
import { OperationService } from '@trip/services/operation.service';
import { OperationPage } from './operation.page';

const toPmfm = (id: number, type: string) =>
  DenormalizedPmfmStrategy.fromObject({ id, type } as never);
const PMFMS: Record<string, DenormalizedPmfmStrategy[]> = {
  OPERATION: [toPmfm(PmfmIds.IS_SAMPLING, 'boolean')],
  SORTING_BATCH_INDIVIDUAL: [toPmfm(92, 'double')],
};

describe('The page of an operation', () => {
  let fixture: ComponentFixture<OperationPage>;
  let tripChanges: Subject<Trip>;

  const save = vi.fn(async (operation: Operation) => operation);
  let answer: string;

  beforeEach(() => {
    answer = 'cancel';
    tripChanges = new Subject();
    save.mockClear();
  });

  async function open(
    operation: Operation | undefined,
    properties = {},
    queryParams: Params = {},
  ): Promise<OperationPage> {
    const service = new TripServiceFixture();
    service.listenChanges = () => tripChanges;
    service.trip = Trip.fromObject({ id: 3, program: { id: 1, label: 'SEA' } });
    TestBed.configureTestingModule({
      providers: [
        provideTripPage({
          service,
          program$: new BehaviorSubject(Program.fromObject({ id: 1, label: 'SEA', properties })),
          loadPmfms: async (_, options) => PMFMS[options!.acquisitionLevel!] ?? [],
          answer: () => answer,
          params: { tripId: '3', operationId: operation?.id ?? 'new' },
          queryParams,
        }),
        { provide: ModalController, useValue: {} },
        {
          provide: OperationService,
          useValue: {
            watchAll: () => of({ data: [] }),
            listenChanges: () => NEVER,
            load: async () => operation,
            computeRankOrder: async () => 1,
            save,
          },
        },
      ],
    });
    fixture = TestBed.createComponent(OperationPage);
    fixture.detectChanges();
    const page = fixture.componentInstance;
    await vi.waitFor(() => expect(page.loading).toBe(false));
    await vi.waitFor(() => expect(page.measurementsForm.$pmfms.value).toHaveLength(1));
    return page;
  }

  const sample = ({ measurementsForm }: OperationPage, isSampling: boolean) =>
    measurementsForm.form.patchValue({ [PmfmIds.IS_SAMPLING]: isSampling });

  it('begins with the species of the program, once, as soon as the catch is to be sorted', async () => {
    const page = await open(undefined, { 'brenthal.trip.operation.batch.autoFill': 'true' });
    const autoFill = vi.spyOn(page.batchTree, 'autoFill').mockResolvedValue();
    sample(page, false);
    expect(autoFill).not.toHaveBeenCalled();
    sample(page, true);
    sample(page, false);
    sample(page, true);
    expect(autoFill).toHaveBeenCalledTimes(1);
  });

  it('shows the individuals when the address names their tab', async () => {
    const page = await open(undefined, {}, { tab: '1', subtab: '1' });
    sample(page, true);
    await fixture.whenStable();
    expect(page.batchTree.selectedTabIndex).toBe(1);
  });

  it('removes what is recorded only by an answer of now, and once that is confirmed', async () => {
    const page = await open(
      Operation.fromObject({
        id: 5,
        tripId: 3,
        measurements: [{ id: 1, pmfmId: PmfmIds.IS_SAMPLING, numericalValue: 0 }],
        catchBatch: { label: 'CATCH_BATCH', children: [{ label: 'SORTING_BATCH#1' }] },
        samples: [{ label: 'SURVIVAL_TEST#1' }],
      } as never),
    );
    // Gear, times and places.
    vi.spyOn(page.opeForm, 'invalid', 'get').mockReturnValue(false);
    const saved = async () => {
      page.markAsDirty();
      expect(await page.save()).toBe(true);
      const { catchBatch, samples } = save.mock.lastCall![0];
      return [catchBatch?.children.length, samples.length];
    };
    const isSampling = () => page.measurementsForm.form.value[PmfmIds.IS_SAMPLING];
    const shown = () => [page.showBatchTables, page.showSampleTables];

    expect([shown(), await saved()]).toEqual([
      [true, true],
      [1, 1],
    ]);
    page.measurementsForm.form.markAllAsDirty();
    sample(page, true);
    await vi.waitFor(() => expect(isSampling()).toBe(false));
    expect(page.dirty).toBe(false);
    expect(await saved()).toEqual([1, 1]);
    answer = 'confirm';
    sample(page, true);
    await vi.waitFor(() => expect(shown()).toEqual([true, false]));
    expect(await saved()).toEqual([1, 0]);
    sample(page, false);
    await vi.waitFor(() => expect(shown()).toEqual([false, false]));
    expect(await saved()).toEqual([0, 0]);
  });

  it('is closed as long as its trip is validated, and still shows what was typed', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const page = await open(undefined);
    page.form.patchValue({ comments: 'Calm sea' });
    page.form.markAsDirty();
    tripChanges.next(Trip.fromObject({ id: 3, validationDate: '2026-05-04T12:00:00.000Z' }));
    page.enable();
    expect([page.enabled, page.error]).toEqual([false, 'TRIP.ERROR.VALIDATED']);
    expect(page.form.getRawValue().comments).toBe('Calm sea');
    tripChanges.next(Trip.fromObject({ id: 3 }));
    expect([page.enabled, page.error, page.dirty]).toEqual([true, null, true]);
  });
});
