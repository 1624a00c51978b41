import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle } from 'ionicons/icons';
import { escapeHtml, isNotNilOrBlank } from '@core/functions';

/** The text for a failure: its message, else the failure itself. */
export function getErrorText(error: unknown): string {
  const { message } = (error ?? {}) as { message?: string };
  return isNotNilOrBlank(message) ? message! : String(error);
}

/** A text that no translation stands for may come from anywhere: it is shown as it is. */
export function errorToMarkup(text: string, translation: string): string {
  return translation === text ? escapeHtml(text) : translation;
}

/** The line above a form that tells why it could not be sent. It slides in and out. */
@Component({
  selector: 'app-form-error',
  imports: [IonIcon, TranslatePipe],
  template: `
    @if (error(); as text) {
      <div class="slide" animate.enter="enter" animate.leave="leave">
        <div class="error-line" role="alert">
          <ion-icon name="alert-circle" aria-hidden="true" />
          <span [innerHTML]="toMarkup(text, text | translate)"></span>
        </div>
      </div>
    }
  `,
  styles: `
    .slide {
      display: grid;
      grid-template-rows: 1fr;
    }
    .error-line {
      overflow: hidden;
      padding-inline: 0;
    }
    ion-icon {
      flex: none;
      font-size: 24px;
    }
    @media (prefers-reduced-motion: no-preference) {
      .enter {
        animation: slide 200ms ease-out;
      }
      .leave {
        animation: slide 200ms ease-in reverse forwards;
      }
    }
    @keyframes slide {
      from {
        grid-template-rows: 0fr;
        opacity: 0;
      }
    }
  `,
})
export class FormErrorComponent {
  /** A translation key, whose text may hold markup, or a plain text. */
  readonly error = input<string | null>();

  protected readonly toMarkup = errorToMarkup;

  constructor() {
    addIcons({ alertCircle });
  }
}
