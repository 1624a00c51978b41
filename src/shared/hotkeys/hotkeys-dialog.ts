import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** Lists the shortcuts that can be used right now. */
@Component({
  selector: 'app-hotkeys-dialog',
  imports: [TranslatePipe],
  template: `
    <table>
      @for (shortcut of descriptions; track shortcut[0]) {
        <tr>
          <td>{{ shortcut[1] | translate }}</td>
          <td>
            <kbd>{{ shortcut[0] }}</kbd>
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
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HotkeysDialogComponent {
  /** By keys. */
  @Input() descriptions = new Map<string, string>();
}
