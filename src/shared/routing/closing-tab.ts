import { DOCUMENT, inject, Injectable } from '@angular/core';
import { ChildrenOutletContexts } from '@angular/router';
import { confirmUnsavedChanges, LeavablePage } from './unsaved-changes.guard';

/** Whoever closes or reloads the tab is asked about unsaved changes, as when leaving a page: by the browser, in its words. */
@Injectable({ providedIn: 'root' })
export class ClosingTab {
  private readonly document = inject(DOCUMENT);
  private readonly outlets = inject(ChildrenOutletContexts);
  /** The application has asked already. */
  private isSettled = false;

  watch(): void {
    const window = this.document.defaultView!;
    window.addEventListener('beforeunload', (event) => {
      if (!this.isSettled && guardedPages(this.outlets).some(({ dirty }) => dirty))
        event.preventDefault();
    });
    // Safari's Back button may bring the application as it was left, but without its locks: it would write what it
    // remembers over what was recorded since.
    window.addEventListener('pageshow', ({ persisted }) => {
      if (persisted) this.reloadAtOnce();
    });
  }

  async reload(): Promise<void> {
    for (const page of guardedPages(this.outlets)) if (!(await page.confirmLeave())) return;
    this.reloadAtOnce();
  }

  private reloadAtOnce(): void {
    this.isSettled = true;
    this.document.location.reload();
  }
}

/** The page on screen, after those around it, as far as their routes ask about changes. */
function guardedPages(outlets: ChildrenOutletContexts): LeavablePage[] {
  const context = outlets.getContext('primary');
  if (!context?.outlet?.isActivated) return [];
  const page = context.outlet.component as LeavablePage;
  const isGuarded = context.route?.routeConfig?.canDeactivate?.includes(confirmUnsavedChanges);
  return [...(isGuarded ? [page] : []), ...guardedPages(context.children)];
}
