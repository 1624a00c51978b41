/*
 * Fires keydown events in the page and checks which shortcuts act, with a stub in place of the
 * modal controller that merely records what would open. Tests register through listen, place
 * elements with add and fire with press. The service is new for each test, but the body of the
 * page is shared and stands for what is open, so it is emptied afterwards.
 */
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { Hotkeys, MODAL_NAME_ATTRIBUTE, ShortcutOptions } from './hotkeys';

describe('Hotkeys', () => {
  const present = vi.fn();
  const create = vi.fn(async (_options: { componentProps: object }) => ({ present }));
  let hotkeys: Hotkeys;

  beforeEach(() => {
    vi.clearAllMocks();
    TestBed.configureTestingModule({
      providers: [{ provide: ModalController, useValue: { create } }],
    });
    // Creating the service already registers Shift+?, which is why the test of "?" adds no
    // shortcut.
    hotkeys = TestBed.inject(Hotkeys);
  });
  afterEach(() => document.body.replaceChildren());

  function add<E extends HTMLElement>(tag: string, attributes: Record<string, string> = {}): E {
    const element = document.createElement(tag) as E;
    Object.entries(attributes).forEach(([name, value]) => element.setAttribute(name, value));
    return document.body.appendChild(element);
  }

  function press(init: KeyboardEventInit, target: Element = document.body): KeyboardEvent {
    // Shortcuts listen on the document, so the event must bubble up to it; unless it were
    // cancelable, defaultPrevented would stay false.
    const event = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init });
    target.dispatchEvent(event);
    return event;
  }

  function listen(options: ShortcutOptions) {
    const action = vi.fn();
    const subscription = hotkeys.addShortcut(options).subscribe(action);
    return { action, subscription };
  }

  // A text field keeps Ctrl+Z and single characters typed with Shift at most, while Ctrl+S and
  // Escape act even there. On a button, Ctrl+Z has nothing to undo in a field and acts. A key held
  // down repeats its event and acts no more.
  it.each([
    { keys: 'control.s', init: { key: 's', ctrlKey: true }, tag: 'input', acts: true },
    { keys: 'control.z', init: { key: 'z', ctrlKey: true }, tag: 'textarea', acts: false },
    { keys: 'control.z', init: { key: 'z', ctrlKey: true }, tag: 'button', acts: true },
    { keys: 'shift.a', init: { key: 'A', shiftKey: true }, tag: 'textarea', acts: false },
    { keys: 'escape', init: { key: 'Escape' }, tag: 'input', acts: true },
    { keys: 'control.s', init: { key: 's', ctrlKey: true, repeat: true }, tag: 'p', acts: false },
  ])('$keys on <$tag> acts: $acts', ({ keys, init, tag, acts }) => {
    const { action } = listen({ keys });
    const event = press(init, add(tag));
    expect(action).toHaveBeenCalledTimes(acts ? 1 : 0);
    // The service prevents the default only after its checks, so a key it leaves alone still
    // reaches the field.
    expect(event.defaultPrevented).toBe(acts);
  });

  it('lets the user type "?" in a comment', () => {
    press({ key: '?', shiftKey: true }, add('textarea'));
    expect(create).not.toHaveBeenCalled();
    press({ key: '?', shiftKey: true });
    // No waiting is needed: openHelpModal calls create before its first await.
    expect(create).toHaveBeenCalledOnce();
  });

  it('acts for the topmost modal only, and not at all behind a question', () => {
    const page = listen({ keys: 'escape' }).action;
    const lower = listen({ keys: 'escape', elementName: 'TripModal' }).action;
    const upper = listen({ keys: 'escape', elementName: 'GearModal' }).action;
    const calls = () => [page, lower, upper].map(({ mock }) => mock.calls.length);

    // The modal added last counts as the topmost. The page's shortcut names no modal and so rests
    // while one is open.
    add('ion-modal', { [MODAL_NAME_ATTRIBUTE]: 'TripModal' });
    add('ion-modal', { [MODAL_NAME_ATTRIBUTE]: 'GearModal' });
    press({ key: 'Escape' });
    expect(calls()).toEqual([0, 0, 1]);

    // An alert carries no modal name, so no shortcut matches it and the counts stay as they were.
    add('ion-alert');
    press({ key: 'Escape' });
    expect(calls()).toEqual([0, 0, 1]);
  });

  it('lists each shortcut once, as long as a component uses it', async () => {
    listen({ keys: 'escape', description: 'CLOSE_PAGE' });
    const { subscription } = listen({ keys: 'escape', description: 'CLOSE_MODAL' });
    const help = async () => {
      await hotkeys.openHelpModal();
      return create.mock.lastCall?.[0].componentProps;
    };
    // Both entries share the key "escape", and in a map the later one wins. Once its subscription
    // ends, its entry goes and the earlier description shows again.
    expect(await help()).toEqual({ descriptions: new Map([['escape', 'CLOSE_MODAL']]) });
    subscription.unsubscribe();
    expect(await help()).toEqual({ descriptions: new Map([['escape', 'CLOSE_PAGE']]) });
  });
});
