import { Location } from '@angular/common';
import { inject, Injectable } from '@angular/core';

type State = Record<string, unknown> | null;

/**
 * Keeps what was typed on a page in its entry of the browser's history, for a side trip to another page: the page is
 * destroyed meanwhile, and built again on the way back.
 */
@Injectable({ providedIn: 'root' })
export class PageDraft {
  private readonly location = inject(Location);

  /** To be called before the page is left. Dates become ISO 8601 texts. */
  keep(draft: object): void {
    const state = this.location.getState() as State;
    this.replaceState({ ...state, draft: JSON.stringify(draft) });
  }

  /** What the page has kept; once only, so that a later reload shows what is stored. */
  take(): Record<string, unknown> | undefined {
    const { draft, ...state } = (this.location.getState() as State) ?? {};
    if (typeof draft !== 'string') return undefined;
    this.replaceState(state);
    return JSON.parse(draft);
  }

  private replaceState(state: object): void {
    this.location.replaceState(this.location.path(true), '', state);
  }
}
