/*
 * Builds the lists of steps that are lived before random ones: one without a cut as the yardstick,
 * and a table of known troublesome ones. Helpers and constants give the steps and cuts, and a way
 * varies them by spreading, so the shared objects stay unchanged. Letters tie the steps together:
 * a record is made under its letter before other steps name it.
 */
import type { Cut, Step } from './steps';

/**
 * The fields of more come last and win, so a given vesselId replaces the 2.
 */
const user = (does: Step['does'], of?: string, more?: Partial<Step>): Step => ({
  ...{ who: 'user', does, of, vesselId: 2 },
  ...more,
});
/**
 * Here who has to follow the spread, which brings 'user' along.
 */
const desk = (does: Step['does'], of: string, more?: Partial<Step>): Step => ({
  ...user(does, of, more),
  who: 'desk',
});

const LEAVE = user('disconnects');
const RETURN = user('connects');
const TRIP = user('makes', 'A', { kind: 'trip' });
const VISIT = user('makes', 'A', { kind: 'visit' });
const OPERATION = user('makes', 'B', { kind: 'operation', parent: 'A' });
const LANDING = user('makes', 'B', { kind: 'landing', parent: 'A' });
/**
 * Takes C because LANDING already uses B, so both fit below one visit.
 */
const LANDED_TRIP = user('makes', 'C', { kind: 'landed trip', parent: 'A' });
const SEND = user('sends', 'A');
/**
 * Ends online with records made offline, so that a SEND after it can carry the cut.
 */
const TRIP_AT_SEA = [LEAVE, TRIP, OPERATION, RETURN];
const VISIT_AT_SEA = [LEAVE, VISIT, LANDING, RETURN];

/**
 * The message arrives but its answer doesn't, and 5 ms later the device has no network. Ways in
 * which it stays online override then with 'goes on'.
 */
const ANSWER_LOST: Cut = { message: 1, fate: 'arrives', then: 'loses the network', ms: 5 };
const MESSAGE_LOST: Cut = { ...ANSWER_LOST, fate: 'gets lost' };
const FAILING: Cut = {
  ...{ message: 1, fate: 'is saved by a server that fails then', then: 'goes on', ms: 0 },
};
/**
 * Replaces the fate and adds a status; in HTTP, 413 means that the content is too large.
 */
const REFUSED: Cut = { ...FAILING, fate: 'is refused by a proxy', status: 413 };
/**
 * Counts writes on the device instead of messages, so it can also hit a step made offline.
 */
const KILLED_BETWEEN_WRITES: Cut = { write: 1, then: 'is killed', ms: 0 };
const KILLED: Cut = { message: 1, fate: 'is answered', then: 'is killed', ms: 0 };

const change = (of: string) => user('changes', of, { anew: true });
/**
 * The user's change is made offline while the desk changes the same record, so the two meet on
 * RETURN.
 */
const changedByBoth = (of: string) => [LEAVE, change(of), desk('changes', of), RETURN];

/**
 * Without anew, the user goes on in the page opened first, and the desk changes the record before
 * each of the two user changes.
 */
const changedWhileOpen = (of: string) => [
  ...[user('opens', of), desk('changes', of), user('changes', of)],
  ...[desk('changes', of), user('changes', of)],
];

/** All kinds of records, which nothing disturbs. */
export const UNDISTURBED: Step[] = [
  TRIP,
  OPERATION,
  desk('makes', 'C', { kind: 'operation', parent: 'A', minute: 5 }),
  user('makes', 'D', { kind: 'visit' }),
  user('makes', 'E', { kind: 'landing', parent: 'D' }),
  desk('makes', 'F', { kind: 'landing', parent: 'D' }),
  user('makes', 'G', { kind: 'landed trip', parent: 'D' }),
];

/** Everyday chains of events that have led to a difference once. Each run begins with them. */
export function knownWays(busyMs: number): Step[][] {
  const busy: Cut = { message: 1, fate: 'arrives late', then: 'goes on', ms: 0, busyMs };
  // The same delay as busy, but here the answer reaches the device.
  const slow: Cut = { ...busy, fate: 'is answered late' };
  // The index is the journey number in run.ts. A way added at the end takes the place of one
  // random journey, while one put in between shifts the known numbers after it.
  return [
    [TRIP, { ...OPERATION, cut: busy }],
    [...TRIP_AT_SEA, { ...SEND, cut: ANSWER_LOST }, desk('changes', 'A')],
    [
      ...TRIP_AT_SEA,
      { ...SEND, cut: ANSWER_LOST },
      desk('makes', 'C', { kind: 'operation', parent: 'A', minute: 5 }),
    ],
    [...VISIT_AT_SEA, { ...SEND, cut: ANSWER_LOST }, desk('changes', 'A')],
    [TRIP, { ...OPERATION, cut: ANSWER_LOST }, desk('changes', 'B')],
    [TRIP, change('A'), { ...change('A'), cut: KILLED }, LEAVE, change('A'), RETURN],
    [VISIT, { ...LANDING, cut: MESSAGE_LOST }, { ...LANDING, of: 'C' }, RETURN],
    [VISIT, { ...LANDING, cut: MESSAGE_LOST }, { ...LANDING, who: 'desk', of: 'C' }, RETURN],
    ...[TRIP, VISIT].map((step) => [{ ...step, cut: ANSWER_LOST }]),
    ...[TRIP_AT_SEA, VISIT_AT_SEA].flatMap((steps) =>
      [busy, KILLED].map((cut) => [...steps, { ...SEND, cut }]),
    ),
    [LEAVE, { ...TRIP, vessel: 'Av' }, RETURN, { ...SEND, cut: busy }],
    [VISIT, { ...LANDED_TRIP, cut: ANSWER_LOST }],
    [VISIT, { ...LANDED_TRIP, cut: { ...ANSWER_LOST, then: 'goes on' } }],
    [VISIT, LEAVE, LANDED_TRIP, desk('deletes', 'A')],
    [TRIP, LEAVE, OPERATION, desk('deletes', 'A')],
    [
      ...VISIT_AT_SEA.slice(0, 3),
      { ...LANDED_TRIP, landing: 'B' },
      RETURN,
      SEND,
      user('sends', 'C'),
    ],
    [...TRIP_AT_SEA, { ...SEND, cut: ANSWER_LOST }, user('deletes', 'B')],
    [{ ...VISIT, cut: busy }, user('deletes', 'A')],
    [
      TRIP,
      { ...OPERATION, cut: { ...ANSWER_LOST, then: 'goes on' } },
      ...[change('B'), desk('changes', 'B'), LEAVE, change('B')],
    ],
    [TRIP, OPERATION, ...changedByBoth('A'), ...changedByBoth('B')],
    [VISIT, LANDING, ...changedByBoth('A'), ...changedByBoth('B')],
    [
      ...[VISIT, LANDING, { ...change('B'), cut: { ...ANSWER_LOST, then: 'goes on' as const } }],
      ...[desk('changes', 'B'), { ...LANDED_TRIP, landing: 'B' }],
    ],
    [...TRIP_AT_SEA, { ...SEND, cut: ANSWER_LOST }, RETURN, desk('changes', 'A'), LEAVE, RETURN],
    ...[TRIP, VISIT].map((step) => [
      ...[LEAVE, step, { ...step, of: 'B' }, RETURN],
      { ...user('sends all'), cut: { ...KILLED, message: 2 } },
    ]),
    ...[FAILING, REFUSED].flatMap((cut) => [
      [TRIP, { ...OPERATION, cut }],
      [VISIT, { ...LANDED_TRIP, cut }],
      [...TRIP_AT_SEA, { ...SEND, cut }],
    ]),
    [TRIP, { ...OPERATION, cut: slow }, user('deletes', 'B')],
    [{ ...VISIT, cut: slow }, user('deletes', 'A')],
    [...TRIP_AT_SEA, user('fills the device'), { ...SEND, cut: ANSWER_LOST }],
    [...VISIT_AT_SEA, { ...LANDED_TRIP, landing: 'B', cut: KILLED_BETWEEN_WRITES }, SEND],
    [TRIP, OPERATION, ...['A', 'B'].flatMap(changedWhileOpen)],
    [VISIT, LANDING, ...['A', 'B'].flatMap(changedWhileOpen)],
  ];
}
