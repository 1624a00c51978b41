/*
 * Drives a running peer through its GraphQL interface as two logged-in clients, an ordinary user
 * and a supervisor. The tests save trips, operations, landings and calendar rows, then read them
 * back, or compare the code of a refused request with the expected one. Peer and clients are
 * shared by the whole run, and a reset goes out before each test, so a test should count on no
 * record that another one saved. Some ids, such as observed location 1 or vessel 5, are used
 * without being created here, so the expectations depend on the peer's test data.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { PmfmIds } from '../src/core/model/model-constants';
import { startPeer, type RunningPeer } from './server';
import { TestClient } from './test-client';

/**
 * Any field besides the two named reads as never, which fits every parameter, so answers can be
 * passed on without casts. Nothing of this is checked at run time.
 */
type Item = Record<string, never> & { id: number; updateDate: string };

/**
 * Holds updateDate because a later save has to send it back, and returnDateTime because a test
 * reads whether it was emptied.
 */
const TRIP = `id updateDate controlDate validationDate comments returnDateTime vesselSnapshot { id name }
  gears { id rankOrder gear { id label } } sale { id saleType { id } } landing { id }`;
/**
 * The options are nullable, so a call that sends nothing but a trip is valid, too.
 */
const SAVE_TRIP = `mutation ($trip: TripVOInput!, $options: TripSaveOptionsInput) {
  saveTrip(trip: $trip, options: $options) { ${TRIP} }
}`;
/**
 * Sorted by start, so index 0 is the earliest operation. Batches and samples come as flat lists
 * whose parentId tells the tree.
 */
const OPERATIONS = `query ($tripId: Int, $size: Int) {
  operations(filter: { tripId: $tripId }, size: $size, sortBy: "startDateTime") {
    id updateDate physicalGearId physicalGear { id rankOrder } measurements { id pmfmId }
    batches { id parentId label } samples { id parentId label }
  }
}`;

let peer: RunningPeer;
let user: TestClient;
let supervisor: TestClient;

// The logins need the address of the peer, so it has to be started first.
beforeAll(async () => {
  peer = await startPeer({ test: true });
  user = await TestClient.login(peer.url, 'user@example.org');
  supervisor = await TestClient.login(peer.url, 'supervisor@example.org');
});
// The promise is returned, so the test starts only after the reset was answered.
beforeEach(() => user.test('reset'));
afterAll(() => peer.close());

/**
 * Tests spread this into a new object and never change it. Both gears have the same gear id, so
 * rankOrder alone tells them apart.
 */
const newTrip = {
  program: { id: 1 },
  vesselSnapshot: { id: 2, name: 'Bag Ruz' },
  departureDateTime: '2026-09-01T04:00:00.000Z',
  returnDateTime: '2026-09-03T04:00:00.000Z',
  departureLocation: { id: 30 },
  gears: [
    { rankOrder: 1, gear: { id: 1 } },
    { rankOrder: 2, gear: { id: 1 } },
  ],
};

/**
 * One number sets both the hour and the gear: operation(2) starts at 02:00 and names the gear of
 * rank 2. It has to be a single digit, as 10 would give "T010:00". Batches and samples are sent as
 * trees without ids, so the links between them can only come from the peer.
 */
function operation(rankOrder: number) {
  return {
    startDateTime: `2026-09-01T0${rankOrder}:00:00.000Z`,
    physicalGear: { rankOrder, gear: { id: 1 } },
    catchBatch: {
      label: 'CATCH_BATCH',
      children: [{ label: 'SORTING_BATCH#1', measurementValues: { 2: '12.5' } }],
    },
    samples: [{ label: 'SURVIVAL_TEST#1', children: [{ label: 'INDIVIDUAL_RELEASE#1' }] }],
  };
}

/**
 * Gives 0 for an accepted request, so tests can expect success in the same way as a refusal. The
 * first error must carry the JSON text that codedError writes. Any other message, such as that of
 * a query that doesn't fit the schema, makes JSON.parse throw, so a mistyped query can't pass for
 * a refusal.
 */
async function codeOf(client: TestClient, query: string, variables: object): Promise<number> {
  const { errors } = await client.send(query, variables as Record<string, unknown>);
  return errors ? JSON.parse(errors[0].message).code : 0;
}

describe('a trip', () => {
  // Given options come last and win: { withOperation: false } replaces the default, while {
  // withLanding: true } is added to it.
  const save = (trip: object, options?: object) =>
    user.read<Item>(SAVE_TRIP, { trip, options: { withOperation: true, ...options } });

  it('arrives with its operations, each with its own gear, in one piece', async () => {
    const trip = await save({ ...newTrip, operations: [operation(1), operation(2)] });
    const saved = await user.read<Item[]>(OPERATIONS, { tripId: trip.id });
    // The order by time makes this [1, 2] only if each operation was tied to the gear whose rank
    // it named.
    expect(saved.map(({ physicalGear }) => physicalGear['rankOrder'])).toEqual([1, 2]);
    const { batches, samples } = saved[0] as unknown as Record<string, Item[]>;
    // The trees were sent with one child each, so index 0 has to be the parent and index 1 its
    // child.
    expect(batches[1]['parentId']).toBe(batches[0].id);
    expect(samples[1]['parentId']).toBe(samples[0].id);
  });

  it('numbers its operations by time, whatever devices say', async () => {
    const saveOperations = `mutation ($operations: [OperationVOInput]!) {
      saveOperations(operations: $operations) { id rankOrderOnPeriod }
    }`;
    // The gear is left out because newTrip has only ranks 1 and 2, and an operation that names a
    // missing rank is refused. The number then only sets the hour.
    const numbered = (hour: number) => ({ ...operation(hour), physicalGear: null });
    const { id: tripId } = await save({ ...newTrip, operations: [numbered(2), numbered(5)] });
    // Starts at 04:00, between the stored 02:00 and 05:00, but claims to be third. The peer has to
    // answer 2.
    const late = { ...numbered(4), tripId, rankOrderOnPeriod: 3 };
    // The id is split off for the deletion below, so that the rest can be compared as a whole.
    const [{ id, ...saved }] = await user.read<Item[]>(saveOperations, { operations: [late] });
    expect(saved).toEqual({ rankOrderOnPeriod: 2 });
    const ranks = `query ($tripId: Int) {
      operations(filter: { tripId: $tripId }, sortBy: "startDateTime") { rankOrderOnPeriod }
    }`;
    const ranksOfTrip = async () =>
      (await user.read<Item[]>(ranks, { tripId })).map((item) => item['rankOrderOnPeriod']);
    // The operation of 05:00 has moved from 2 to 3, although it wasn't sent again.
    expect(await ranksOfTrip()).toEqual([1, 2, 3]);
    await user.read('mutation ($ids: [Int]!) { deleteOperations(ids: $ids) }', { ids: [id] });
    // The deletion closes the gap: 05:00 is second again.
    expect(await ranksOfTrip()).toEqual([1, 2]);
  });

  it('leaves nothing behind when one of its operations is refused', async () => {
    const count = '{ tripsCount }';
    const before = await user.read(count);
    // No gear of the trip has rank 9.
    const bad = { ...operation(1), physicalGear: { rankOrder: 9, gear: { id: 1 } } };
    // The good operation comes first, so the failure occurs when part of the trip may already be
    // written. The equal count below shows that the trip is gone with it.
    const trip = { ...newTrip, operations: [operation(1), bad] };
    expect(await codeOf(user, SAVE_TRIP, { trip, options: { withOperation: true } })).toBe(400);
    expect(await user.read(count)).toBe(before);
  });

  it('loses what is emptied, and keeps its operations when they are not sent', async () => {
    const { id, updateDate } = await save({ ...newTrip, operations: [operation(1)] });
    // Drops only the second gear. The operation uses the first, so nothing stands in the way.
    const gears = newTrip.gears.slice(0, 1);
    // Undefined replaces the date that newTrip brings along, and the answer then has to be null.
    const changed = { ...newTrip, id, updateDate, gears, returnDateTime: undefined };
    const again = await save(changed, { withOperation: false });
    expect(again.returnDateTime).toBeNull();
    expect(await user.read(OPERATIONS, { tripId: id })).toHaveLength(1);
    // Takes the date of the latest save. With the older one the request could fail for its date,
    // and not for the gear that the operation still uses.
    const withoutGear = { ...changed, updateDate: again.updateDate, gears: [] };
    expect(await codeOf(user, SAVE_TRIP, { trip: withoutGear })).toBe(522);
    // This still has the date of the first save, which the second one has outdated, hence 521 and
    // not 522.
    expect(await codeOf(user, SAVE_TRIP, { trip: changed })).toBe(521);
  });

  it('is closed with all beneath it once it was validated', async () => {
    const trip = await save(newTrip);
    // The action becomes part of the field's name: "control" calls controlTrip, "validate" calls
    // validateTrip.
    const check = (action: string) =>
      `mutation ($trip: TripVOInput!) { ${action}Trip(trip: $trip) { ${TRIP} } }`;
    await user.read(check('control'), { trip: { ...newTrip, id: trip.id } });
    await supervisor.read(check('validate'), { trip: { ...newTrip, id: trip.id } });
    const saveOperation = `mutation ($operations: [OperationVOInput]!) {
      saveOperations(operations: $operations) { id }
    }`;
    // The operation is new and not locked itself; only its tripId leads to the validated trip.
    const operations = [{ ...operation(1), tripId: trip.id }];
    expect(await codeOf(user, saveOperation, { operations })).toBe(520);
  });

  it('stays below a visit that was validated', async () => {
    const check = (action: string) =>
      `mutation ($visit: ObservedLocationVOInput!) {
        ${action}ObservedLocation(observedLocation: $visit) { id } }`;
    const observedLocationId = 1;
    // The trip is tied to the visit while that is still open; a validated one takes no more trips,
    // as a case further down shows.
    const { id } = await save({ ...newTrip, observedLocationId }, { withLanding: true });
    const visit = { id: observedLocationId };
    // One after the other, as the visit is controlled before it is validated.
    for (const action of ['control', 'validate']) await supervisor.read(check(action), { visit });
    const deletion = 'mutation ($ids: [Int]!) { deleteTrips(ids: $ids) }';
    // The trip itself was never validated, so the lock can only come from the visit above it.
    expect(await codeOf(user, deletion, { ids: [id] })).toBe(520);
  });

  it('goes into the trash whole', async () => {
    const trip = await save({ ...newTrip, operations: [operation(1)] });
    await user.read('mutation ($ids: [Int]!) { deleteTrips(ids: $ids) }', { ids: [trip.id] });
    // The latest change comes first, so the single answer is the trip that was just deleted.
    const [trashed] = await user.read<Item[]>(
      '{ trips(trash: true, sortBy: "updateDate", sortDirection: "desc", size: 1) { id } }',
    );
    const text = await user.read<string>(
      `{ trashEntity(entityName: "Trip", id: "${trashed.id}") }`,
    );
    // The trash answers with JSON text, in which the operation has to stand inside its trip.
    expect(JSON.parse(text).operations).toHaveLength(1);
  });
});

describe('a landing', () => {
  const SAVE = `mutation ($landing: LandingVOInput!) {
    saveLanding(landing: $landing) { id updateDate rankOrderOnVessel samples { label } }
  }`;

  it('is numbered among those of its vessel, and keeps samples that are not sent', async () => {
    const [stored] = await user.read<Item[]>(
      `{ landings(filter: { observedLocationId: 1, vesselId: 5 }) {
        id updateDate rankOrderOnVessel samples { label } } }`,
    );
    const landing = { vesselSnapshot: { id: 5 }, observedLocationId: 1, program: { id: 2 } };
    const added = await supervisor.read<Item>(SAVE, { landing });
    // Two more than the stored landing, not one: with a stored 1, the new landing has to get 3.
    expect(added.rankOrderOnVessel).toBe(Number(stored.rankOrderOnVessel) + 2);
    // Sends no samples at all, which must not be taken for an empty list.
    const changed = { ...landing, id: stored.id, updateDate: stored.updateDate };
    expect(await supervisor.read(SAVE, { landing: changed })).toMatchObject({
      samples: stored.samples,
    });
  });

  it('adds its samples to those taken for its strategy', async () => {
    const landing = {
      vesselSnapshot: { id: 5 },
      program: { id: 2 },
      dateTime: '2026-05-04T10:00:00.000Z',
      measurementValues: { [PmfmIds.STRATEGY_LABEL]: '2026-BIO-0002' },
      samples: [{ label: 'SAMPLE#1' }, { label: 'SAMPLE#2' }],
    };
    await supervisor.read(SAVE, { landing });
    const efforts = await supervisor.read<Item[]>('{ extraction(type: { label: "strat" }) }');
    // The strategy has two rows, and their order counts. Both samples are found in the second,
    // while the first stays at 0.
    expect(
      efforts
        .filter(({ strategy }) => strategy === landing.measurementValues[PmfmIds.STRATEGY_LABEL])
        .map(({ realizedEffort }) => realizedEffort),
    ).toEqual([0, 2]);
  });

  it('is refused for a device number of its parent', async () => {
    const landing = { vesselSnapshot: { id: 5 }, observedLocationId: -1 };
    expect(await codeOf(user, SAVE, { landing })).toBe(400);
  });
});

describe('an observer', () => {
  // The constant tuple is what lets callers spread query and variables into codeOf; a plain array
  // type would not fit its fixed parameters.
  const saveTrip = (trip: object) => [SAVE_TRIP, { trip, options: { withLanding: true } }] as const;
  const SAVE_LANDING =
    'mutation ($landing: LandingVOInput!) { saveLanding(landing: $landing) { id } }';
  const SAVE_OPERATION = `mutation ($operations: [OperationVOInput]!) { saveOperations(operations: $operations) { id } }`;
  const CONTROL_TRIP = 'mutation ($trip: TripVOInput!) { controlTrip(trip: $trip) { id } }';

  /** A trip of the observer with an operation, validated since. */
  async function validatedTrip() {
    const trip = await user.read<Item>(SAVE_TRIP, {
      trip: { ...newTrip, operations: [operation(1)] },
      options: { withOperation: true },
    });
    // Read back because the answer to the save holds no operations, and a test needs the id and
    // date of this one to send it as an update.
    const [stored] = await user.read<Item[]>(OPERATIONS, { tripId: trip.id });
    const sent = { trip: { ...newTrip, id: trip.id } };
    await user.read(CONTROL_TRIP, sent);
    // Turns controlTrip into validateTrip and leaves the rest of the mutation as it is.
    await supervisor.read(CONTROL_TRIP.replaceAll('control', 'validate'), sent);
    return { trip, stored };
  }

  it('may write what a supervisor of another department has added beneath his records', async () => {
    const trip = await user.read<Item>(SAVE_TRIP, { trip: newTrip });
    const added = [{ ...operation(1), tripId: trip.id }];
    // The date is asked for as well, since the user's update below has to send it back.
    const [{ id, updateDate }] = await supervisor.read<Item[]>(
      SAVE_OPERATION.replace('{ id }', '{ id updateDate }'),
      { operations: added },
    );
    const operations = [{ ...added[0], id, updateDate }];
    expect(await codeOf(user, SAVE_OPERATION, { operations })).toBe(0);

    // The user needs a visit of his own here: adding to observed location 1 is refused with 403,
    // as the table below shows.
    const visit = await user.read<Item>(
      `mutation ($visit: ObservedLocationVOInput!) {
        saveObservedLocation(observedLocation: $visit) { id }
      }`,
      { visit: { program: { id: 1 }, location: { id: 30 }, startDateTime: '2026-09-03T04:00Z' } },
    );
    const beneath = { vesselSnapshot: { id: 2 }, observedLocationId: visit.id };
    const landing = await supervisor.read<Item>(SAVE_LANDING, { landing: beneath });
    const landed = { ...newTrip, observedLocationId: visit.id, landing: { id: landing.id } };
    // A landing of the supervisor may be tied here because it lies beneath the user's visit.
    // Without such a visit the same step gives 403.
    expect(await codeOf(user, ...saveTrip(landed))).toBe(0);
    const deletion = 'mutation ($ids: [Int]!) { deleteLandings(ids: $ids) }';
    expect(await codeOf(user, deletion, { ids: [landing.id] })).toBe(0);
  });

  // Each row has the end of the test's name, the expected code and a function that gives the
  // request. It has to be a function: the table is built while tests are collected, before the
  // peer runs and before the reset.
  it.each<[string, number, () => Promise<readonly [string, object]>]>([
    [
      'moves an operation out of a validated trip',
      520,
      async () => {
        const { stored } = await validatedTrip();
        // The target is a new, open trip, so the refusal can only come from the trip that the
        // operation would leave.
        const { id: tripId } = await user.read<Item>(SAVE_TRIP, { trip: newTrip });
        const { id, updateDate } = stored;
        return [SAVE_OPERATION, { operations: [{ ...operation(1), id, updateDate, tripId }] }];
      },
    ],
    [
      'controls a validated trip again',
      520,
      async () => [CONTROL_TRIP, { trip: { ...newTrip, id: (await validatedTrip()).trip.id } }],
    ],
    [
      'ties a landing of others to a trip',
      403,
      async () => saveTrip({ ...newTrip, landing: { id: 1, vesselSnapshot: { id: 2 } } }),
    ],
    [
      "adds a landing to others' observed location",
      403,
      async () => [SAVE_LANDING, { landing: { vesselSnapshot: { id: 5 }, observedLocationId: 1 } }],
    ],
    [
      'adds a landed trip to a validated observed location',
      520,
      async () => saveTrip({ ...newTrip, observedLocationId: 2 }),
    ],
  ])('is refused who %s', async (_, code, prepare) => {
    expect(await codeOf(user, ...(await prepare()))).toBe(code);
  });
});

describe('a calendar', () => {
  const ROWS = `vesselSnapshot { id } vesselActivities {
    date rankOrder comments measurementValues metiers { id } landingId tripId
  }`;
  const SAVE = `mutation ($rows: [AggregatedLandingVOInput], $filter: AggregatedLandingFilterVOInput) {
    saveAggregatedLandings(aggregatedLandings: $rows, filter: $filter) { ${ROWS} }
  }`;
  // Seven whole days, up to the last millisecond of 7 June. The saved list stands for all that
  // this range and place hold, so a row missing from it is deleted.
  const filter = {
    programLabel: 'CALENDAR',
    observedLocationId: 4,
    startDate: '2026-06-01T00:00:00.000Z',
    endDate: '2026-06-07T23:59:59.999Z',
  };
  // Asks without dates, so a change outside the saved week would show up, too.
  const read = (observedLocationId: number) =>
    user.read<Item[]>(
      `query ($filter: AggregatedLandingFilterVOInput) { aggregatedLandings(filter: $filter) { ${ROWS} } }`,
      { filter: { programLabel: 'CALENDAR', observedLocationId } },
    );

  it('loses what a saved list lacks, and no other week does', async () => {
    // Both are read before the save, as they are what the results are compared with.
    const [week, next] = [await read(4), await read(5)];
    const activity = { date: '2026-06-03T00:00:00.000Z', rankOrder: 1, comments: 'Refit' };
    const added = { vesselSnapshot: { id: 9 }, vesselActivities: [activity] };
    // Leaves out the first row of the week and adds a vessel at the end.
    await supervisor.read(SAVE, { rows: [...week.slice(1), added], filter });
    // Fields that the added row doesn't name may differ, but the number of rows and their order
    // have to match.
    expect(await read(4)).toMatchObject([...week.slice(1), added]);
    expect(await read(5)).toEqual(next);
  });

  // Plain variables are enough here, as no case needs a record to be saved first.
  it.each([
    ['no filter', 400, { rows: [] }],
    ['an unknown vessel', 400, { rows: [{ vesselSnapshot: { id: 99_999 } }], filter }],
    ['a validated place', 520, { rows: [], filter: { ...filter, observedLocationId: 2 } }],
  ])('is refused for %s', async (_, code, variables) => {
    expect(await codeOf(supervisor, SAVE, variables)).toBe(code);
  });
});
