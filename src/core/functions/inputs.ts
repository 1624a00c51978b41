import { ElementRef, isSignal } from '@angular/core';
import { isNilOrBlank, isNotNil, toBoolean } from './values';

/** An input of the screen, or a component that behaves as one. */
export interface InputElement {
  value?: unknown;
  tabIndex?: number | string;
  /** Components may declare it in lower case. */
  tabindex?: number | string;
  disabled?: unknown;
  hidden?: unknown;
  /** Of a component, which then shows its value only. */
  readonly?: unknown;
  /** Of a component: where it stands on the page. */
  element?: HTMLElement;
  focus?(): void;
}

export type InputOrRef = InputElement | ElementRef | null | undefined;

export interface FocusInputOptions {
  /** Passes over inputs that hold a value. */
  excludeEmptyInput?: boolean;
}

export function asInputElement(object: unknown): InputElement | undefined {
  if (isInputElement(object)) return object;
  const element = (object as ElementRef | null | undefined)?.nativeElement;
  return isInputElement(element) ? element : undefined;
}

export function focusInput(object: InputOrRef): void {
  const input = asInputElement(object);
  if (input?.focus) input.focus();
  else console.warn('Trying to focus on this element:', object);
}

export function setTabIndex(object: InputOrRef, tabIndex: number): void {
  const element = (object as ElementRef | null | undefined)?.nativeElement;
  if (object instanceof HTMLElement) object.tabIndex = tabIndex;
  else if (isInputElement(object)) object.tabindex = tabIndex;
  else if (isInputElement(element)) element.tabIndex = tabIndex;
  else console.warn('Trying to change tabindex on this element:', object);
}

function isInputElement(object: unknown): object is InputElement {
  return (
    isNotNil(object) &&
    typeof object === 'object' &&
    ('value' in object || 'tabindex' in object || 'tabIndex' in object)
  );
}

/** A quick user types there already: a field that gets the focus by itself would take the rest of it. */
export function isTypedIn(place: HTMLElement): boolean {
  const { activeElement } = document;
  return place.contains(activeElement) && !!activeElement?.matches('input, textarea');
}

/** Selects the whole text of the event's input, so that typing replaces it. */
export function selectInputContent(event: Event): boolean {
  if (event.defaultPrevented) return false;
  const input = event.target as Partial<HTMLInputElement> | null;
  if (typeof input?.select !== 'function') return true;
  if (isNilOrBlank(input.value)) return false;
  try {
    input.select();
    // Of a long text, the browser has shown the end, where the caret was.
    input.scrollLeft = 0;
    return true;
  } catch (error) {
    console.error('Could not select input content', error);
    return false;
  }
}

/** For templates: of a listener that answers false, the click is cancelled, and no keyboard may open on a phone. */
export function selectOnClick(event: Event): void {
  selectInputContent(event);
}

/** For clicks: Ctrl, or Command on a Mac, where Ctrl makes a right click of it. */
export function hasControlKey(event: Event | null | undefined): boolean {
  const { ctrlKey, metaKey } = (event ?? {}) as Partial<MouseEvent>;
  return !!ctrlKey || !!metaKey;
}

/** Without an end, places the caret. */
export function selectInputRange(input: unknown, start: number, end = start): boolean {
  const element = input as Partial<HTMLInputElement> | null | undefined;
  if (typeof element?.setSelectionRange !== 'function') return true;
  if (isNilOrBlank(element.value)) return false;
  try {
    element.setSelectionRange(start, end);
    return true;
  } catch (error) {
    console.error('Could not select input range', error);
    return false;
  }
}

/** -1 when there is no caret, or when it stands before the text. */
export function getCaretPosition(input: unknown): number {
  const element = input as Partial<HTMLInputElement> | null | undefined;
  if (!element?.selectionStart) return -1;
  const { selectionStart, selectionEnd, selectionDirection } = element;
  if (!selectionDirection || selectionDirection === 'backward') return selectionStart;
  return selectionEnd ?? selectionStart;
}

/**
 * Moves the caret of a masked input past the next separator, or before the previous one. The key that asked for it is
 * then used up; with no separator left, it does its usual work.
 */
export function moveInputCaretToSeparator(
  event: KeyboardEvent,
  separator: string,
  forward = true,
): boolean {
  if (event.defaultPrevented || !separator) return false;
  const input = event.target as HTMLInputElement | null;
  if (!input) return true;
  const caret = getCaretPosition(input);
  console.debug(`caretPosition=${caret}`);
  if (caret === -1) return true;
  const { value } = input;
  if (isNilOrBlank(value)) return false;
  const found = forward ? value.indexOf(separator, caret) : value.lastIndexOf(separator, caret - 1);
  const isOutermost = forward ? found === value.length - 1 : found === 0;
  if (found === -1 || isOutermost) return true;
  if (!selectInputRange(input, forward ? found + 1 : found - 1)) {
    console.error('Could not move caret to next separator');
    return false;
  }
  event.preventDefault();
  event.stopPropagation();
  return true;
}

/** Refuses the keys that type a character which no number holds. */
export function filterNumberInput(
  event: KeyboardEvent,
  allowDecimals: boolean,
  decimalSeparator?: string,
): void {
  // Keys without a character have longer names: "Tab", "ArrowLeft".
  const isCharacter = event.key?.length === 1 && !event.ctrlKey && !event.metaKey;
  const separators = decimalSeparator || '.,';
  const allowed = /[\d-]/.test(event.key) || (allowDecimals && separators.includes(event.key));
  if (isCharacter && !allowed) event.preventDefault();
}

/** For `focusin`. Without it, some keyboards on the screen move on by themselves, and never send Enter. */
export function hintEnter({ target }: Event): void {
  if (target instanceof HTMLInputElement) target.enterKeyHint = 'next';
}

/** Focuses the next input that can be used, in page order. False when there is none; without an event, the first. */
export function focusNextInput(
  event: Event | null | undefined,
  inputs: Iterable<InputOrRef>,
  options?: FocusInputOptions,
): boolean {
  return focus(inputsBeside(event, inputs, Node.DOCUMENT_POSITION_FOLLOWING, options).at(0));
}

export function focusPreviousInput(
  event: Event | null | undefined,
  inputs: Iterable<InputOrRef>,
  options?: FocusInputOptions,
): boolean {
  return focus(inputsBeside(event, inputs, Node.DOCUMENT_POSITION_PRECEDING, options).at(-1));
}

function focus(input: InputElement | undefined): boolean {
  if (input) focusInput(input);
  return !!input;
}

/** The usable inputs that stand before or after the event's target. */
function inputsBeside(
  event: Event | null | undefined,
  inputs: Iterable<InputOrRef>,
  side: number,
  options?: FocusInputOptions,
): InputElement[] {
  // Used up: the browser would move the focus too.
  event?.preventDefault();
  event?.stopPropagation();
  const target = event?.target;
  return Array.from(inputs, asInputElement).filter(
    (input): input is InputElement =>
      !!input &&
      isUsable(input) &&
      (!options?.excludeEmptyInput || isNilOrBlank(read(input.value))) &&
      (!(target instanceof Node) || standsBeside(input, target, side)),
  );
}

function standsBeside(input: InputElement, target: Node, side: number): boolean {
  const element = placeOf(input);
  if (!element || element.contains(target)) return false;
  return (target.compareDocumentPosition(element) & side) !== 0;
}

function isUsable(input: InputElement): boolean {
  // Older web views can't tell what is visible.
  const isVisible = placeOf(input)?.checkVisibility?.() ?? true;
  return (
    isVisible && ![input.disabled, input.hidden, input.readonly].some((it) => toBoolean(read(it)))
  );
}

function placeOf(input: InputElement): HTMLElement | undefined {
  return input instanceof HTMLElement ? input : input.element;
}

/** Components declare such members as signals, too. */
function read(member: unknown): unknown {
  return isSignal(member) ? member() : member;
}
