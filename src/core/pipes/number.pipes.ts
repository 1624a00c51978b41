/*
 * Turns numbers into text, a parity or an absolute value for templates. The two ways of writing a
 * number share one private method, which reads the current language at each call: `transform`
 * rounds and groups digits for reading, `toInput` does neither for a field.
 */
import { inject, Injectable, Pipe, PipeTransform } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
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
    // Compared with 0 and not with 1, because the remainder keeps the sign: -3 % 2 is -1.
    return value % 2 !== 0;
  }
}

/** In the language of the interface. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'numberFormat' })
export class NumberFormatPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(value: number | string | null | undefined, maximumFractionDigits = 3): string {
    if (isNil(value)) return '';
    if (isString(value)) return value;
    return this.write(value, { maximumFractionDigits });
  }

  /** As one types it: with all decimals, and no groups of digits. */
  toInput(value: number): string {
    return this.write(value, { maximumFractionDigits: 20, useGrouping: false });
  }

  private write(value: number, options: Intl.NumberFormatOptions): string {
    // Language tags take a hyphen: `toLocaleString` throws a RangeError on "fr_FR". Without a
    // current language, undefined selects the default locale of the runtime.
    const language = this.translate.getCurrentLang()?.replace('_', '-');
    return value.toLocaleString(language, options);
  }
}

/** A figure in a table, as it reads in its field. */
@Pipe({ name: 'typedNumber' })
export class TypedNumberPipe implements PipeTransform {
  private readonly numbers = inject(NumberFormatPipe);

  transform(value: number | null | undefined): string {
    return isNil(value) ? '' : this.numbers.toInput(value);
  }
}
