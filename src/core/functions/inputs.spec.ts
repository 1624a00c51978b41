/*
 * Runs the input helpers on inputs attached to the document, with keydown events dispatched on
 * them. No listener is registered here: dispatching gives the event its target, and the test then
 * hands the event to the helper itself. What counts afterwards is the focused element, the caret
 * or selection, and whether the event was cancelled.
 */
import { signal } from '@angular/core';
import {
  filterNumberInput,
  focusNextInput,
  focusPreviousInput,
  moveInputCaretToSeparator,
  selectInputContent,
} from '.';

function inputs(...settings: Partial<HTMLInputElement>[]): HTMLInputElement[] {
  document.body.innerHTML = '';
  return settings.map((setting) => {
    const input = document.createElement('input');
    Object.assign(input, setting);
    // Only attached elements take the focus, and the order of appending is the page order by which
    // the next and previous inputs are found.
    document.body.append(input);
    return input;
  });
}

function keyOn(target: HTMLInputElement, key: string, init?: KeyboardEventInit): KeyboardEvent {
  // Without cancelable, preventDefault would have no effect and defaultPrevented would stay false.
  const event = new KeyboardEvent('keydown', { key, cancelable: true, bubbles: true, ...init });
  target.dispatchEvent(event);
  return event;
}

it('moves the focus to the nearest usable input and uses up the key', () => {
  const list = inputs({}, {}, {}, { disabled: true }, {}, {});
  const event = keyOn(list[2], 'Enter');
  expect(focusNextInput(event, list)).toBe(true);
  expect(document.activeElement).toBe(list[4]);
  expect(event.defaultPrevented).toBe(true);
  focusPreviousInput(keyOn(list[2], 'Enter'), list);
  expect(document.activeElement).toBe(list[1]);
  expect(focusNextInput(keyOn(list[5], 'Enter'), list)).toBe(false);
});

it('finds the first empty input of a form', () => {
  const list = inputs({ value: 'a' }, { value: '' }, {});
  // Without an event there is no position to start from, so the whole list counts: the wrapped
  // first input is unwrapped and passed over because it holds 'a', null is dropped, and list[1] is
  // the first empty one.
  focusNextInput(null, [{ nativeElement: list[0] }, null, ...list], {
    excludeEmptyInput: true,
  });
  expect(document.activeElement).toBe(list[1]);
});

it('goes on to components, whose members may be signals', () => {
  const [first, closed, second, third] = inputs({}, {}, {}, {});
  // The value key makes the plain object count as an input, and element gives its place on the
  // page.
  const asComponent = (element: HTMLInputElement, members: object) => ({
    ...{ value: null, element, focus: () => element.focus() },
    ...members,
  });
  const list = [
    first,
    asComponent(closed, { disabled: signal(true) }),
    asComponent(second, { readonly: signal(true) }),
    asComponent(third, { hidden: signal(false), disabled: false }),
  ];
  focusNextInput(keyOn(first, 'Enter'), list);
  expect(document.activeElement).toBe(third);
});

// The separators of '12:34:56' are at 2 and 5: forward from 1 lands after the first, at 3, and
// backward from 7 lands before the second, at 4. A separator that ends the text is no target, and
// a caret at 0 is read as no caret, so the last two rows stay put.
it.each([
  ['12:34:56', 1, true, 3],
  ['12:34:56', 7, false, 4],
  ['12:34:', 4, true, 4],
  ['12:34', 0, true, 0],
])('in %o, moves the caret from %i (forward: %o) to %i', (value, caret, forward, expected) => {
  const [input] = inputs({ value });
  input.setSelectionRange(caret, caret);
  const event = keyOn(input, ':');
  moveInputCaretToSeparator(event, ':', forward);
  expect(input.selectionStart).toBe(expected);
  expect(event.defaultPrevented).toBe(caret !== expected);
});

it.each([
  {
    decimals: false,
    separator: undefined,
    allowed: ['0', '-', 'Tab', 'ArrowLeft', 'Backspace'],
    refused: ['a', '.', ',', '%', '(', ' '],
  },
  { decimals: true, separator: undefined, allowed: ['.', ','], refused: ['e'] },
  { decimals: true, separator: ',', allowed: [','], refused: ['.'] },
])('lets through $allowed and refuses $refused', ({ decimals, separator, allowed, refused }) => {
  const [input] = inputs({});
  const passes = (key: string) => {
    const event = keyOn(input, key);
    filterNumberInput(event, decimals, separator);
    return !event.defaultPrevented;
  };
  // One comparison covers both lists: a refused key that passes, or an allowed one that is
  // stopped, changes the filtered result.
  expect([...allowed, ...refused].filter(passes)).toEqual(allowed);
});

it('selects the text of an input, unless it is blank', () => {
  const [full, blank] = inputs({ value: 'text' }, { value: ' ' });
  expect(selectInputContent(keyOn(full, 'a'))).toBe(true);
  expect(full.selectionEnd).toBe(4);
  expect(selectInputContent(keyOn(blank, 'a'))).toBe(false);
});
