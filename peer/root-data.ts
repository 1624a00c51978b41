import type { Context } from './context';
import { Codes, codedError } from './errors';
import { save, type Input } from './records';
import type { Doc, Reference } from './store';

/** What vessels, trips, landings and observed locations share: who recorded them, and how far they were checked. */
export interface RootDoc extends Doc {
  comments?: string | null;
  program?: Reference | null;
  recorderPerson?: Reference | null;
  recorderDepartment?: Reference | null;
  controlDate?: string | null;
  validationDate?: string | null;
  qualificationDate?: string | null;
  qualificationComments?: string | null;
  qualityFlagId?: number | null;
}

const NOT_QUALIFIED = { qualificationDate: null, qualificationComments: null, qualityFlagId: null };
const NOT_CHECKED = { controlDate: null, validationDate: null, ...NOT_QUALIFIED };

/** Refuses who is neither the recorder, nor of the recorder's department, nor a supervisor. */
export function requireWriter(context: Context, record: Partial<RootDoc>): void {
  const { id, department } = context.requireAccount();
  const isOwn = record.recorderPerson?.id === id;
  const isOfDepartment = !!department && record.recorderDepartment?.id === department.id;
  if (isOwn || isOfDepartment || context.has('SUPERVISOR')) return;
  throw codedError(Codes.FORBIDDEN, 'This record belongs to another department');
}

/** Refuses numbers that only the sender's device knows, under whatever name they are sent. */
export function refuseLocalNumbers(value: unknown, path = ''): void {
  if (value === null || typeof value !== 'object') return;
  for (const [field, held] of Object.entries(value)) {
    if (/^id$|Id$/.test(field) && typeof held === 'number' && held < 0) {
      throw codedError(Codes.BAD_REQUEST, `${path}${field} is a number of a device: ${held}`);
    }
    refuseLocalNumbers(held, `${path}${field}.`);
  }
}

/**
 * Inserts or updates a root record as it is sent: what is absent is emptied, but for the recorder and the fields named
 * in `kept`. It has to be controlled, validated and qualified anew.
 */
export function saveRoot<T extends RootDoc>(
  context: Context,
  kind: string,
  input: Input & Partial<RootDoc>,
  kept: readonly (keyof T & string)[] = [],
): T {
  const stored = context.store.get<T>(kind, input.id);
  if (stored) requireWriter(context, stored);
  return saveBeneath(context, kind, input, kept);
}

/** The same for what lies beneath another record: whoever may write that one, which is asked before, may write this one. */
export function saveBeneath<T extends RootDoc>(
  context: Context,
  kind: string,
  input: Input & Partial<RootDoc>,
  kept: readonly (keyof T & string)[] = [],
): T {
  refuseLocalNumbers(input);
  const stored = context.store.get<T>(kind, input.id);
  const { id, department } = context.requireAccount();
  const emptied = Object.keys(stored ?? {}).filter(
    (field) => !(kept as readonly string[]).includes(field),
  );
  return save<T>(context, kind, {
    ...Object.fromEntries(emptied.map((field) => [field, undefined])),
    ...input,
    recorderPerson: input.recorderPerson ?? stored?.recorderPerson ?? { id },
    recorderDepartment: input.recorderDepartment ?? stored?.recorderDepartment ?? department,
    ...NOT_CHECKED,
  });
}

type Check = (stored: RootDoc, now: string, input: RootDoc) => Partial<RootDoc>;

const CHECKS: Record<string, Check> = {
  control(stored, controlDate) {
    requireOpen(stored);
    return { controlDate };
  },
  validate({ controlDate }, validationDate) {
    if (!controlDate) throw codedError(Codes.BAD_REQUEST, 'The record was not controlled yet');
    return { validationDate };
  },
  unvalidate: () => ({ validationDate: null, ...NOT_QUALIFIED }),
  qualify: (_stored, qualificationDate, { qualityFlagId, qualificationComments }) => ({
    qualityFlagId,
    qualificationComments,
    qualificationDate,
  }),
};

/**
 * "controlTrip", "validateTrip", "unvalidateTrip" and "qualifyTrip" for the kind "Trip". They are sent the whole record,
 * of which they change only what they are for.
 */
export function qualityOperations(kind: string) {
  const argument = kind.charAt(0).toLowerCase() + kind.slice(1);
  const operationOf =
    (check: Check) =>
    (args: Record<string, RootDoc>, context: Context): RootDoc => {
      const { store } = context;
      const input = args[argument];
      const stored = store.get<RootDoc>(kind, input.id);
      if (!stored) throw codedError(Codes.NOT_FOUND, `No ${kind} with the identifier ${input.id}`);
      requireWriter(context, stored);
      const updateDate = store.now(stored.updateDate);
      return store.put(kind, { ...stored, ...check(stored, updateDate, input), updateDate });
    };
  return Object.fromEntries(
    Object.entries(CHECKS).map(([name, check]) => [name + kind, operationOf(check)]),
  );
}

/** A record that was validated, and all beneath it, stays as it is until somebody takes that back. */
export function requireOpen({ validationDate }: Pick<RootDoc, 'validationDate'>): void {
  if (validationDate) throw codedError(Codes.DATA_LOCKED, 'This record was validated');
}

/** What was deleted is for who records. */
export function requireReader(context: Context, trash?: boolean | null): void {
  if (trash) context.require('USER');
}

export interface RootFilter {
  programLabel?: string | null;
  startDate?: string | null;
  endDate?: string | null;
  recorderDepartmentId?: number | null;
  recorderPersonId?: number | null;
}

/** What the filters of all collected records have in common. A record lies between two instants. */
export function rootFilter<T extends RootDoc>(
  { store }: Context,
  filter: RootFilter | null | undefined,
  start: (record: T) => string | null | undefined,
  end: (record: T) => string | null | undefined,
): (record: T) => boolean {
  const { programLabel, startDate, endDate, recorderDepartmentId, recorderPersonId } = filter ?? {};
  const program = programLabel && store.find('Program', ({ label }) => label === programLabel);
  const dayAfter = endDate && new Date(Date.parse(endDate) + 86_400_000).toISOString();
  return (record) =>
    (!programLabel || (!!program && record.program?.id === program.id)) &&
    (!startDate || (end(record) ?? start(record) ?? '') >= startDate) &&
    (!dayAfter || (start(record) ?? '') < dayAfter) &&
    (recorderDepartmentId == null || record.recorderDepartment?.id === recorderDepartmentId) &&
    (recorderPersonId == null || record.recorderPerson?.id === recorderPersonId);
}
