export interface FormUpdateOptions {
  /** False: no change event and no redraw. */
  emitEvent?: boolean;
  onlySelf?: boolean;
}

/** What a tabbed editor aggregates: forms, tables and other editors. */
export interface ChildForm {
  readonly enabled: boolean;
  readonly disabled: boolean;
  readonly dirty: boolean;
  /** Not the opposite of `invalid`: neither holds while asynchronous checks run. */
  readonly valid: boolean;
  readonly invalid: boolean;
  readonly pending: boolean;
  readonly empty: boolean;
  readonly error: string | null;
  disable(options?: FormUpdateOptions): void;
  enable(options?: FormUpdateOptions): void;
  markAsPristine(options?: FormUpdateOptions): void;
  markAsUntouched(options?: FormUpdateOptions): void;
  markAsTouched(options?: FormUpdateOptions): void;
  markAsDirty(options?: FormUpdateOptions): void;
}
