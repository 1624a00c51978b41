import { Component, input } from '@angular/core';
import { MatIcon } from '@angular/material/icon';
import { MatTooltip } from '@angular/material/tooltip';

/** Tells in a narrow cell that there is a comment, and shows it in a tooltip. */
@Component({
  selector: 'app-comment-icon',
  imports: [MatIcon, MatTooltip],
  template: `
    @if (text(); as text) {
      <mat-icon role="img" aria-hidden="false" [attr.aria-label]="text" [matTooltip]="text">
        chat_bubble
      </mat-icon>
    }
  `,
})
export class CommentIconComponent {
  readonly text = input<string | null>();
}
