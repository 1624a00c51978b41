import type { Context } from './context';
import { Codes, codedError } from './errors';
import type { Input } from './records';
import type { Doc, Store } from './store';

/** A record that is kept inside another one. */
export type Child = Input & { children?: Child[] | null };

interface LastNumber extends Doc {
  label: string;
  last: number;
}

/** Gives the children that have no number yet the next ones of their kind, and all of them the dates of their parent. */
export function numberChildren<T extends Child>(
  store: Store,
  kind: string,
  children: readonly T[] | null | undefined,
  updateDate: string,
): Doc[] {
  const counter = store.find<LastNumber>('LastNumber', ({ label }) => label === kind);
  let last = counter?.last ?? 0;
  const numbered = (children ?? []).map((child) => ({
    ...child,
    id: child.id ?? ++last,
    creationDate: child.creationDate ?? updateDate,
    updateDate,
  }));
  last = Math.max(last, ...numbered.map(({ id }) => id));
  if (last !== counter?.last) {
    const id = counter?.id ?? store.nextId('LastNumber');
    store.put<LastNumber>('LastNumber', { id, label: kind, last });
  }
  return numbered as Doc[];
}

/** One list of the records in some trees, parents first, each with its parent's number. */
export function flattenTrees(
  store: Store,
  kind: string,
  roots: readonly Child[] | null | undefined,
  updateDate: string,
): Doc[] {
  const flat: { child: Child; parent?: Child }[] = [];
  const visit = (child: Child, parent?: Child) => {
    flat.push({ child, parent });
    child.children?.forEach((grandchild) => visit(grandchild, child));
  };
  roots?.forEach((root) => visit(root));
  const numbers = numberChildren(
    store,
    kind,
    flat.map(({ child }) => child),
    updateDate,
  );
  const idOf = new Map(flat.map(({ child }, index) => [child, numbers[index].id]));
  return numbers.map(({ children: _children, ...record }, index) => {
    const { parent } = flat[index];
    return { ...record, parentId: parent ? idOf.get(parent) : (record['parentId'] ?? undefined) };
  });
}

/** Refuses a reference to a record that does not exist. */
export function requireRecord<T extends Doc>(
  { store }: Context,
  kind: string,
  id: number | null | undefined,
): T {
  const found = id == null ? undefined : store.get<T>(kind, id);
  if (!found) throw codedError(Codes.BAD_REQUEST, `No ${kind} with the identifier ${id}`);
  return found;
}
