import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark, close, help } from 'ionicons/icons';
import { StatusList, StatusValue } from '@core/model';

/** Shows a status by its icon and name; nothing for one that no user can choose. */
@Component({
  selector: 'app-status-label',
  template: `
    @if (value(); as value) {
      <ion-icon [name]="value.icon" aria-hidden="true" />
      <span>{{ value.label | translate }}</span>
    }
  `,
  styles: `
    :host {
      display: inline-flex;
      gap: 8px;
      align-items: baseline;
    }
    ion-icon {
      flex-shrink: 0;
      align-self: center;
    }
  `,
  imports: [IonIcon, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StatusLabelComponent {
  readonly statusId = input.required<number | null | undefined>();
  readonly statusList = input<readonly StatusValue[]>(StatusList);

  protected readonly value = computed(() =>
    this.statusList().find(({ id }) => id === this.statusId()),
  );

  constructor() {
    addIcons({ checkmark, close, help });
  }
}
