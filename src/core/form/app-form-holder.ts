/*
 * Lets code keep one reference to a form before it exists. Reads and marks go through the
 * delegate, which is a shared inert form while the getter yields nothing. Marks made in that time
 * are lost, not repeated on the real form later. Code that needs the real form awaits
 * waitDelegate, which polls the same getter.
 */
import { sleep } from '@core/functions';
import { ChildForm, FormUpdateOptions } from './child-form';

export interface WaitDelegateOptions {
  checkTimeMs?: number;
  maxTimeoutMs?: number;
  /** When the time-out began to count; by default at the end of the first wait. */
  startTime?: number;
}

/**
 * Frozen because all holders share this one object.
 */
const NULL_FORM: ChildForm = Object.freeze({
  enabled: false,
  disabled: true,
  dirty: false,
  valid: false,
  invalid: false,
  pending: false,
  empty: true,
  error: null,
  disable() {},
  enable() {},
  markAsPristine() {},
  markAsUntouched() {},
  markAsTouched() {},
  markAsDirty() {},
});

/** Stands for a form that is created later, or replaced: asks for it at every call. */
export class AppFormHolder<F extends ChildForm = ChildForm> implements ChildForm {
  /** Empty, disabled, neither valid nor invalid. */
  static readonly NULL_FORM = NULL_FORM;

  constructor(private readonly getter: () => F | null | undefined) {}

  get delegate(): F | ChildForm {
    return this.getter() ?? NULL_FORM;
  }

  /**
   * Asks before it sleeps, so an existing form is returned without delay. Without a time-out, or
   * with 0, it polls until a form appears.
   */
  async waitDelegate(options: WaitDelegateOptions = {}): Promise<F> {
    const { checkTimeMs = 100, maxTimeoutMs } = options;
    let { startTime } = options;
    for (;;) {
      const form = this.getter();
      if (form) return form;
      if (maxTimeoutMs && startTime && Date.now() >= startTime + maxTimeoutMs) {
        throw new Error('Timeout exception. Cannot get form instance');
      }
      await sleep(checkTimeMs);
      // A start given by the caller is kept, so several waits can share one deadline. Otherwise,
      // with a check every 100 ms and a time-out of 200, the wait fails after 300.
      startTime ??= Date.now();
    }
  }

  get enabled(): boolean {
    return this.delegate.enabled;
  }
  get disabled(): boolean {
    return this.delegate.disabled;
  }
  get error(): string | null {
    return this.delegate.error;
  }
  get invalid(): boolean {
    return this.delegate.invalid;
  }
  get valid(): boolean {
    return this.delegate.valid;
  }
  get dirty(): boolean {
    return this.delegate.dirty;
  }
  get empty(): boolean {
    return this.delegate.empty;
  }
  get pending(): boolean {
    return this.delegate.pending;
  }

  disable(options?: FormUpdateOptions): void {
    return this.delegate.disable(options);
  }
  enable(options?: FormUpdateOptions): void {
    return this.delegate.enable(options);
  }
  markAsPristine(options?: FormUpdateOptions): void {
    return this.delegate.markAsPristine(options);
  }
  markAsUntouched(options?: FormUpdateOptions): void {
    return this.delegate.markAsUntouched(options);
  }
  markAsTouched(options?: FormUpdateOptions): void {
    return this.delegate.markAsTouched(options);
  }
  markAsDirty(options?: FormUpdateOptions): void {
    return this.delegate.markAsDirty(options);
  }
}
