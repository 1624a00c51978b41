import { booleanAttribute, Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { alertCircle } from 'ionicons/icons';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { ReconnectButtonComponent } from './reconnect-button.component';

/** Tells what went wrong with the form or page around it; takes no room while nothing did. */
@Component({
  selector: 'app-error-line',
  imports: [IonIcon, ReconnectButtonComponent, TranslateHtmlPipe],
  template: `
    @if (error(); as error) {
      <div class="error-line" role="alert">
        <ion-icon name="alert-circle" aria-hidden="true" />
        <span [innerHTML]="error | translateHtml"></span>
        <app-reconnect-button [error]="error" />
      </div>
    }
  `,
  styles: `
    ion-icon {
      flex: none;
      font-size: 24px;
    }
  `,
  host: { '[class]': "onPhone() ? 'visible-xs visible-sm visible-mobile' : ''" },
})
export class ErrorLineComponent {
  /** A translation key, or markup. */
  readonly error = input<string | null>();
  /** A desk has the error in the footer of the page. */
  readonly onPhone = input(false, { transform: booleanAttribute });

  constructor() {
    addIcons({ alertCircle });
  }
}
