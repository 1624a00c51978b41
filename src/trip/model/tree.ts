import { isNil, isNotNil } from '@core/functions';
import { PlainObject } from '@core/model';

interface Node<T> {
  id?: number | null;
  label?: string | null;
  parent?: T | null;
  parentId?: number | null;
  children: T[];
}

/** Records of a tree in one list, parents first. Each child names its parent's number, so all but the leaves need one. */
export function treeToArray<T extends Node<T>>(
  node: T,
  toRecord: (node: T) => PlainObject,
  parent?: PlainObject,
): PlainObject[] {
  const record = toRecord(node);
  if (parent) {
    if (isNil(parent['id'])) {
      throw new Error(
        `Cannot convert batch tree into array: No id found for batch ${parent['label']}!`,
      );
    }
    record['parentId'] = parent['id'];
  }
  delete record['parent'];
  return [record, ...node.children.flatMap((child) => treeToArray(child, toRecord, record))];
}

/** Hangs each node of a list under the one whose number it names, and gives those that stand alone. */
export function arrayToTrees<T extends Node<T>>(nodes: T[]): T[] {
  const byId = new Map(nodes.filter(({ id }) => isNotNil(id)).map((node) => [node.id, node]));
  const roots: T[] = [];
  for (const node of nodes) {
    const parent = isNil(node.parentId) ? undefined : byId.get(node.parentId);
    if (!parent || parent === node) {
      roots.push(node);
      continue;
    }
    node.parent = parent;
    parent.children.push(node);
  }
  return roots;
}
