export type Kind = 'trip' | 'operation' | 'visit' | 'landing' | 'landed trip' | 'vessel';

export interface NewRecord {
  kind: Kind;
  /** Stands in its comment, where it is looked for. */
  title: string;
  start: string;
  vesselId?: number;
  parentKind?: Kind;
  parentId?: number;
  landingId?: number;
}

export interface Cut {
  /** Which message of a step it hits; none without network. */
  message?: number;
  fate?:
    | 'gets lost'
    | 'arrives'
    | 'arrives late'
    | 'is answered'
    | 'is answered late'
    | 'is refused by a proxy'
    | 'is saved by a server that fails then';
  /** With which HTTP status a proxy answers. */
  status?: number;
  /** The device ends after so many writes of a step. */
  write?: number;
  /** What the device does then, after a moment. */
  then: 'goes on' | 'loses the network' | 'is killed' | 'is closed';
  ms: number;
  /** How long the server is busy with a message that arrives or is answered late. */
  busyMs?: number;
}

export interface Step {
  who: 'user' | 'second tab' | 'desk';
  /** Who gives way takes the server's text in every conflict, else sends the own one. */
  does:
    | 'makes'
    | 'opens'
    | 'changes'
    | 'sends'
    | 'sends all'
    | 'fills the device'
    | 'deletes'
    | 'validates'
    | 'gives way'
    | 'disconnects'
    | 'connects';
  /** The letter of a record. */
  of?: string;
  kind?: Kind;
  parent?: string;
  landing?: string;
  /** The letter of a new vessel. */
  vessel?: string;
  vesselId?: number;
  minute?: number;
  /** The page is opened again, else it is the one that is open still. */
  anew?: boolean;
  cut?: Cut;
}

/** Below which records each is made. */
export const PARENTS: Partial<Record<Kind, Kind>> = {
  operation: 'trip',
  landing: 'visit',
  'landed trip': 'visit',
};

/** A comment begins with the title of its record. Each change adds a word. */
export function wordsOf(comments?: string | null): string[] {
  return comments?.split(' ') ?? [];
}

/** A row of numbers from 0 to 1, always the same for one seed. */
function numbersOf(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** What happens to one device and its records, in a few steps: who reads them can live them again by hand. */
export function journeyOf(seed: number, busyMs: number): Step[] {
  const next = numbersOf(seed);
  const chance = (share: number) => next() < share;
  const pick = <T>(items: readonly T[]): T => items[Math.floor(next() * items.length)];
  const records: { of: string; kind: Kind; isLocal: boolean }[] = [];
  const steps: Step[] = [];
  let isOffline = false;

  const cut = (): Cut => {
    const ms = Math.floor(next() * 60);
    if (chance(0.15)) return { write: pick([1, 2, 3]), then: 'is killed', ms: 0 };
    if (isOffline) return { then: pick(['is killed', 'is closed'] as const), ms };
    const fate = pick([
      ...(['gets lost', 'arrives', 'arrives', 'arrives late', 'is answered'] as const),
      'is answered late' as const,
    ]);
    const message = chance(0.75) ? 1 : 2;
    if (chance(0.25)) {
      const failure = pick([
        'is refused by a proxy',
        'is saved by a server that fails then',
      ] as const);
      return { message, fate: failure, status: pick([413, 500, 502]), then: 'goes on', ms };
    }
    const then = pick(['goes on', 'loses the network', 'is killed', 'is closed'] as const);
    const isPatient = fate === 'is answered late';
    return {
      message,
      fate,
      then: isPatient
        ? 'goes on'
        : fate === 'is answered' && then === 'goes on'
          ? 'is killed'
          : then,
      ms,
      busyMs: Math.floor((0.4 + next() * 0.5) * busyMs),
    };
  };

  const make = (who: Step['who']): Step => {
    const kinds = (['trip', 'visit', 'operation', 'operation', 'landing', 'landed trip'] as Kind[])
      .filter((kind) => !PARENTS[kind] || records.some((record) => record.kind === PARENTS[kind]))
      .filter((kind) => who === 'user' || ['operation', 'landing'].includes(kind));
    const kind = pick(kinds);
    const parent = records.findLast((record) => record.kind === PARENTS[kind]);
    const of = String.fromCharCode(65 + records.length);
    // The boat of a landing that has a trip opens that one.
    const isFree = (landing: string) => !steps.some((step) => step.landing === landing);
    const landing = records.findLast((record) => record.kind === 'landing' && isFree(record.of));
    const withVessel = who === 'user' && ['trip', 'landing'].includes(kind) && chance(0.2);
    records.push({ of, kind, isLocal: parent ? parent.isLocal : isOffline });
    return {
      ...{ who, does: 'makes', kind, of, parent: parent?.of },
      landing: kind === 'landed trip' && chance(0.5) ? landing?.of : undefined,
      vessel: withVessel ? `${of}v` : undefined,
      vesselId: pick([2, 3]),
      minute: pick([0, 0, 5]),
    };
  };

  const step = (): Step => {
    if (!records.length) {
      isOffline = chance(0.5);
      return isOffline ? { who: 'user', does: 'disconnects' } : make('user');
    }
    const local = records.filter(({ isLocal, kind }) => isLocal && !PARENTS[kind]);
    if (!isOffline && local.length && chance(0.6)) {
      const { of } = pick(local);
      if (local.length > 1 && chance(0.5)) return { who: 'user', does: 'sends all' };
      return { who: 'user', does: 'sends', of };
    }
    if (chance(isOffline ? 0.35 : 0.15)) {
      isOffline = !isOffline;
      return { who: 'user', does: isOffline ? 'disconnects' : 'connects' };
    }
    // What both work on differs most easily.
    const last = records.find(({ of }) => of === steps.at(-1)?.of);
    const who = pick(['user', 'user', 'desk'] as const);
    const record = last && chance(0.6) ? last : pick(records);
    const canBeValidated = !['operation', 'landing'].includes(record.kind);
    if (canBeValidated && chance(0.08)) return { who, does: 'validates', of: record.of };
    if (who === 'desk') {
      const does = pick(['changes', 'changes', 'makes', 'deletes'] as const);
      if (does !== 'makes') return { who, does, of: record.of };
      if (records.some(({ kind }) => !PARENTS[kind])) return make(who);
    }
    if (chance(0.5) && records.length < 6) return make('user');
    if (chance(0.2)) return { who: 'user', does: 'deletes', of: record.of };
    if (chance(0.1)) return { who: 'user', does: 'gives way' };
    if (chance(0.05)) return { who: 'user', does: 'fills the device' };
    // What a desk does next concerns a page that is open.
    if (chance(0.15)) return { who: 'user', does: 'opens', of: record.of };
    const tab = chance(0.15) ? 'second tab' : 'user';
    return { who: tab, does: 'changes', of: record.of, anew: chance(0.5) };
  };

  for (let cuts = 0; steps.length < 9 && cuts < 3;) {
    const made = step();
    if (made.who !== 'desk' && made.does !== 'disconnects' && chance(0.6)) {
      made.cut = cut();
      cuts++;
      if (made.cut.then === 'loses the network') isOffline = true;
    }
    steps.push(made);
    const of = records.find((record) => record.of === made.of);
    if (made.does === 'sends' && of && !made.cut) of.isLocal = false;
    if (made.does === 'sends all' && !made.cut)
      records.forEach((record) => (record.isLocal = false));
  }
  return steps;
}

export function textOf(step: Step): string {
  const { who, does, kind, of, parent, landing, vessel, minute, anew, cut } = step;
  const parts = [
    who === 'user' ? 'the user' : `the ${who}`,
    does,
    kind,
    of,
    parent && `below ${parent}`,
    landing && `for landing ${landing}`,
    vessel && 'with a new vessel',
    minute && `${minute} minutes later`,
    anew && 'after opening it anew',
  ];
  return parts.filter(Boolean).join(' ') + (cut ? `; ${textOfCut(cut)}` : '');
}

function textOfCut({ message, fate, then, ms, busyMs, status, write }: Cut): string {
  if (write) return `the device is killed after write ${write}`;
  if (!fate) return `the device ${then} ${ms} ms later`;
  const which = message === 1 ? 'its message' : 'its second message';
  const what = {
    'gets lost': `${which} gets lost`,
    arrives: `${which} arrives, the answer gets lost`,
    'arrives late': `${which} is saved after ${busyMs} ms, without an answer`,
    'is answered': `${which} is answered`,
    'is answered late': `${which} is answered after ${busyMs} ms`,
    'is refused by a proxy': `a proxy answers ${which} with the status ${status}`,
    'is saved by a server that fails then': `${which} is saved by a server that fails then`,
  }[fate];
  return then === 'goes on' ? what : `${what}, and the device ${then} ${ms} ms later`;
}
