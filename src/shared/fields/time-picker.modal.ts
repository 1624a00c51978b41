import { Component, CUSTOM_ELEMENTS_SCHEMA, inject, Input } from '@angular/core';
import { IonButton, ModalController } from '@ionic/angular';
import { defineCustomElement as defineClock } from '@ionic/core/components/ion-datetime.js';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

/** For the modal's own element. */
export const TIME_PICKER_SIZE = '--width: 280px; --height: 268px; --border-radius: 12px';

/** Asks for a time of the day, on a 24-hour clock, as "HH:mm". */
@Component({
  selector: 'app-time-picker',
  imports: [IonButton, TranslatePipe],
  // The clock as an element: its wrapper would bring Angular's forms into the first download.
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
  styles: `
    :host {
      display: block;
      padding: 16px;
    }
    .buttons {
      display: flex;
      justify-content: flex-end;
      gap: 8px;
    }
  `,
  template: `
    <ion-datetime
      #clock
      presentation="time"
      hour-cycle="h23"
      size="cover"
      [locale]="locale"
      [value]="time"
    />
    <div class="buttons">
      <ion-button fill="clear" color="dark" (click)="close()">
        {{ 'COMMON.BTN_CANCEL' | translate }}
      </ion-button>
      <ion-button color="tertiary" (click)="close(clock.value)">
        {{ 'COMMON.BTN_VALIDATE' | translate }}
      </ion-button>
    </div>
  `,
})
export class TimePickerModal {
  @Input() time = '00:00';

  protected readonly locale = inject(TranslateService).getCurrentLang() ?? undefined;
  private readonly modals = inject(ModalController);

  constructor() {
    defineClock();
  }

  protected close(value?: string | string[] | null): void {
    // A clock that nobody has moved gives the time as it was given, another one a whole date.
    const time = /(\d\d:\d\d)(:\d\d)?\S*$/.exec(String(value ?? ''))?.[1];
    void this.modals.dismiss(time);
  }
}
