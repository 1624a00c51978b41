import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { lockClosed } from 'ionicons/icons';
import { DateValue } from '@core/functions';
import { personToString } from '@core/model';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { RecordedEntity } from './entity-metadata.component';

/** Tells above the form why nothing can be typed there; takes no room on other records. */
@Component({
  selector: 'app-read-only-notice',
  imports: [DateFormatPipe, IonIcon, TranslatePipe],
  template: `
    @if (shownDate(); as date) {
      <div>
        <ion-icon name="lock-closed" aria-hidden="true" />
        <span>
          <b>{{ 'QUALITY.VALIDATED_ON' | translate }}{{ date | dateFormat }}</b>
          {{ 'QUALITY.VALIDATED_HELP' | translate }}
        </span>
      </div>
    } @else if (ofOthers()) {
      <div>
        <ion-icon name="lock-closed" aria-hidden="true" />
        <span>
          <b>{{ 'QUALITY.OF_OTHERS' | translate: { recorder: recorder() } }}</b>
          {{ 'QUALITY.OF_OTHERS_HELP' | translate }}
        </span>
      </div>
    }
  `,
  styles: `
    div {
      display: flex;
      gap: 12px;
      align-items: center;
      margin: 16px 16px 0;
      padding: 8px 12px;
      border-radius: 8px;
      background: color-mix(in srgb, var(--ion-color-primary) 10%, var(--ion-background-color));
    }
    ion-icon {
      flex: none;
      font-size: 24px;
      color: var(--ion-color-primary);
    }
    b {
      display: block;
      font-weight: 500;
    }
    span {
      font-size: 14px;
      line-height: 1.4;
    }
  `,
  host: { '[class.hidden-xl]': '!!date() && !dateOfParent()' },
})
export class ReadOnlyNotice {
  /** When the record was validated. Where there is room, that stands beside the form already. */
  readonly date = input<DateValue | null>();
  /** When the record above it was, which closes all below it. */
  readonly dateOfParent = input<DateValue | null>();

  /** The record whose recorder decides who may write, when the user is none of them. */
  readonly ofOthers = input<RecordedEntity | null>();

  protected readonly recorder = computed(() => {
    const { recorderPerson, recorderDepartment } = this.ofOthers() ?? {};
    return [personToString(recorderPerson), recorderDepartment?.label].filter(Boolean).join(', ');
  });
  protected readonly shownDate = computed(() => this.dateOfParent() ?? this.date());

  constructor() {
    addIcons({ lockClosed });
  }
}
