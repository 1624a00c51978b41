import { Injectable, Pipe, PipeTransform } from '@angular/core';
import { isNil, isString } from '@core/functions';

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'mathAbs' })
export class MathAbsPipe implements PipeTransform {
  transform<N extends null | undefined = never>(value: number | N): number | N {
    return isNil(value) ? value : Math.abs(value);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'even' })
export class EvenPipe implements PipeTransform {
  transform(value: number): boolean {
    return value % 2 === 0;
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'odd' })
export class OddPipe implements PipeTransform {
  transform(value: number): boolean {
    return value % 2 !== 0;
  }
}

/** In the way of the device's language, with at most three decimals. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'numberFormat' })
export class NumberFormatPipe implements PipeTransform {
  transform(value: number | string | null | undefined): string {
    if (isNil(value)) return '';
    return isString(value) ? value : value.toLocaleString(undefined, { maximumFractionDigits: 3 });
  }
}
