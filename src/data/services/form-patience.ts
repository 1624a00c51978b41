import { inject, Injectable, InjectionToken } from '@angular/core';
import { sleep } from '@core/functions';

/** How long a form waits for the server, in milliseconds. */
export const FORM_PATIENCE_MS = new InjectionToken<number>('FORM_PATIENCE_MS', {
  factory: () => 10_000,
});

@Injectable({ providedIn: 'root' })
export class FormPatience {
  private readonly patienceMs = inject(FORM_PATIENCE_MS);

  /** Nothing when a form has waited long enough. */
  waitFor<T>(outcome: Promise<T>): Promise<T | void> {
    return Promise.race([outcome, sleep(this.patienceMs)]);
  }
}
