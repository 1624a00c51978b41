import type { Observable } from 'rxjs';

/** What the frame around an editor shows of it, and asks it to do. */
export interface EditedPage {
  readonly title$: Observable<string>;
  readonly defaultBackHref?: string;
  readonly isNewData: boolean;
  readonly loading: boolean;
  readonly dirty: boolean;
  readonly enabled: boolean;
  readonly disabled: boolean;
  readonly canReset: boolean;
  readonly canSave: boolean;
  readonly error: string | null;
  readonly debug: boolean;
  save(event?: Event): Promise<boolean>;
  saveAndClose(event?: Event): Promise<unknown>;
  close(event?: Event): Promise<unknown>;
  cancel(event?: Event): Promise<unknown>;
  delete(event?: Event): Promise<unknown>;
  reloadWithConfirmation(): Promise<unknown>;
}
