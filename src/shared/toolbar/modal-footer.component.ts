import { booleanAttribute, Component, input, output } from '@angular/core';
import { IonButton, IonButtons, IonFooter, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** Cancel and Validate below a modal, where the screen has room for them. Phones have both in its toolbar. */
@Component({
  selector: 'app-modal-footer',
  template: `
    <ion-footer class="hidden-xs hidden-sm hidden-mobile">
      <ion-toolbar>
        <ion-buttons slot="end">
          @if (readonly()) {
            <ion-button color="tertiary" fill="solid" (click)="cancel.emit($event)">
              {{ 'COMMON.BTN_CLOSE' | translate }}
            </ion-button>
          } @else {
            <ion-button (click)="cancel.emit($event)">
              {{ 'COMMON.BTN_CANCEL' | translate }}
            </ion-button>
            @if (canValidate()) {
              <ion-button
                color="tertiary"
                [fill]="ready() && !disabled() ? 'solid' : 'outline'"
                [disabled]="disabled()"
                (click)="validate.emit($event)"
              >
                {{ text() | translate }}
              </ion-button>
            }
          }
        </ion-buttons>
      </ion-toolbar>
    </ion-footer>
  `,
  imports: [IonButton, IonButtons, IonFooter, IonToolbar, TranslatePipe],
})
export class ModalFooterComponent {
  /** There is only something to read, and to close. */
  readonly readonly = input(false, { transform: booleanAttribute });
  readonly canValidate = input(true);
  /** Translation key of what the modal does with its content. */
  readonly text = input('COMMON.BTN_VALIDATE');
  readonly disabled = input(false);
  /** False: something is missing, and a press tells what. */
  readonly ready = input(true);
  readonly cancel = output<Event>();
  readonly validate = output<Event>();
}
