/*
 * Picks a formatter for a measured value from the kind that pmfmKind finds for its PMFM, and gives
 * back plain text. Booleans become a sign here; dates, durations and coordinates go to their own
 * pipes. Other kinds pass through PmfmValuePipe, and a number that comes out of it is written by
 * NumberFormatPipe.
 */
import { inject, Injectable, Injector, Pipe, PipeTransform } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { DateValue } from '@core/functions';
import { DateFormatPipe, DurationPipe } from '@core/pipes/date.pipes';
import { LatLongFormatPipe } from '@core/pipes/lat-long.pipes';
import { NumberFormatPipe } from '@core/pipes/number.pipes';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { pmfmKind } from '@referential/model/pmfm-kind';
import { PmfmValuePipe } from './pmfm.pipes';

/** The value of a form as a table shows it: as it reads in its field. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'pmfmText' })
export class PmfmTextPipe implements PipeTransform {
  /**
   * Kept so that AccountService is looked up only when a coordinate is shown; the other kinds work
   * without it.
   */
  private readonly injector = inject(Injector);
  private readonly dates = inject(DateFormatPipe);
  private readonly durations = inject(DurationPipe);
  private readonly coordinates = inject(LatLongFormatPipe);
  private readonly numbers = inject(NumberFormatPipe);
  private readonly values = inject(PmfmValuePipe);

  transform(value: unknown, pmfm: PmfmLike): string {
    const kind = pmfmKind(pmfm);
    switch (kind) {
      case 'boolean':
        // Compared strictly: null, undefined or the text 'false' give an empty string, not ✘.
        return value === true ? '✔' : value === false ? '✘' : '';
      case 'date':
      case 'dateTime':
        return this.dates.transform(value as DateValue, { time: kind === 'dateTime' });
      case 'duration':
        return this.durations.transform(value as number);
      case 'latitude':
      case 'longitude':
        return this.coordinates.transform(value as number, {
          type: kind,
          pattern: this.injector.get(AccountService).latLongFormat,
        });
      default: {
        // Without the fallback, String() would print a missing result as 'null' or 'undefined'.
        const shown = this.values.transform(value, { pmfm }) ?? '';
        return typeof shown === 'number' ? this.numbers.toInput(shown) : String(shown);
      }
    }
  }
}
