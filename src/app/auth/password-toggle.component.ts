import { Component, model } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';

/** The button at the end of a password field that shows what was typed. */
@Component({
  selector: 'app-password-toggle',
  imports: [MatIcon, MatIconButton, TranslatePipe],
  template: `
    <button
      matIconButton
      type="button"
      tabindex="-1"
      [attr.aria-label]="(shown() ? 'USER.HIDE_PASSWORD' : 'USER.SHOW_PASSWORD') | translate"
      (click)="shown.set(!shown())"
    >
      <mat-icon>{{ shown() ? 'visibility_off' : 'visibility' }}</mat-icon>
    </button>
  `,
})
export class PasswordToggle {
  readonly shown = model(false);
}
