import { Component, input } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TitleDirective } from './title.directive';

/**
 * A round button that shows only an icon, and says what it does to the mouse and to screen readers:
 * `<app-icon-button icon="refresh" text="COMMON.BTN_REFRESH" (click)="refresh()" />`.
 */
@Component({
  selector: 'app-icon-button',
  template: `
    <button
      matIconButton
      type="button"
      [tabIndex]="tabindex()"
      [disabled]="disabled()"
      [appTitle]="text()"
    >
      <mat-icon>{{ icon() }}</mat-icon>
    </button>
  `,
  styles: ':host { display: contents; }',
  imports: [MatIcon, MatIconButton, TitleDirective],
})
export class IconButtonComponent {
  readonly icon = input.required<string>();
  /** Translation key. */
  readonly text = input.required<string>();
  readonly disabled = input(false);
  /** "-1": the keyboard passes over it. */
  readonly tabindex = input<string>();
}
