/*
 * Lets templates test, count and pick from lists that may be missing. Most of the work is left to
 * the shared array functions. The pipes are pure, so a list changed in place keeps its old result
 * until another array is passed.
 */
import { Injectable, Pipe, PipeTransform } from '@angular/core';
import {
  arraySize,
  firstArrayValue,
  isEmptyArray,
  isNotEmptyArray,
  isNotNil,
} from '@core/functions';

type List<T = unknown> = readonly T[] | null | undefined;

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'isNotEmptyArray' })
export class IsNotEmptyArrayPipe implements PipeTransform {
  transform(list: List): boolean {
    return isNotEmptyArray(list);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'isEmptyArray' })
export class IsEmptyArrayPipe implements PipeTransform {
  transform(list: List): boolean {
    return isEmptyArray(list);
  }
}

export interface ArrayLengthOptions {
  lessThan?: number;
  greaterThan?: number;
  equals?: number;
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'isArrayLength' })
export class IsArrayLengthPipe implements PipeTransform {
  transform(list: List, { lessThan, greaterThan, equals }: ArrayLengthOptions): boolean {
    const size = arraySize(list);
    // The first limit given decides alone: with `lessThan` 3 and `greaterThan` 1, only size < 3 is
    // tested. A limit of 0 counts as given.
    if (isNotNil(lessThan)) return size < lessThan;
    if (isNotNil(greaterThan)) return size > greaterThan;
    return size === equals;
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'arrayFirst' })
export class ArrayFirstPipe implements PipeTransform {
  transform<T>(list: List<T>): T | undefined {
    return firstArrayValue(list);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'arrayPluck' })
export class ArrayPluckPipe implements PipeTransform {
  transform<T, K extends keyof T>(
    list: List<T | null | undefined>,
    { property, omitNil }: { property: K; omitNil?: boolean },
  ): (T[K] | undefined)[] {
    // A missing item gives undefined, so values keep the positions of their items: 1, undefined
    // for an item with 1 and a null. With `omitNil` only 1 remains.
    const values = (list ?? []).map((item) => item?.[property]);
    return omitNil ? values.filter(isNotNil) : values;
  }
}
