import { Injectable, Pipe, PipeTransform } from '@angular/core';
import {
  escapeHtml,
  isNilOrBlank,
  isString,
  matchesEverything,
  searchPattern,
} from '@core/functions';

/** Gives markup in which the searched text is bold and everything else shows literally. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'highlight' })
export class HighlightPipe implements PipeTransform {
  transform(value: unknown, options?: { search?: unknown }): string {
    return splitByMatches(value, options?.search)
      .map((part, index) => (index % 2 ? `<b>${escapeHtml(part)}</b>` : escapeHtml(part)))
      .join('');
  }
}

/** Cuts a text into what is not searched and what is, in turns. */
export function splitByMatches(value: unknown, search: unknown): string[] {
  const text = String(value ?? '');
  if (!isString(search) || isNilOrBlank(search) || matchesEverything(search)) return [text];
  return text.split(new RegExp(`( ?${searchPattern(search)})`, 'iu'));
}
