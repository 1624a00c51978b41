/*
 * Draws a table from a map of keys to translation keys that the opener hands in. Rows are tracked
 * by their keys, which a map holds only once. The title serves twice: translated by the pipe in
 * the heading, and handed as text to nameDialog together with the host element.
 */
import { afterNextRender, Component, ElementRef, inject, Input } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { nameDialog } from '@shared/modals/name-dialog';

const TITLE = 'COMMON.KEYBOARD_SHORTCUTS';
/**
 * A key that is missing here is shown in capitals.
 */
const KEY_NAMES: Record<string, string> = { control: 'Ctrl', escape: 'Esc' };

/** Lists the shortcuts that can be used right now. */
@Component({
  selector: 'app-hotkeys-dialog',
  imports: [TranslatePipe],
  template: `
    <h1>{{ title | translate }}</h1>
    <table>
      @for (shortcut of descriptions; track shortcut[0]) {
        <tr>
          <td>{{ shortcut[1] | translate }}</td>
          <td>
            <kbd>{{ nameOf(shortcut[0]) }}</kbd>
          </td>
        </tr>
      }
    </table>
  `,
  styles: `
    :host {
      display: block;
      padding: 16px;
      overflow: auto;
    }
    h1 {
      margin: 0 8px 8px;
      font-size: 18px;
    }
    table {
      width: 100%;
      border-collapse: collapse;
    }
    td {
      padding: 8px;
    }
    td:last-child {
      text-align: end;
    }
    kbd {
      padding: 2px 8px;
      border: 1px solid var(--app-line-color);
      border-radius: 4px;
      background: var(--ion-color-light);
      color: var(--ion-color-light-contrast);
    }
  `,
})
export class HotkeysDialogComponent {
  /** By keys. */
  @Input() descriptions = new Map<string, string>();

  /**
   * A template reaches only members of its class, not constants beside it.
   */
  protected readonly title = TITLE;

  constructor() {
    // inject() works only while the constructor runs, so both are fetched before the callback,
    // which comes once, after the first render. The text it passes on is that of the language at
    // that moment.
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const translate = inject(TranslateService);
    afterNextRender(() => nameDialog(element, translate.instant(TITLE)));
  }

  /** As they stand on the keyboard: "Ctrl + S". */
  protected nameOf(keys: string): string {
    // "control.s" becomes "Ctrl + S", and "shift.?" becomes "SHIFT + ?".
    const names = keys.split('.').map((key) => KEY_NAMES[key] ?? key.toUpperCase());
    return names.join(' + ');
  }
}
