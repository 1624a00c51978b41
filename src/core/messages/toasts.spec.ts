import { TestBed } from '@angular/core/testing';
import { ToastController, ToastOptions } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { Toasts } from './toasts';

interface ShownToast {
  options: ToastOptions;
  close: (role: string) => void;
}

describe('Toasts', () => {
  let translate: TranslateService;
  let shown: ShownToast[];
  const controller = {
    create: async (options: ToastOptions) => {
      let close: ShownToast['close'] = () => undefined;
      const closed = new Promise((resolve) => (close = (role) => resolve({ role })));
      shown.push({ options, close });
      return { present: async () => undefined, onDidDismiss: () => closed };
    },
  } as unknown as ToastController;

  beforeEach(() => {
    shown = [];
    // Those of tests before, in the same process, are never closed.
    Toasts.counter = Toasts.stackSize = 0;
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    translate = TestBed.inject(TranslateService);
    translate.setTranslation('en', {
      FAILED: 'Failed: {{reason}}',
      COMMON: { BTN_OK: 'Ok' },
    });
    translate.use('en');
  });

  it('shows a message for a while, without anybody waiting for its end', async () => {
    const options = { message: 'FAILED', messageParams: { reason: '<b>' }, cssClass: 'a,b' };
    expect(await Toasts.show(controller, translate, { ...options, type: 'info' })).toBeUndefined();
    expect(shown[0].options).toMatchObject({
      message: 'Failed: &lt;b&gt;',
      position: 'top',
      duration: 4000,
      cssClass: ['a', 'b', 'secondary'],
    });
    shown[0].close('timeout');
  });

  it('gives the role of the pressed button', async () => {
    const result = Toasts.show(controller, translate, {
      message: 'FAILED',
      type: 'warning',
      showCloseButton: true,
      buttons: [{ text: 'FAILED', role: 'refresh' }],
    });
    await vi.waitUntil(() => shown.length === 1);
    expect(shown[0].options).toMatchObject({
      duration: 10_000,
      cssClass: ['accent'],
      buttons: [
        { text: 'FAILED', role: 'refresh' },
        { text: 'Ok', role: 'close' },
      ],
    });
    shown[0].close('refresh');
    expect(await result).toEqual({ role: 'refresh' });
  });

  it('stacks four toasts, then begins again, and is empty when all are closed', async () => {
    const sizes: number[] = [];
    for (let i = 0; i < 5; i++) {
      void Toasts.show(controller, translate, { message: 'FAILED' });
      sizes.push(Toasts.stackSize);
    }
    expect(sizes).toEqual([1, 2, 3, 4, 1]);
    await vi.waitUntil(() => shown.length === 5);
    shown.forEach(({ close }) => close('timeout'));
    await vi.waitUntil(() => Toasts.counter === 0);
    expect(Toasts.stackSize).toBe(0);
  });

  it('gives the place back when the toast cannot be shown', async () => {
    const broken = { create: async () => Promise.reject('broken') } as unknown as ToastController;
    await expect(Toasts.show(broken, translate, { message: 'FAILED' })).rejects.toBe('broken');
    expect(Toasts.counter).toBe(0);
  });
});
