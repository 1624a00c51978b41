import { Status, type Context } from './context';
import { Codes, codedError } from './errors';
import { LEVELS, refersTo } from './kinds';
import type { Doc } from './store';

/** What a client sends: an absent field keeps its value, null clears it. A new record has no identifier of the server. */
export type Input = Partial<Doc> & { id?: number | null };

/** Refuses what was made from an older state of the record than the one that is stored. */
export function checkUpdateDate(
  stored: { updateDate?: string },
  input: { updateDate?: string },
): void {
  if (stored.updateDate && !(input.updateDate && input.updateDate >= stored.updateDate)) {
    throw codedError(Codes.BAD_UPDATE_DATE, 'The record was changed since it was read');
  }
}

/** The operation that reads one record of a kind. */
export const byIdOrLabel =
  (kind: string) =>
  ({ id, label }: { id?: number; label?: string }, { store }: Context): Doc | undefined =>
    id == null ? store.find(kind, (doc) => doc.label === label) : store.get(kind, id);

/** Inserts or updates a record, with new dates. */
export function save<T extends Doc = Doc>({ store }: Context, kind: string, input: Input): T {
  const isNew = input.id == null || input.id < 0;
  const stored = isNew ? undefined : store.get(kind, input.id);
  if (stored) checkUpdateDate(stored, input);
  else if (!isNew) throw codedError(Codes.NOT_FOUND, `No ${kind} with the identifier ${input.id}`);
  const updateDate = store.now(stored?.updateDate);
  return store.put(kind, {
    ...stored,
    ...input,
    id: stored?.id ?? store.nextId(kind),
    creationDate: stored?.creationDate ?? updateDate,
    updateDate,
  } as unknown as T);
}

/** Refuses a code that another enabled record of the kind, and of the level if there is one, has. */
export function requireFreeLabel(
  { store }: Context,
  kind: string,
  { id, label, levelId }: Input,
  { withinLevel = false } = {},
): void {
  const isTaken = (doc: Doc) =>
    doc.label === label &&
    doc.id !== id &&
    doc.statusId === Status.ENABLE &&
    (!withinLevel || doc.levelId === levelId);
  if (label && store.find(kind, isTaken)) {
    throw codedError(Codes.BAD_REQUEST, `There is already a ${kind} with the code ${label}`);
  }
}

/** Kinds whose records belong to another record and are deleted with it. */
const PARTS: Record<string, string> = { Parameter: 'QualitativeValue', Program: 'Strategy' };

/** Deletes a record, unless another one refers to it. */
export function remove(context: Context, kind: string, id: number): void {
  const { store } = context;
  if (!store.get(kind, id)) return;
  const parts = PARTS[kind];
  const pmfmIds = pmfmsWith(context, kind, id);
  const user = store.kinds
    .filter((other) => other !== parts)
    .find((other) =>
      store.all(other).some((doc) => {
        if (other === kind) return doc['parentId'] === id;
        if (LEVELS[other] === kind && doc.levelId === id) return true;
        return refersTo(doc, kind, id) || isMeasured(doc, pmfmIds, kind === 'Pmfm' ? null : id);
      }),
    );
  if (user) throw codedError(Codes.DENY_DELETION, `${kind} ${id} is in use by a record of ${user}`);
  const own = parts ? store.all(parts).filter(({ levelId }) => levelId === id) : [];
  own.forEach((part) => remove(context, parts, part.id));
  store.remove(kind, id);
}

/** The PMFMs by which measured values can name a record: itself, or those of which it is a qualitative value. */
function pmfmsWith({ store }: Context, kind: string, id: number): number[] {
  if (kind === 'Pmfm') return [id];
  if (kind !== 'QualitativeValue') return [];
  const { levelId } = store.get(kind, id)!;
  return store.all('Pmfm').flatMap((pmfm) => (pmfm.levelId === levelId ? [pmfm.id] : []));
}

/** Whether anything was measured by one of the PMFMs, as this qualitative value if there is one. */
function isMeasured(value: unknown, pmfmIds: number[], valueId: number | null): boolean {
  if (!pmfmIds.length || value === null || typeof value !== 'object') return false;
  return Object.entries(value).some(([field, held]) => {
    if (field !== 'measurementValues' || !held) return isMeasured(held, pmfmIds, valueId);
    const measured = pmfmIds.map((id) => held[id]).filter((text) => text != null);
    return valueId === null ? measured.length > 0 : measured.includes(String(valueId));
  });
}
