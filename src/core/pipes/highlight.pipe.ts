import { Injectable, Pipe, PipeTransform } from '@angular/core';
import { escapeHtml, isString, matchesEverything, searchPattern } from '@core/functions';

/** Gives markup in which the searched text is bold and everything else shows literally. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'highlight' })
export class HighlightPipe implements PipeTransform {
  transform(value: unknown, options?: { search?: unknown }): string {
    const text = String(value ?? '');
    const search = options?.search;
    if (!isString(search) || !search || matchesEverything(search)) return escapeHtml(text);

    let markup = '';
    let end = 0;
    for (const match of text.matchAll(new RegExp(` ?${searchPattern(search)}`, 'giu'))) {
      markup += `${escapeHtml(text.slice(end, match.index))}<b>${escapeHtml(match[0])}</b>`;
      end = match.index + match[0].length;
    }
    return markup + escapeHtml(text.slice(end));
  }
}
