import type { Cut, Step } from './steps';

const user = (does: Step['does'], of?: string, more?: Partial<Step>): Step => ({
  ...{ who: 'user', does, of, vesselId: 2 },
  ...more,
});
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
const LANDED_TRIP = user('makes', 'C', { kind: 'landed trip', parent: 'A' });
const SEND = user('sends', 'A');
const TRIP_AT_SEA = [LEAVE, TRIP, OPERATION, RETURN];
const VISIT_AT_SEA = [LEAVE, VISIT, LANDING, RETURN];

const ANSWER_LOST: Cut = { message: 1, fate: 'arrives', then: 'loses the network', ms: 5 };
const MESSAGE_LOST: Cut = { ...ANSWER_LOST, fate: 'gets lost' };
const KILLED: Cut = { message: 1, fate: 'is answered', then: 'is killed', ms: 0 };

const change = (of: string) => user('changes', of, { anew: true });
const changedByBoth = (of: string) => [LEAVE, change(of), desk('changes', of), RETURN];

/** Everyday chains of events that have led to a difference once. Each run begins with them. */
export function knownWays(busyMs: number): Step[][] {
  const busy: Cut = { message: 1, fate: 'arrives late', then: 'goes on', ms: 0, busyMs };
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
  ];
}
