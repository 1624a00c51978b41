import { Component, input, model } from '@angular/core';
import { MatButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';
import { TitleDirective } from '@shared/toolbar/title.directive';

/** Opens and closes the filter panel of a list, and tells when the list is filtered. */
@Component({
  selector: 'app-filter-button',
  template: `
    <button
      matButton
      type="button"
      [class.active]="active()"
      [attr.aria-expanded]="open()"
      appTitle="COMMON.BTN_FILTER"
      (click)="open.set(!open())"
    >
      <mat-icon>filter_list</mat-icon>
      @if (active()) {
        {{ 'COMMON.TABLE.FILTERED_PARENTHESIS' | translate }}
      }
    </button>
  `,
  styles: `
    // Looks like the icons beside it until it has something to say.
    button {
      min-width: 40px;
      padding: 0 8px;

      > mat-icon {
        width: 24px;
        height: 24px;
        margin: 0;
        font-size: 24px;
      }
      &:not(.active) {
        color: inherit;
      }
    }
  `,
  imports: [MatButton, MatIcon, TitleDirective, TranslatePipe],
})
export class FilterButtonComponent {
  readonly open = model(false);
  readonly active = input(false);
}
