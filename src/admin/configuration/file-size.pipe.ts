/*
 * Divides a number of bytes by 1024 until it suits one of the translated units, then writes it
 * with the decimal mark of the language.
 */
import { inject, Pipe, PipeTransform } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { decimalMark } from '@core/functions';

/** A number of bytes in the unit that suits it. */
@Pipe({ name: 'fileSize' })
export class FileSizePipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(bytes: number | null = 0, precision = 2): string {
    if (bytes === null || !Number.isFinite(bytes)) return '?';
    const units: string[] = this.translate.instant('CONFIGURATION.CACHE.UNITS').split(' ');
    let value = bytes;
    // Stops at the last unit, so units[0] exists for the largest values too.
    while (value >= 1024 && units.length > 1) {
      value /= 1024;
      units.shift();
    }
    return `${value.toFixed(precision).replace('.', decimalMark())} ${units[0]}`;
  }
}
