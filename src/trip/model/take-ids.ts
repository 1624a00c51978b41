import { isNil } from '@core/functions';
import { Entity, EntitySource, EntityUtils } from '@core/model';

interface Child extends Entity {
  children?: Child[];
}

/**
 * Gives children the numbers and dates of their saved copies: first those with the same number, then by their content
 * those that the server had not numbered yet. Each copy serves once, and trees are compared level by level.
 */
export function takeIds<T extends Entity>(
  children: readonly T[] | null | undefined,
  saved: readonly EntitySource<T>[] | null | undefined,
  equals: (saved: EntitySource<T>, child: T) => boolean,
): void {
  const copies = [...(saved ?? [])] as (EntitySource<T> & Child)[];
  const take = (child: T, accepts: (copy: EntitySource<T> & Child) => boolean): boolean => {
    const index = copies.findIndex(accepts);
    if (index < 0) return false;
    const [copy] = copies.splice(index, 1);
    EntityUtils.copyIdAndUpdateDate(copy, child);
    const { children: grandchildren } = child as Child;
    if (grandchildren?.length) {
      takeIds(grandchildren, copy.children, equals as never);
    }
    return true;
  };
  const isNew = ({ id }: T) => isNil(id) || id < 0;
  const others = (children ?? []).filter(
    (child) => isNew(child) || !take(child, ({ id }) => id === child.id),
  );
  others.filter(isNew).forEach((child) => take(child, (copy) => equals(copy, child)));
}
