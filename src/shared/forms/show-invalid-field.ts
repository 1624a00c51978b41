/** At once, and only when it is needed: scrolling closes the list of suggestions that the user may have opened since. */
const IN_SIGHT: ScrollIntoViewOptions = { block: 'nearest', behavior: 'instant' };

/** On a phone or in a long list, the first wrong field may be far from the button that was refused. */
export function showInvalidField(element: Element): void {
  element.querySelector('.mat-form-field-invalid')?.scrollIntoView(IN_SIGHT);
}
