/** A failure that the user may see. `message` is a translation key. */
export interface AppError {
  code: number;
  message: string;
  details?: unknown;
  /** The server's own code, when no message goes with it. */
  serverCode?: number;
  stack?: string;
  /** Data for an error report. */
  context?: unknown;
}
