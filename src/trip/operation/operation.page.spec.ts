import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Params, Router } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { BehaviorSubject, of, Subject } from 'rxjs';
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
  let operationChanges: Subject<Operation>;
  let trips: TripServiceFixture;

  const save = vi.fn(async (operation: Operation) => operation);
  /** As others have changed it since it was opened. */
  let stored: Operation | undefined;
  let answer: string;
  /** The gear for which each level was last asked. */
  const gearsAsked = new Map<string, number | undefined>();

  beforeEach(() => {
    gearsAsked.clear();
    answer = 'cancel';
    stored = undefined;
    tripChanges = new Subject();
    operationChanges = new Subject();
    save.mockClear();
  });

  async function open(
    operation: Operation | undefined,
    properties = {},
    queryParams: Params = {},
  ): Promise<OperationPage> {
    const service = (trips = new TripServiceFixture());
    service.listenChanges = () => tripChanges;
    service.trip = Trip.fromObject({ id: 3, program: { id: 1, label: 'SEA' } });
    TestBed.configureTestingModule({
      providers: [
        provideTripPage({
          service,
          program$: new BehaviorSubject(Program.fromObject({ id: 1, label: 'SEA', properties })),
          loadPmfms: async (_, options) => {
            gearsAsked.set(options!.acquisitionLevel!, options!.gearId ?? undefined);
            return PMFMS[options!.acquisitionLevel!] ?? [];
          },
          answer: () => answer,
          params: { tripId: '3', operationId: operation?.id ?? 'new' },
          queryParams,
        }),
        { provide: ModalController, useValue: {} },
        {
          provide: OperationService,
          useValue: {
            watchAll: () => of({ data: [] }),
            listenChanges: () => operationChanges,
            load: async () => (stored ??= operation),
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

  it('asks everywhere for what is measured with its gear, also once another one is chosen', async () => {
    const gearOf = (id: number) => ({ id: 10 + id, rankOrder: id, gear: { id, label: `G${id}` } });
    const operation = { id: 5, tripId: 3, physicalGear: gearOf(1) };
    const page = await open(Operation.fromObject(operation as never));
    const isAsked = async (gearId: number) =>
      vi.waitFor(() =>
        expect(Object.fromEntries(gearsAsked)).toEqual({
          OPERATION: gearId,
          CATCH_BATCH: gearId,
          SORTING_BATCH: gearId,
          SORTING_BATCH_INDIVIDUAL: gearId,
          SURVIVAL_TEST: gearId,
          INDIVIDUAL_MONITORING: gearId,
          INDIVIDUAL_RELEASE: gearId,
        }),
      );
    await isAsked(1);
    page.form.controls['physicalGear'].setValue(gearOf(2));
    fixture.detectChanges();
    await isAsked(2);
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

  it('puts the former answer back, also when it was erased first', async () => {
    const page = await open(
      Operation.fromObject({
        id: 5,
        tripId: 3,
        measurements: [{ id: 1, pmfmId: PmfmIds.IS_SAMPLING, numericalValue: 1 }],
        catchBatch: { label: 'CATCH_BATCH', children: [{ label: 'SORTING_BATCH#1' }] },
      } as never),
    );
    const control = page.measurementsForm.form.controls[PmfmIds.IS_SAMPLING];
    await vi.waitFor(() => expect(control.value).toBe(true));
    control.markAsDirty();
    control.setValue(null);
    control.setValue(false);
    await vi.waitFor(() => expect(control.value).toBe(true));
  });

  it.each([
    { change: 'is new', id: undefined, end: {}, reopened: 1 },
    { change: 'has lost its end', id: 5, end: {}, reopened: 1 },
    { change: 'is whole', id: 5, end: { latitude: 47, longitude: -4 }, reopened: 0 },
  ])(
    'has a completed trip completed again, once, when an operation $change',
    async ({ id, end, reopened }) => {
      const endDateTime = '2026-05-04T10:00:00Z';
      const operation = {
        id,
        tripId: 3,
        endDateTime,
        endPosition: { ...end, dateTime: endDateTime },
      };
      const page = await open(id ? Operation.fromObject(operation as never) : undefined);
      vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
      Object.assign(page.trip!, { synchronizationStatus: 'READY_TO_SYNC' });
      trips.save.mockImplementation(async (trip) =>
        Object.assign(trip.clone(), { id: 3, synchronizationStatus: 'DIRTY' }),
      );
      vi.spyOn(page.opeForm, 'invalid', 'get').mockReturnValue(false);
      save.mockImplementationOnce(async (saved) => Object.assign(saved, { id: saved.id ?? 7 }));
      for (const comments of ['first', 'second']) {
        page.form.patchValue({ comments });
        page.markAsDirty();
        expect(await page.save()).toBe(true);
      }
      expect(trips.save).toHaveBeenCalledTimes(reopened);
    },
  );

  it('offers a gear that a colleague adds to the trip, and shows it when he has chosen it here', async () => {
    const gear = { id: 2, rankOrder: 1, gear: { id: 10, label: 'OTB' } };
    const toOperation = (day: number, others = {}) =>
      Operation.fromObject({ id: 5, tripId: 3, updateDate: `2026-05-0${day}`, ...others } as never);
    const page = await open(toOperation(4));
    trips.trip = Trip.fromObject({
      id: 3,
      program: { id: 1, label: 'SEA' },
      gears: [gear],
    } as never);
    tripChanges.next(trips.trip!);
    await vi.waitFor(() => expect(page.opeForm.trip?.gears).toMatchObject([gear]));

    stored = toOperation(5, { physicalGear: gear });
    await vi.waitFor(() => expect(operationChanges.observed).toBe(true));
    operationChanges.next(stored!);
    await vi.waitFor(() => expect(page.form.value.physicalGear).toMatchObject(gear));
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
