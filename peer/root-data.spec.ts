/*
 * Exercises saving, checking and listing of root records by direct calls, with no server in
 * between. Before each test a fresh in-memory store gets two accounts of different departments and
 * one trip recorded by the observer. Refusals are compared by the code inside the error message.
 */
import { beforeEach, expect, it } from 'vitest';
import { Context, type Peer, type Profile } from './context';
import { pageOf } from './lists';
import { qualityOperations, saveRoot, type RootDoc } from './root-data';
import { Store } from './store';

/**
 * A list can be named in the `kept` argument of saveRoot only if it is declared here, as that
 * argument is typed by the keys of the record.
 */
interface Trip extends RootDoc {
  returnDateTime?: string | null;
  operations?: object[];
}

const { controlTrip, validateTrip, unvalidateTrip, qualifyTrip } = qualityOperations('Trip');
let store: Store;
let observer: Context;
let supervisor: Context;
let trip: Trip;

function login(id: number, profile: Profile, departmentId: number): Context {
  const department = { id: departmentId };
  store.put('Person', { id, pubkey: `key ${id}`, statusId: 1, profiles: [profile], department });
  return new Context({ store } as Peer, `key ${id}`);
}

beforeEach(() => {
  store = new Store(':memory:');
  observer = login(1, 'USER', 1);
  // Her department differs from the trip's, so her profile alone lets her write it.
  supervisor = login(2, 'SUPERVISOR', 2);
  trip = saveRoot<Trip>(observer, 'Trip', {
    comments: 'Calm sea',
    returnDateTime: '2026-01-03T16:00:00.000Z',
    operations: [{ id: 1 }],
  });
});

/**
 * Gives undefined if nothing was thrown. An error whose message is not JSON makes the parsing
 * throw, so an unexpected failure cannot pass for a code.
 */
function codeOf(action: () => unknown): unknown {
  try {
    action();
  } catch (error) {
    return JSON.parse((error as Error).message).code;
  }
  return undefined;
}

it('empties what a save leaves out, but for the lists that stay and the recorder', () => {
  const { id, updateDate } = trip;
  const saved = saveRoot<Trip>(supervisor, 'Trip', { id, updateDate }, ['operations']);
  expect(saved).toMatchObject({ operations: [{ id: 1 }], recorderPerson: { id: 1 } });
  expect([saved.returnDateTime, saved.comments]).toEqual([undefined, undefined]);
  // `trip` still has the date of its first save, which the supervisor's save has made too old.
  expect(codeOf(() => saveRoot(observer, 'Trip', trip))).toBe(521);
});

it('refuses other departments, and numbers of a device', () => {
  const stranger = login(3, 'USER', 3);
  const colleague = login(4, 'USER', 1);
  expect(codeOf(() => saveRoot(stranger, 'Trip', trip))).toBe(403);
  expect(codeOf(() => controlTrip({ trip }, stranger))).toBe(403);
  expect(codeOf(() => saveRoot(colleague, 'Trip', trip))).toBeUndefined();
  // The search goes down through lists and objects: the path refused here is
  // sales.0.vesselSnapshot.id.
  const sale = { vesselSnapshot: { id: -2 } };
  expect(codeOf(() => saveRoot(observer, 'Trip', { sales: [sale] }))).toBe(400);
});

it('is controlled, validated and qualified in this order, and anew after each save', () => {
  // The checks start from the stored record, so neither this comment nor this validation date may
  // come through.
  const sent = { ...trip, comments: 'Not saved', validationDate: '2020-01-01T00:00:00.000Z' };
  expect(codeOf(() => validateTrip({ trip: sent }, supervisor))).toBe(400);
  expect(controlTrip({ trip: sent }, observer)).toMatchObject({
    comments: 'Calm sea',
    controlDate: expect.any(String),
    validationDate: null,
  });
  validateTrip({ trip: sent }, supervisor);
  const qualified = qualifyTrip({ trip: { ...sent, qualityFlagId: 4 } }, supervisor);
  expect(qualified).toMatchObject({ qualityFlagId: 4, qualificationDate: expect.any(String) });
  const unqualified = { validationDate: null, qualificationDate: null, qualityFlagId: null };
  // Only the control date outlives this, which is why the next validation needs no new control.
  expect(unvalidateTrip({ trip: qualified }, supervisor)).toMatchObject(unqualified);

  validateTrip({ trip }, supervisor);
  // Read anew because a save needs the latest update date, which each check has moved on.
  const saved = saveRoot(observer, 'Trip', { ...store.get('Trip', trip.id) });
  expect(saved).toMatchObject({ ...unqualified, controlDate: null });
});

it('is listed whole with the size -1', () => {
  saveRoot(observer, 'Trip', {});
  expect(pageOf(store, store.all('Trip'), { size: -1 })).toHaveLength(2);
});
