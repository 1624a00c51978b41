import { filter, first, firstValueFrom, Observable } from 'rxjs';
import { isNotNil } from './values';

export function filterNotNil<T>(source: Observable<T>): Observable<NonNullable<T>> {
  return source.pipe(filter(isNotNil));
}

/** Fails when the source ends without such a value, as do the promises below. */
export function firstNotNil<T>(source: Observable<T>): Observable<NonNullable<T>> {
  return source.pipe(first(isNotNil));
}

export function firstNotNilPromise<T>(source: Observable<T>): Promise<NonNullable<T>> {
  return firstValueFrom(firstNotNil(source));
}

export async function firstTruePromise(source: Observable<unknown>): Promise<true> {
  await firstValueFrom(source.pipe(first((value) => value === true)));
  return true;
}

export async function firstFalsePromise(source: Observable<unknown>): Promise<false> {
  await firstValueFrom(source.pipe(first((value) => value === false)));
  return false;
}
