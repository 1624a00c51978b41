import { Component, input, output } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';

/** Behind the text of a field; the keyboard passes over it. */
@Component({
  selector: 'app-field-button',
  template: `
    <button
      matIconButton
      type="button"
      tabindex="-1"
      [disabled]="disabled()"
      [attr.aria-label]="text() | translate"
      (click)="press.emit($event)"
    >
      <mat-icon>{{ icon() }}</mat-icon>
    </button>
  `,
  styles: `
    :host {
      display: contents;
    }
    // Two of them fit beside a date on a phone.
    button {
      --mat-icon-button-state-layer-size: 32px;

      width: 32px;
      height: 44px;
      padding: 10px 4px;
    }
    // A field that can only be read shows its value alone.
    :disabled {
      display: none;
    }
  `,
  imports: [MatIcon, MatIconButton, TranslatePipe],
})
export class FieldButton {
  readonly icon = input.required<string>();
  /** Translation key. */
  readonly text = input.required<string>();
  readonly disabled = input(false);
  readonly press = output<Event>();
}
