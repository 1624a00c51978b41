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
          <ion-button [color]="dark() ? 'dark' : undefined" (click)="cancel.emit($event)">
            {{ (readonly() ? 'COMMON.BTN_CLOSE' : 'COMMON.BTN_CANCEL') | translate }}
          </ion-button>
          @if (canValidate() && !readonly()) {
            <ion-button
              color="tertiary"
              [fill]="fill()"
              [disabled]="disabled()"
              (click)="validate.emit($event)"
            >
              {{ text() | translate }}
            </ion-button>
          }
        </ion-buttons>
      </ion-toolbar>
    </ion-footer>
  `,
  imports: [IonButton, IonButtons, IonFooter, IonToolbar, TranslatePipe],
})
export class ModalFooterComponent {
  readonly dark = input(false, { transform: booleanAttribute });
  /** There is only something to read, and to close. */
  readonly readonly = input<boolean | undefined>(false);
  readonly canValidate = input(true);
  /** Translation key of what the modal does with its content. */
  readonly text = input('COMMON.BTN_VALIDATE');
  readonly fill = input<'solid' | 'outline' | 'clear'>('solid');
  readonly disabled = input(false);
  readonly cancel = output<Event>();
  readonly validate = output<Event>();
}
