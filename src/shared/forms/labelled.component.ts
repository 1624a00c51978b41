import { booleanAttribute, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** Fields that belong together, with their name beside them: `<app-labelled label="TRIP.DEPARTURE">…</app-labelled>`. */
@Component({
  selector: 'app-labelled',
  imports: [TranslatePipe],
  template: `
    <span class="label">{{ label() && (label() | translate) }}</span>
    <div
      [class.fields]="!stacked()"
      [attr.role]="label() ? 'group' : null"
      [attr.aria-label]="label() && (label() | translate)"
    >
      <ng-content />
    </div>
  `,
  host: { class: 'labelled', '[class.obvious]': 'obvious()' },
})
export class LabelledComponent {
  /** None: the fields go on with those above. */
  readonly label = input('');
  /** The captions of the fields say it, too: a phone, where the name would stand above them, doesn't show it. */
  readonly obvious = input(false, { transform: booleanAttribute });
  /** The fields stand below each other. */
  readonly stacked = input(false, { transform: booleanAttribute });
}
