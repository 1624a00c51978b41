import { booleanAttribute, Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle } from 'ionicons/icons';

/** The header of an editor's tab: `<app-tab-label *matTabLabel icon="list" text="…" />` */
@Component({
  selector: 'app-tab-label',
  imports: [IonIcon, TranslatePipe],
  template: `
    @if (icon(); as name) {
      <ion-icon [name]="name" aria-hidden="true" />
    }
    {{ text() | translate }}
    @if (invalid()) {
      <ion-icon
        name="alert-circle"
        color="danger"
        [ariaLabel]="'ERROR.FIELD_INVALID' | translate"
      />
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: 8px;
      align-items: center;
    }
    ion-icon {
      font-size: 20px;
    }
  `,
})
export class TabLabelComponent {
  /** Name of an icon that the page has registered. */
  readonly icon = input<string>();
  /** Translation key. */
  readonly text = input.required<string>();
  /** Something on the tab keeps the page from being saved. */
  readonly invalid = input(false, { transform: booleanAttribute });

  constructor() {
    addIcons({ alertCircle });
  }
}
