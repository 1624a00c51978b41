/*
 * Floats a round add button over the content of a page on small screens. It declares no output: a
 * click on the inner button bubbles up to the host element, where the parent's `(click)` hears it.
 */
import { Component } from '@angular/core';
import { IonFabButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { add } from 'ionicons/icons';

/** Adds a row on phones, from the lower corner of an `ion-content`: `<app-add-button (click)="addRow($event)" />`. */
@Component({
  selector: 'app-add-button',
  imports: [IonFabButton, IonIcon, TranslatePipe],
  template: `
    <ion-fab-button [attr.aria-label]="'COMMON.BTN_ADD' | translate">
      <ion-icon name="add" aria-hidden="true" />
    </ion-fab-button>
  `,
  styles: `
    :host {
      position: absolute;
      inset-block-end: 10px;
      inset-inline-end: calc(10px + var(--ion-safe-area-right, 0px));
      z-index: 999;
    }
  `,
  host: {
    slot: 'fixed',
    class: 'visible-xs visible-sm visible-mobile',
    'animate.enter': 'fade-in',
    'animate.leave': 'fade-out',
  },
})
export class AddButtonComponent {
  constructor() {
    // `ion-icon` looks its drawing up by name, so the `add` of the template has to be registered
    // first.
    addIcons({ add });
  }
}
