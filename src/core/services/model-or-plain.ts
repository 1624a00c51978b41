/*
 * Gives server records either as models built by `fromObject` or, when `toEntity` is exactly
 * false, as they came.
 */
import { LoadResult } from '@core/functions';

interface Model<T, S> {
  fromObject(source: S | null | undefined): T | undefined;
}

export interface ModelOptions {
  /** False: plain records, as the server sent them. */
  toEntity?: boolean;
}

export function modelOrPlain<T, S>(model: Model<T, S>, source: S, options?: ModelOptions): T {
  return options?.toEntity === false ? (source as unknown as T) : model.fromObject(source)!;
}

/**
 * Missing data gives an empty list, while `total` is passed on even when it is undefined.
 */
export function modelsOrPlain<T, S>(
  model: Model<T, S>,
  { data, total }: { data?: S[] | null; total?: number },
  options?: ModelOptions,
): LoadResult<T> {
  return { data: (data ?? []).map((source) => modelOrPlain(model, source, options)), total };
}
