/*
 * Writes one reference item or a list of them as text; `paths` is handed on unchanged in both
 * cases.
 */
import { Injectable, Pipe, PipeTransform } from '@angular/core';
import { referentialsToString, referentialToString } from '@core/model';

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'referentialToString' })
export class ReferentialToStringPipe implements PipeTransform {
  transform(value: unknown, paths?: readonly string[]): string {
    return Array.isArray(value)
      ? referentialsToString(value, paths)
      : referentialToString(value, paths);
  }
}
