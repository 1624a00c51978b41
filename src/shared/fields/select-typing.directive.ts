import { Directive, inject } from '@angular/core';
import { MatSelect } from '@angular/material/select';

/** Within this time, the next letter belongs to the same text; only then does the select look for it. */
const PAUSE_MS = 200;

/** Takes what was typed in a closed select before the next key leaves it: the select alone would forget it. */
@Directive({ selector: 'mat-select', host: { '(keydown)': 'onKeydown($event)' } })
export class SelectTyping {
  private readonly select = inject(MatSelect);
  private text = '';
  private lastTime = 0;

  protected onKeydown({ key, timeStamp }: KeyboardEvent): void {
    if (key.length === 1) {
      this.text = timeStamp - this.lastTime < PAUSE_MS ? this.text + key : key;
      this.lastTime = timeStamp;
    } else if (key !== 'Shift' && !this.select.panelOpen && this.select._keyManager.isTyping()) {
      this.choose();
    }
  }

  private choose(): void {
    const { options, _keyManager: keys } = this.select;
    const start = (keys.activeItemIndex ?? -1) + 1;
    const all = options.toArray();
    const text = this.text.toLocaleUpperCase();
    const option = [...all.slice(start), ...all.slice(0, start)].find(
      ({ disabled, viewValue }) => !disabled && viewValue.toLocaleUpperCase().startsWith(text),
    );
    keys.cancelTypeahead();
    if (option) keys.setActiveItem(option);
  }
}
