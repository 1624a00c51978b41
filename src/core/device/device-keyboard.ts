import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { Keyboard } from '@capacitor/keyboard';
import { Observable, Subject } from 'rxjs';

/** The on-screen keyboard of a phone; without one it is never visible. */
@Injectable({ providedIn: 'root' })
export class DeviceKeyboard {
  private readonly hidden = new Subject<void>();
  private visible = false;

  readonly onHide: Observable<void> = this.hidden.asObservable();

  constructor() {
    if (!this.available) return;
    void Keyboard.addListener('keyboardDidShow', () => (this.visible = true));
    void Keyboard.addListener('keyboardDidHide', () => {
      this.visible = false;
      this.hidden.next();
    });
  }

  get isVisible(): boolean {
    return this.visible;
  }

  /** Android refuses when no field has the focus: then there is no keyboard to hide. */
  async hide(): Promise<void> {
    if (this.available) await Keyboard.hide().catch(() => undefined);
  }

  /** Hides the bar with arrows that a form puts above the keyboard. */
  async hideAccessoryBar(): Promise<void> {
    if (Capacitor.getPlatform() === 'ios' && this.available) {
      await Keyboard.setAccessoryBarVisible({ isVisible: false });
    }
  }

  private get available(): boolean {
    return Capacitor.isPluginAvailable('Keyboard');
  }
}
