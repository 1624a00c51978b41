import { ResponseCache } from '@core/storage/response-cache';

/** Groups of the response cache that hold what forms know of programs and strategies. */
export const PROGRAM_CACHE_GROUP = 'program';
export const STRATEGY_CACHE_GROUP = 'strategy';

/** Belongs after every write of reference data: forms read programs, and what these measure, from the server again. */
export async function dropCachedPrograms(cache: ResponseCache): Promise<void> {
  await Promise.all(
    [PROGRAM_CACHE_GROUP, STRATEGY_CACHE_GROUP].map((group) => cache.clearGroup(group)),
  );
}
