import { isNotNil } from '@core/functions';
import { Entity } from '@core/model';
import { OperationGroup } from './operation-group';

type Numbered = Partial<Pick<OperationGroup, 'id' | 'rankOrderOnPeriod'>>;

/** What a product or packet keeps of its operation group: enough to find it and to show it, without all its catch. */
export function parentOf({ id, rankOrderOnPeriod, metier }: OperationGroup): OperationGroup {
  return Object.assign(new OperationGroup(), { id, rankOrderOnPeriod, metier });
}

/** By the number of the server, else by that in the trip. The metier of a group may be corrected. */
export function isSameParent(a: Entity | null | undefined, b: Entity | null | undefined): boolean {
  if (!a || !b) return false;
  if (isNotNil(a.id) && isNotNil(b.id)) return a.id === b.id;
  const [rank, other] = [a, b].map((group) => (group as Numbered).rankOrderOnPeriod);
  return isNotNil(rank) && rank === other;
}
