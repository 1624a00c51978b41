interface Ranked {
  rankOrder?: number | null;
}

/** 0 when nothing has a rank. */
export function getMaxRankOrder(items: readonly Ranked[] | null | undefined): number {
  return (items ?? []).reduce((max, { rankOrder }) => Math.max(max, rankOrder ?? 0), 0);
}

/** Numbers the items without a rank behind all others, in list order. */
export function fillRankOrder(items: Ranked[] | null | undefined): void {
  let max = getMaxRankOrder(items);
  items?.filter(({ rankOrder }) => !rankOrder).forEach((item) => (item.rankOrder = ++max));
}

/** Whether each rank stands once; two items without one share it. */
export function isRankOrderValid(items: readonly Ranked[] | null | undefined): boolean {
  const ranks = (items ?? []).map(({ rankOrder }) => rankOrder ?? undefined);
  return new Set(ranks).size === ranks.length;
}
