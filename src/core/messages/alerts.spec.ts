import { TestBed } from '@angular/core/testing';
import { AlertController, AlertOptions } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { Alerts } from './alerts';

describe('Alerts', () => {
  let translate: TranslateService;
  let shown: AlertOptions;

  beforeEach(() => {
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    translate = TestBed.inject(TranslateService);
    translate.setTranslation('en', { BOAT: 'Delete <b>{{name}}</b>?' });
    translate.use('en');
  });

  /** An alert that is closed in the given role: that of a button, or the kit's "backdrop". */
  function closedBy(role: string | undefined): AlertController {
    const create = async (options: AlertOptions) => {
      shown = options;
      return { present: async () => undefined, onDidDismiss: async () => ({ role }) };
    };
    return { create } as unknown as AlertController;
  }

  const roleOf = (key: string) =>
    shown.buttons
      ?.flatMap((button) => (typeof button === 'object' ? button : []))
      .find(({ text }) => text === key)?.role;

  it.each([
    ['COMMON.BTN_SAVE', true, false],
    ['COMMON.BTN_ABORT_CHANGES', false, false],
    ['COMMON.BTN_CANCEL', undefined, true],
  ])('saves, leaves or stays by the button %s', async (button, expected, prevented) => {
    await Alerts.askSaveBeforeLeave(closedBy('backdrop'), translate);
    const event = new Event('leave', { cancelable: true });
    expect(await Alerts.askSaveBeforeLeave(closedBy(roleOf(button)), translate, event)).toBe(
      expected,
    );
    expect(event.defaultPrevented).toBe(prevented);
  });

  it('asks once after a double tap, and again later', async () => {
    const alertCtrl = closedBy('abort');
    const create = vi.spyOn(alertCtrl, 'create');
    const ask = () => Alerts.askSaveBeforeLeave(alertCtrl, translate);
    expect(await Promise.all([ask(), ask()])).toEqual([false, undefined]);
    expect(await ask()).toBe(false);
    expect(create).toHaveBeenCalledTimes(2);
  });

  it('stays on the page when the question is closed without an answer', async () => {
    const event = new Event('leave', { cancelable: true });
    expect(await Alerts.askSaveBeforeLeave(closedBy('backdrop'), translate, event)).toBeUndefined();
    expect(event.defaultPrevented).toBe(true);
  });

  it.each([
    ['confirm', true],
    ['cancel', undefined],
    ['backdrop', false],
  ])('answers a confirmation closed by "%s" with %s', async (role, expected) => {
    expect(await Alerts.askActionConfirmation(closedBy(role), translate, true)).toBe(expected);
    expect(shown.message).toBe('CONFIRM.ACTION_IMMEDIATE');
  });

  it('shows names from outside literally', async () => {
    const params = { name: '<img src=x>' };
    await Alerts.askConfirmation('BOAT', closedBy('cancel'), translate, undefined, params);
    expect(shown.message).toBe('Delete <b>&lt;img src=x&gt;</b>?');
  });
});
