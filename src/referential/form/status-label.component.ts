import { booleanAttribute, Component, computed, input } from '@angular/core';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';
import { StatusList, StatusValue } from '@core/model';

/** Names in the icon font. Tables show hundreds of these labels: other icons would be components of their own. */
const FONT_ICONS: Record<string, string> = {
  checkmark: 'check',
  eye: 'visibility',
  'eye-off': 'visibility_off',
  help: 'question_mark',
};

/** Shows a status by its icon and name; nothing for one that no user can choose. */
@Component({
  selector: 'app-status-label',
  template: `
    @if (value(); as value) {
      <!-- As an attribute: the text of an option is what the user types to choose it. -->
      <mat-icon [fontIcon]="fontIcon()" [title]="value.label | translate" />
      <span [class.cdk-visually-hidden]="compact()">{{ value.label | translate }}</span>
    }
  `,
  styles: `
    :host {
      display: inline-flex;
      gap: 8px;
      align-items: baseline;
    }
    mat-icon {
      flex-shrink: 0;
      align-self: center;
      width: 1em;
      height: 1em;
      font-size: 1em;
    }
  `,
  imports: [MatIcon, TranslatePipe],
})
export class StatusLabelComponent {
  readonly statusId = input.required<number | null | undefined>();
  /** Only the icon, with the name as its tooltip. */
  readonly compact = input(false, { transform: booleanAttribute });
  readonly statusList = input<readonly StatusValue[]>(StatusList);

  protected readonly value = computed(() =>
    this.statusList().find(({ id }) => id === this.statusId()),
  );
  protected readonly fontIcon = computed(() => {
    const icon = this.value()?.icon ?? '';
    return FONT_ICONS[icon] ?? icon;
  });
}
