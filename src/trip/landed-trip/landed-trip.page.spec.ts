import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Params, Router } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { EMPTY, Subject } from 'rxjs';
import { sleep } from '@core/functions';
import { EntitySource } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import {
  provideTripPage,
  TripPageOptions,
  TripServiceFixture,
} from '@trip/pages/trip/trip-page-fixture';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { LANDING_HAS_TRIP } from '@trip/services/trip.service';
import { LandedTripPage } from './landed-trip.page';

const PORT = { id: 14, label: 'FRDRZ', name: 'Douarnenez' };
const [TRAWL, NET] = [1, 2].map((id) => ({
  id,
  rankOrderOnPeriod: id,
  metier: { id, label: `M${id}` },
  physicalGear: { id: 10 + id, rankOrder: id, gear: { id: 4 } },
}));
const TRIP = {
  id: 3,
  program: { id: 1, label: 'LANDED' },
  observedLocationId: 6,
  vesselSnapshot: { id: 5, name: 'Nordet' },
  departureDateTime: '2026-05-01T06:00:00.000Z',
  departureLocation: PORT,
  returnDateTime: '2026-05-03T18:00:00.000Z',
  returnLocation: PORT,
  gears: [TRAWL.physicalGear, NET.physicalGear],
  measurements: [
    { id: 70, pmfmId: 7, numericalValue: 5, rankOrder: 3 },
    { id: 71, pmfmId: 50, numericalValue: 480, rankOrder: 1 },
  ],
  fishingArea: { id: 6, location: { id: 60 } },
  sale: { id: 8, startDateTime: '2026-05-03T20:00:00.000Z' },
  operationGroups: [
    {
      ...TRAWL,
      products: [{ id: 20, rankOrder: 1, taxonGroup: { id: 3 }, weight: 40, saleProducts: [{}] }],
      packets: [{ id: 30, rankOrder: 1, number: 4, weight: 9, composition: [{}] }],
    },
    { ...NET, products: [{ id: 21, rankOrder: 2, taxonGroup: { id: 3 }, weight: 7 }] },
  ],
} as unknown as EntitySource<Trip>;

const BAIT_COST = { id: 90, label: 'BAIT_COST', type: 'double', isMandatory: true };
const withMandatoryBait: TripPageOptions['loadPmfms'] = async (_program, options) =>
  options?.acquisitionLevel === 'BAIT_EXPENSE'
    ? [DenormalizedPmfmStrategy.fromObject(BAIT_COST as never)]
    : [];

describe('The page of a landed trip', () => {
  let service: TripServiceFixture;
  let fixture: ComponentFixture<LandedTripPage>;
  let portChanges: Subject<object>;

  async function open(
    trip: EntitySource<Trip> | undefined,
    options: Partial<TripPageOptions> = {},
    port: object = {},
  ): Promise<LandedTripPage> {
    service.trip = Trip.fromObject(trip);
    TestBed.configureTestingModule({
      providers: [
        provideTripPage({
          service,
          program$: EMPTY,
          loadPmfms: async () => [],
          answer: () => 'confirm',
          params: { observedLocationId: '6', tripId: trip?.id ?? 'new' },
          ...options,
        }),
        { provide: ModalController, useValue: {} },
        {
          provide: ObservedLocationService,
          useValue: {
            load: async (id: number) => ObservedLocation.fromObject({ id, ...port }),
            listenChanges: () => portChanges,
          },
        },
      ],
    });
    fixture = TestBed.createComponent(LandedTripPage);
    vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    fixture.detectChanges();
    await settle();
    return fixture.componentInstance;
  }

  const settle = async () => {
    await sleep(10);
    await fixture.whenStable();
  };
  const comment = (page: LandedTripPage) => {
    page.form.patchValue({ comments: 'Calm sea' });
    page.form.markAsDirty();
  };
  const catchOf = ({ operationGroups }: Trip) =>
    operationGroups.map(({ metier, products, packets }) => [
      metier!.label,
      ...[...products, ...packets].map(({ id }) => id),
    ]);

  beforeEach(() => {
    service = new TripServiceFixture();
    portChanges = new Subject();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  it.each([
    ['nothing is measured', async () => []],
    ['it is not known what is measured', () => Promise.reject(new Error('LOST'))],
    [
      'its only measure is shown',
      async () => [DenormalizedPmfmStrategy.fromObject({ id: 7, type: 'integer' } as never)],
    ],
  ])('changes nothing but the comment when %s', async (_, loadPmfms) => {
    const page = await open(TRIP, { loadPmfms });
    const { measurements, operationGroups, gears, sale, fishingArea } =
      Trip.fromObject(TRIP).asObject();
    comment(page);
    expect(await page.save()).toBe(true);
    const [saved, parts] = service.save.mock.calls[0];
    expect(saved.asObject()).toMatchObject({
      comments: 'Calm sea',
      ...{ measurements, operationGroups, gears, sale, fishingArea },
    });
    expect(parts).toMatchObject({ withLanding: true, withOperationGroup: false });
  });

  it.each([
    ['began where the trip ended', '2026-05-03T18:00:00.000Z', '2026-05-04T18:00:00.000Z'],
    ['had a date of its own', '2026-05-03T20:00:00.000Z', '2026-05-03T20:00:00.000Z'],
  ])('corrects the date of a sale that %s', async (_, startDateTime, expected) => {
    const page = await open({ ...TRIP, sale: { id: 8, startDateTime } } as never);
    page.tripForm.form.controls['returnDateTime'].setValue('2026-05-04T18:00:00.000Z');
    page.markAsDirty();
    expect(await page.save()).toBe(true);
    expect(service.save.mock.calls[0][0].sale!.startDateTime!.toISOString()).toBe(expected);
  });

  it.each([
    ['theirs', [], 44],
    ['another', [{ landing: undefined }], undefined],
  ])(
    'lets the user choose when its landing has a trip by now: %s',
    async (answer, saved, opened) => {
      const page = await open(TRIP, { answer: () => answer });
      page.data!.landing = Landing.fromObject({ id: 9 } as EntitySource<Landing>);
      const navigate = vi.spyOn(TestBed.inject(Router), 'navigate');
      navigate.mockClear();
      service.save.mockRejectedValueOnce(LANDING_HAS_TRIP);
      comment(page);
      expect(await page.save()).toBe(false);
      await settle();
      const [, ...again] = service.save.mock.calls;
      expect(again.map(([{ landing }]) => ({ landing: landing?.id }))).toEqual(saved);
      expect(service.giveWay.mock.calls.map(([{ comments }]) => comments)).toEqual(
        opened ? ['Calm sea'] : [],
      );
      expect(navigate.mock.calls.flatMap(([path]) => path)).toEqual(
        opened ? [`/observations/6/trip/${opened}`] : [],
      );
    },
  );

  it('says why a trip of the device could not be sent, and sends it when its user keeps it', async () => {
    const page = await open({ ...TRIP, id: -3 }, { answer: () => 'another' });
    const [terminate, synchronize] = (['terminate', 'synchronize'] as const).map((step) =>
      vi.spyOn(page.qualityForm, step).mockResolvedValue(true),
    );
    const { message } = LANDING_HAS_TRIP;
    page.setError({ message: 'ERROR.SYNCHRONIZE_ENTITY_ERROR', details: message });
    expect(page.error).toBe(message);
    await vi.waitFor(() => expect(synchronize).toHaveBeenCalledOnce());
    expect(service.save).toHaveBeenCalledBefore(terminate);
  });

  it('keeps the catch with an effort whose metier is corrected, also when the first save fails', async () => {
    const page = await open(TRIP);
    const { operationGroupTable: table } = page;
    const { dataSource } = table;
    await vi.waitFor(() => expect(table.clickRow(undefined, dataSource!.rows[0])).toBe(true));
    await fixture.whenStable();
    const { metier } = dataSource!.rows[0].validator!.controls;
    metier.clearAsyncValidators();
    metier.setValue({ id: 9, label: 'M9' });
    metier.markAsDirty();
    service.save.mockRejectedValueOnce({ code: 1, message: 'REFUSED' });
    expect([await page.save(), await page.save()]).toEqual([false, true]);
    for (const [saved, parts] of service.save.mock.calls) {
      expect(catchOf(saved)).toEqual([
        ['M9', 20, 30],
        ['M2', 21],
      ]);
      expect(parts).toMatchObject({ withOperationGroup: true });
    }
  });

  it.each([
    ['confirm', [['M2', 21]]],
    [
      'cancel',
      [
        ['M1', 20, 30],
        ['M2', 21],
      ],
    ],
  ])('asks before an effort is deleted with its catch: %s', async (role, expected) => {
    const questions: string[] = [];
    const answer = (question: string) => {
      questions.push(question);
      return role;
    };
    const page = await open(TRIP, { answer });
    const { operationGroupTable: table } = page;
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(2));
    table.selection.select(table.dataSource!.rows[0]);
    await vi.waitFor(() => expect(table.loading).toBe(false));
    await table.deleteSelection();
    comment(page);
    await page.save();
    expect(questions).toEqual(['TRIP.LANDED_CATCH.CONFIRM_DELETE_OPERATION_GROUP']);
    expect(catchOf(service.save.mock.calls[0][0])).toEqual(expected);
  });

  it.each([
    ['looked at one of its products', 0, true],
    ['left one of its products open', 0, false],
    ['looked at a product of another one', 1, true],
  ])('deletes an effort with its catch after the user has %s', async (_, index, isClosed) => {
    const page = await open(TRIP);
    const { landedCatch, operationGroupTable: table } = page;
    const { productsTable } = landedCatch;
    const rows = () => productsTable.dataSource!.rows;
    await vi.waitFor(() => expect(rows()).toHaveLength(2));
    await vi.waitFor(() => expect(productsTable.clickRow(undefined, rows()[index])).toBe(true));
    if (isClosed) expect(productsTable.confirmEditCreate()).toBe(true);
    table.selection.select(table.dataSource!.rows[0]);
    await vi.waitFor(() => expect(table.loading).toBe(false));
    expect(await table.deleteSelection()).toBe(1);
    await settle();
    expect(rows().map(({ currentData }) => currentData.id)).toEqual([21]);
    comment(page);
    expect(await page.save()).toBe(true);
    expect(catchOf(service.save.mock.calls[0][0])).toEqual([['M2', 21]]);
  });

  it('deletes no catch while its effort stays', async () => {
    const page = await open(TRIP, { answer: () => 'abort' });
    const { operationGroupTable: table } = page;
    const { dataSource, selection } = table;
    await vi.waitFor(() => expect(table.clickRow(undefined, dataSource!.rows[1])).toBe(true));
    await fixture.whenStable();
    const [trawl, net] = dataSource!.rows;
    net.validator!.markAsDirty();
    net.validator!.controls['metier'].setValue(null);
    selection.select(trawl);
    await vi.waitFor(() => expect(table.loading).toBe(false));
    // The other effort is wrong, and has to be put right first.
    expect(await table.deleteSelection()).toBe(0);
    await table.cancelOrDelete(undefined, net);
    comment(page);
    expect(await page.save()).toBe(true);
    expect(catchOf(service.save.mock.calls[0][0])).toEqual([
      ['M1', 20, 30],
      ['M2', 21],
    ]);
  });

  it('asks for a finished product only where its own effort goes', async () => {
    const [trawl] = TRIP.operationGroups!;
    const page = await open({ ...TRIP, operationGroups: [trawl, NET] } as typeof TRIP);
    const { landedCatch, operationGroupTable: table } = page;
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(2));
    const product = await landedCatch.productsTable.addRowToTable();
    product.validator!.patchValue({ parent: landedCatch.$operationGroups.value[0], weight: 1 });
    product.validator!.markAsDirty();
    const remove = async (index: number) => {
      table.selection.select(table.dataSource!.rows[index]);
      await vi.waitFor(() => expect(table.loading).toBe(false));
      return table.deleteSelection();
    };
    expect(await remove(1)).toBe(1);
    expect([page.selectedTabIndex, product.editing, product.validator!.value.weight]).toEqual([
      0,
      true,
      1,
    ]);
    expect(await remove(0)).toBe(0);
    expect(page.selectedTabIndex).toBe(2);
  });

  it('gives the catch of an effort that was dropped unsaved to no other one', async () => {
    const page = await open(TRIP, { answer: () => 'abort' });
    const { landedCatch, operationGroupTable: table } = page;
    const addEffort = async () => {
      const row = await table.addRowToTable();
      await settle();
      const { metier, physicalGear } = row.validator!.controls;
      metier.clearAsyncValidators();
      metier.setValue({ id: 9, label: 'M9' });
      physicalGear.setValue({ gear: { id: 4 } });
      row.validator!.markAsDirty();
      expect(table.confirmEditCreate()).toBe(true);
    };
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(2));
    await addEffort();
    const product = await landedCatch.productsTable.addRowToTable();
    const [, , parent] = landedCatch.$operationGroups.value;
    product.validator!.patchValue({ parent, taxonGroup: { id: 3, label: 'COD' }, weight: 1 });
    product.validator!.markAsDirty();
    expect(landedCatch.productsTable.confirmEditCreate()).toBe(true);

    await table.refresh();
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(2));
    await addEffort();
    expect(landedCatch.$operationGroups.value.map((group) => group.rankOrderOnPeriod)).toEqual([
      1, 2, 4,
    ]);
    const { rows } = landedCatch.productsTable.dataSource!;
    expect(rows.map(({ validator }) => validator!.value.parent?.id)).toEqual([1, 2, undefined]);
    expect(await page.save()).toBe(false);
    expect(page.error).toContain('NO_OPERATION_GROUP');
  });

  it('leads to the expenses that are missing', async () => {
    const page = await open(TRIP, { loadPmfms: withMandatoryBait });
    comment(page);
    expect(await page.save()).toBe(false);
    expect([page.selectedTabIndex, page.expenseForm.selectedTabIndex]).toEqual([3, 2]);
  });

  it('leads back to its observed location, also when that was sent since the page got its address', async () => {
    const page = await open(TRIP, { params: { observedLocationId: '-2', tripId: '3' } });
    expect(page.defaultBackHref).toBe('/observations/6?tab=1');
  });

  it.each([
    ['stored', TRIP],
    ['new', undefined],
  ])(
    'closes a %s trip, and says why, while its observed location is validated',
    async (_, trip) => {
      const page = await open(trip, {}, { validationDate: '2026-05-04T08:00:00.000Z' });
      const isOpen = () => [page.enabled, page.form.enabled, page.operationGroupTable.enabled];
      expect(isOpen()).toEqual([false, false, false]);
      expect(page.error).toBe('TRIP.ERROR.PARENT_VALIDATED');
      portChanges.next({ validationDate: undefined });
      expect(isOpen()).toEqual([true, true, true]);
      expect(page.error).toBeNull();
    },
  );

  const port = { program: { id: 1, label: 'LANDED' }, location: PORT, observers: [{ id: 2 }] };
  it('asks for expenses only once their tab is open: not before the first save', async () => {
    const page = await open(
      undefined,
      { queryParams: { vessel: '5' }, loadPmfms: withMandatoryBait },
      port,
    );
    const { departureDateTime, returnDateTime } = TRIP;
    page.form.patchValue({ departureDateTime, returnDateTime, metiers: [TRAWL.metier] });
    page.form.markAsDirty();
    expect(await page.save()).toBe(true);
    expect(page.expenseForm.invalid).toBe(true);
  });

  it.each<[string, Params, object]>([
    [
      'of a landing',
      { vessel: '5', landing: '7' },
      { vesselSnapshot: { id: 5 }, landing: { id: 7 } },
    ],
    ['of no landing yet', { rankOrder: '4' }, { landing: { rankOrderOnVessel: 4 } }],
    [
      'of a landing that waits on the device',
      { landing: '-7' },
      { landing: { id: -7 }, synchronizationStatus: 'DIRTY' },
    ],
  ])('begins a trip %s with what is known in the port', async (_, queryParams, expected) => {
    const page = await open(undefined, { queryParams }, port);
    expect(page.data).toMatchObject({
      observedLocationId: 6,
      program: port.program,
      departureLocation: PORT,
      returnLocation: PORT,
      observers: port.observers,
      ...expected,
    });
    const { program, vesselSnapshot } = page.form.controls;
    expect([program.enabled, vesselSnapshot.enabled]).toEqual([false, !queryParams['vessel']]);
  });
});
