/*
 * Tests SendingJournal against a small imitation of a server, the array of trips, and a storage
 * that outlives restarts. The send helper passes the journal a way to find trips by name and a
 * callback that saves the trip before its outcome is decided, so an answer can be lost after the
 * server has saved. Each test then checks that trying again neither doubles a trip nor takes over
 * one of a colleague.
 */
import { TestBed } from '@angular/core/testing';
import { ErrorCodes } from '@core/functions';
import { FakeStorage } from '@core/storage/fake-storage';
import { StorageService } from '@core/storage/storage.service';
import { TAB_LOCKS } from '@core/storage/tab-lock';
import { BUSY_MS, SendingJournal } from './sending-journal';

const NO_ANSWER = { code: ErrorCodes.UNKNOWN_NETWORK_ERROR, message: '' };
const REFUSED = { code: 400, message: '' };

describe('SendingJournal', () => {
  /** Names of the server's trips; the position is the number. */
  let trips: string[];
  // Handed to each new TestBed by restart, so that a new journal finds what the former one has
  // noted.
  let storage: FakeStorage;

  /** What comes after the server has saved the trip. */
  type Outcome = () => unknown;
  // Rejects only when it is called, so no rejected promise exists before a test needs it.
  const fail = (error: unknown) => () => Promise.reject(error);
  const find = async (name: string) => trips.flatMap((trip, id) => (trip === name ? [id] : []));
  function send(name: string, outcome: Outcome = () => undefined): Promise<number> {
    return TestBed.inject(SendingJournal).send('TripVO:-1', name, find, async (twin) => {
      // The number 0 is a valid twin, that of the colleague's trip, hence ?? and not ||. Without a
      // twin the trip is appended.
      const id = twin ?? trips.length;
      trips[id] = name;
      await outcome();
      return id;
    });
  }
  // Imitates closing and opening the application: the services are made anew, the storage stays.
  // With 0 ms, a new try need not wait.
  function restart(busyMs = 0): void {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({
      providers: [
        { provide: StorageService, useValue: storage },
        { provide: TAB_LOCKS, useValue: null },
        { provide: BUSY_MS, useValue: busyMs },
      ],
    });
  }

  beforeEach(() => {
    trips = ['of a colleague'];
    storage = new FakeStorage();
    restart();
  });

  afterEach(() => vi.useRealTimers());

  it('sends once when it is called twice, and lets others wait for the end', async () => {
    // Replaced by the resolver as soon as the trip is saved, so it may be called once there are
    // two trips.
    let answer = () => undefined as void;
    const sendings = [
      send('Brest', () => new Promise<void>((resolve) => (answer = resolve))),
      send('Brest'),
    ];
    let settled = false;
    const waiting = TestBed.inject(SendingJournal)
      .settled('TripVO:-1')
      .then(() => (settled = true));
    await vi.waitFor(() => expect(trips).toHaveLength(2));
    expect(settled).toBe(false);
    answer();
    expect(await Promise.all(sendings)).toEqual([1, 1]);
    await waiting;
  });

  it.each<[string, Outcome]>([
    ['the answer is lost', fail(NO_ANSWER)],
    ['a part of it is refused', fail(REFUSED)],
    ['the application is closed', () => new Promise(() => undefined)],
  ])('finds its record again, changed since, when %s', async (_, outcome) => {
    // Not awaited, since the third outcome never settles; the catch keeps the expected rejections
    // from being reported as unhandled.
    void send('Brest', outcome).catch(() => undefined);
    await vi.waitFor(() => expect(trips).toHaveLength(2));
    // Lets the journal deal with a rejection before it is replaced.
    await new Promise((resolve) => setTimeout(resolve));
    restart();
    // Trip 1 goes from Brest to Lorient although this try is refused, and then to Quimper, without
    // a third trip appearing.
    await expect(send('Lorient', fail(REFUSED))).rejects.toBe(REFUSED);
    restart();
    expect(await send('Quimper')).toBe(1);
    expect(trips).toEqual(['of a colleague', 'Quimper']);
    // Nothing noted about the sending is left once it has succeeded.
    expect([...storage.content.values()]).toEqual([{}]);
  });

  it('sends nothing again while the server can still be busy with it', async () => {
    restart(60_000);
    const journal = TestBed.inject(SendingJournal);
    // Unlike the outcomes of send, this fails without saving anything, so the trips stay as they
    // were.
    const lost = () => Promise.reject(NO_ANSWER);
    await expect(journal.send('TripVO:-1', 'Brest', find, lost)).rejects.toBe(NO_ANSWER);
    restart(60_000);
    await expect(send('Brest')).rejects.toMatchObject({ code: NO_ANSWER.code });
    // What is saved while the list is on its way is not in it.
    const findSlowly = async () => {
      // 61 seconds exceed the busy time of 60, which thus runs out while the list is being read.
      vi.setSystemTime(Date.now() + 61_000);
      return [];
    };
    // The callback would give 0, so the rejection shows that it was not used.
    const sending = TestBed.inject(SendingJournal).send(
      'TripVO:-1',
      'Brest',
      findSlowly,
      async () => 0,
    );
    await expect(sending).rejects.toMatchObject({ code: NO_ANSWER.code });
    // The first try arrives late, and the next one has to find it as number 1.
    trips.push('Brest');
    expect(await send('Brest')).toBe(1);
    expect(trips).toHaveLength(2);
  });

  it('takes no record that was there before for its own', async () => {
    const journal = TestBed.inject(SendingJournal);
    const lost = () => Promise.reject(NO_ANSWER);
    await expect(journal.send('TripVO:-1', 'Brest', find, lost)).rejects.toBe(NO_ANSWER);
    // Renamed since the first try, which never arrived, to what a colleague has recorded.
    const name = 'of a colleague';
    await expect(journal.send('TripVO:-1', name, find, lost)).rejects.toBe(NO_ANSWER);
    // Number 0 would mean that the colleague's trip was overwritten.
    expect(await send(name)).toBe(1);
    expect(trips).toEqual([name, name]);
  });
});
