import { ComponentFixture, TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { BehaviorSubject, NEVER, of, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ServerErrorCodes, sleep } from '@core/functions';
import { EntitySource } from '@core/model';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { Program } from '@referential/model/program';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Trip } from '@trip/model/trip';
import { OperationService } from '@trip/services/operation.service';
import { provideTripPage, TripServiceFixture } from './trip-page-fixture';
import { TripPage } from './trip.page';

const PORT = { id: 14, label: 'FRDRZ' };
const GEAR = { id: 9, rankOrder: 1, gear: { id: 4, label: 'OTB' }, comments: 'old' };
const toTrip = (day: number, others: object = {}) =>
  Trip.fromObject({
    id: 3,
    updateDate: `2026-05-0${day}T12:00:00.000Z`,
    controlDate: '2026-05-04T12:00:00.000Z',
    program: { id: 1, label: 'SEA' },
    vesselSnapshot: { id: 5 },
    departureDateTime: '2026-05-01T06:00:00.000Z',
    departureLocation: PORT,
    returnDateTime: '2026-05-03T18:00:00.000Z',
    returnLocation: PORT,
    observers: [{ id: 2 }],
    gears: [GEAR],
    ...others,
  } as unknown as EntitySource<Trip>)!;

describe('The page of a trip that others change', () => {
  const changes = new Subject<Trip>();
  let service: TripServiceFixture;
  let fixture: ComponentFixture<TripPage>;
  let page: TripPage;
  const questions: string[] = [];
  let answer: string;
  /** What the open modal shows, and closes it with another value. */
  let shown: PhysicalGear | undefined;
  let close: (data: unknown) => void;
  let topModal: unknown;

  const modals = {
    getTop: async () => topModal,
    create: async (options: { componentProps: { value: PhysicalGear } }) => {
      shown = options.componentProps.value;
      const closed = new Promise((resolve) => (close = (data) => resolve({ data })));
      void closed.then(() => (topModal = undefined));
      return (topModal = { present: async () => undefined, onDidDismiss: () => closed });
    },
  };

  const settle = async () => {
    await sleep(20);
    await fixture.whenStable();
  };
  /** A colleague has saved the trip, and the server tells it. */
  async function change(latest: Trip): Promise<void> {
    service.trip = latest;
    changes.next(latest);
    await settle();
  }

  const card = (): EntityQualityForm<Trip> =>
    fixture.debugElement.query(
      ({ componentInstance }) => componentInstance instanceof EntityQualityForm,
    ).componentInstance;

  beforeEach(async () => {
    for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
    shown = topModal = undefined;
    questions.length = 0;
    answer = 'confirm';
    service = new TripServiceFixture();
    service.listenChanges = () => changes;
    service.trip = toTrip(4);
    const watchNone = () => of({ data: [], total: 0 });
    const account = { onLogin: NEVER, isSupervisor: () => true, isAdmin: () => false };
    TestBed.configureTestingModule({
      providers: [
        provideTripPage({
          service,
          program$: new BehaviorSubject(
            Program.fromObject({ id: 1, label: 'SEA', name: 'At sea' }),
          ),
          loadPmfms: async () => [],
          answer: (question) => {
            questions.push(question);
            return answer;
          },
          params: { tripId: 3 },
        }),
        {
          provide: OperationService,
          useValue: { watchAllByTrip: watchNone, watchAll: watchNone },
        },
        { provide: ModalController, useValue: modals },
        { provide: AccountService, useValue: account },
      ],
    });
    fixture = TestBed.createComponent(TripPage);
    fixture.detectChanges();
    page = fixture.componentInstance;
    await vi.waitFor(() => expect(page.loading).toBe(false));
    await vi.waitFor(() => expect(page.physicalGearsTable.dataSource!.rows).toHaveLength(1));
    await vi.waitFor(() => expect(changes.observed).toBe(true));
  });

  it('keeps its date while a gear is open in its modal, so that the correction of a colleague is not undone', async () => {
    const { physicalGearsTable: table } = page;
    table.clickRow(undefined, table.dataSource!.rows[0]);
    await vi.waitFor(() => expect(shown).toBeDefined());
    await change(toTrip(5, { gears: [{ ...GEAR, comments: 'theirs' }] }));
    close(Object.assign(shown!.clone(), { rankOrder: 2 }));
    await vi.waitFor(() => expect(page.dirty).toBe(true));
    await page.save();
    const { updateDate, gears } = service.save.mock.lastCall![0];
    // With the former date, the server refuses what was typed upon the former state.
    const isRefused = updateDate!.isBefore(toTrip(5).updateDate);
    expect(isRefused || gears![0].comments === 'theirs').toBe(true);
  });

  it('shows the last of two changes that follow each other quickly', async () => {
    service.load.mockImplementation(async () => {
      const answer = service.trip;
      await sleep(50);
      return answer;
    });
    await change(toTrip(5, { comments: 'first' }));
    await change(toTrip(6, { comments: 'second' }));
    await vi.waitFor(() => expect(page.form.value.comments).toBe('second'));
  });

  it('is saved again when the trip of the server differs in nothing but dates and state', async () => {
    const type = (comments: string) => {
      page.form.patchValue({ comments });
      page.form.markAsDirty();
    };
    service.save.mockImplementation(async (trip) => {
      const isOld = trip.updateDate!.isBefore(service.trip!.updateDate);
      if (isOld) throw { code: ServerErrorCodes.BAD_UPDATE_DATE, message: 'BAD_UPDATE_DATE' };
      return (service.trip = Object.assign(trip.clone(), {
        id: 3,
        updateDate: trip.updateDate!.add(1, 'hour'),
      }));
    });
    type('mine');
    // A colleague has completed it.
    service.trip = toTrip(5, { controlDate: '2026-05-05T12:00:00.000Z' });
    expect([await page.save(), service.trip.comments]).toEqual([true, 'mine']);
    type('mine, too');
    service.trip = toTrip(8, { comments: 'mine' });
    expect([await page.save(), service.trip.comments]).toEqual([true, 'mine, too']);
    type('mine again');
    service.trip = toTrip(9, { comments: 'theirs' });
    expect([await page.save(), service.trip.comments]).toEqual([false, 'theirs']);
  });

  it('says that the trip was deleted, also after it was saved all the same', async () => {
    changes.next(null as unknown as Trip);
    await settle();
    expect(page.error).toBe('ERROR.DATA_DELETED');
    page.form.patchValue({ comments: 'typed' });
    page.form.markAsDirty();
    await page.save();
    expect(page.error).toBe('ERROR.DATA_DELETED');
  });

  it('keeps what was typed when a validation is taken back', async () => {
    page.form.patchValue({ comments: 'typed' });
    page.form.markAsDirty();
    const validationDate = '2026-05-05T12:00:00.000Z';
    await change(toTrip(5, { validationDate }));
    expect([page.enabled, page.error]).toEqual([false, 'TRIP.ERROR.VALIDATED']);
    service.unvalidate.mockImplementation(async (trip: Trip) => {
      trip.fromObject(toTrip(6).asObject() as unknown as EntitySource<Trip>);
      return trip;
    });
    await card().unvalidate();
    await settle();
    expect([page.enabled, page.form.value.comments]).toEqual([true, 'typed']);
  });

  it('asks before it takes back the validation of a qualified trip, whose quality is lost then', async () => {
    const date = '2026-05-05T12:00:00.000Z';
    await change(toTrip(5, { validationDate: date, qualificationDate: date, qualityFlagId: 3 }));
    answer = 'cancel';
    await card().unvalidate();
    expect([questions.length, service.unvalidate.mock.calls.length]).toEqual([1, 0]);
  });

  it('offers no save once it is validated, nor to who leaves it', async () => {
    page.form.patchValue({ comments: 'typed' });
    page.form.markAsDirty();
    expect(page.canSave).toBe(true);
    await change(toTrip(5, { validationDate: '2026-05-05T12:00:00.000Z' }));
    expect(page.canSave).toBe(false);
    await page.confirmLeave();
    expect(questions).toHaveLength(1);
    expect(questions).not.toContain('CONFIRM.SAVE_BEFORE_CLOSE');
  });
});
