import { afterNextRender, ElementRef, Injector } from '@angular/core';

/**
 * For a form whose last row holds the button that adds another: that button goes with the next drawing, and would leave
 * who works by keyboard at the top of the page.
 */
export function focusLastRow(injector: Injector, rows = '.row', field = 'mat-select'): void {
  const form = injector.get<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const focus = () =>
    [...form.querySelectorAll(rows)].at(-1)?.querySelector<HTMLElement>(field)?.focus();
  afterNextRender(focus, { injector });
}
