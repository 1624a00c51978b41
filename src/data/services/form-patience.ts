import { sleep } from '@core/functions';

/** How long a form waits for the server. */
const FORM_PATIENCE_MS = 10_000;

/** Nothing when a form has waited long enough. */
export function inTimeOfForm<T>(outcome: Promise<T>): Promise<T | void> {
  return Promise.race([outcome, sleep(FORM_PATIENCE_MS)]);
}
