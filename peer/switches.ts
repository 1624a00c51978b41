import type { ShortAnswer } from './short-answers';

export interface LogEntry {
  time: string;
  operation: string | null;
  fields: string[];
  variables: Record<string, unknown>;
}

const OFF = {
  /** Milliseconds before each answer, to every operation or only to the one named. */
  delay: null as { ms: number; operation?: string } | null,
  /** Requests stay without any answer. */
  silent: false,
  /** Everything is answered with this status and the page of a portal that wants a login. */
  portal: null as number | null,
  /** Operations that fail when they come next; without a name, the next one. */
  failures: [] as { operation?: string; code?: number; message?: string }[],
  /** Operations that are carried out, but whose answer gets lost. */
  lostAnswers: [] as string[],
  /** What is answered of a saved record, where that isn't all of it. */
  shortAnswers: null as ShortAnswer | null,
  /** How many more tokens are refused when they are presented. */
  refusedTokens: 0,
  /** Every token is refused, also in the headers of other requests. */
  refuseTokens: false,
  /** Tokens made before this time, in milliseconds, have expired. */
  tokensSince: 0,
  badChallenge: false,
  /** The software version to report. */
  version: null as string | null,
  /** E-mail confirmations are answered with false. */
  refuseConfirmation: false,
  /** Choose the older sub-protocol when a socket offers both. */
  olderSockets: false,
};

/** Faults that tests switch on, and what the peer has received. All stay off unless it was started for tests. */
export class Switches {
  values = structuredClone(OFF);
  log: LogEntry[] = [];
  /** Links that a real server would send by e-mail. */
  messages: { email: string; link: string }[] = [];

  constructor(private readonly isTest = false) {}

  set(values: Partial<typeof OFF>): void {
    const names = Object.keys(OFF);
    const unknown = Object.keys(values).find((name) => !names.includes(name));
    if (unknown) throw new Error(`No switch "${unknown}"; there are ${names.join(', ')}`);
    Object.assign(this.values, values);
  }

  reset(): void {
    this.values = structuredClone(OFF);
    this.log = [];
    this.messages = [];
  }

  refusesNextToken(): boolean {
    return (
      this.values.refuseTokens || (this.values.refusedTokens > 0 && this.values.refusedTokens-- > 0)
    );
  }

  note(operation: string | null, fields: string[], variables: Record<string, unknown>): void {
    if (!this.isTest) return;
    this.log.push({ time: new Date().toISOString(), operation, fields, variables });
  }

  /** `names` are the name of the operation and those of its root fields. */
  delayOf(names: string[]): number {
    const { delay } = this.values;
    return delay && (!delay.operation || names.includes(delay.operation)) ? delay.ms : 0;
  }

  takeFailure(names: string[]) {
    return take(this.values.failures, ({ operation }) => !operation || names.includes(operation));
  }

  losesAnswer(names: string[]): boolean {
    return take(this.values.lostAnswers, (name) => names.includes(name)) !== undefined;
  }
}

function take<T>(items: T[], test: (item: T) => boolean): T | undefined {
  const index = items.findIndex(test);
  return index < 0 ? undefined : items.splice(index, 1)[0];
}
