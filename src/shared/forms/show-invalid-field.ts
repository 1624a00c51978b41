import { isPlatform } from '@ionic/angular';

/** At once, and only when it is needed: scrolling closes the list of suggestions that the user may have opened since. */
const IN_SIGHT: ScrollIntoViewOptions = { block: 'nearest', behavior: 'instant' };

/**
 * On a phone or in a long list, the first wrong field may be far from the button that was refused. At a desk, it takes the
 * focus, and so is read out: a phone's keyboard would cover the others.
 */
export function showInvalidField(element: Element): void {
  const field = element.querySelector('.mat-form-field-invalid');
  field?.scrollIntoView(IN_SIGHT);
  if (isPlatform('mobile')) return;
  field?.querySelector<HTMLElement>('input:not([hidden]), textarea, mat-select')?.focus();
}
