import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
} from '@angular/core';
import { AlertController } from '@ionic/angular/alert-controller';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { escapeHtml } from '@core/functions';
import { DataEntity } from '@core/model';
import { plainReasonOf } from '@core/messages/plain-reason';
import { NetworkService } from '@core/network/network.service';
import { Outbox, Waiting } from '@data/services/outbox';
import { dataStateOf, waitingStateOf } from './data-state';
import { ChildrenOfParent, WaitingRecords } from './waiting-records';

/**
 * One icon for the state of a collected record. Of one that waits for the server, or was refused, a tap tells why and
 * offers to send it again or to give it up.
 */
@Component({
  selector: 'app-data-state',
  imports: [TranslatePipe],
  template: `
    @if (state(); as state) {
      @if (waiting(); as waiting) {
        <button type="button" [title]="state.text | translate" (click)="ask($event, waiting)">
          <span
            class="material-icons"
            role="img"
            [attr.aria-label]="state.text | translate"
            [style.--state-color]="'var(--ion-color-' + state.color + ')'"
            >{{ state.icon }}</span
          >
        </button>
      } @else {
        <span
          class="material-icons"
          role="img"
          [attr.aria-label]="state.text | translate"
          [title]="state.text | translate"
          [style.--state-color]="'var(--ion-color-' + state.color + ')'"
          >{{ state.icon }}</span
        >
      }
    }
  `,
  styles: `
    :host {
      display: inline-flex;
      vertical-align: middle;
    }
    .material-icons {
      font-size: 20px;
      /* The plain colours are too light for an icon of this size. */
      color: color-mix(in srgb, var(--state-color) 75%, #000);
    }
    button {
      display: inline-flex;
      align-items: center;
      justify-content: center;
      min-width: 32px;
      min-height: 32px;
      padding: 0;
      border: 0;
      background: none;
      cursor: pointer;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DataStateComponent {
  readonly data = input.required<DataEntity>();
  /** For records beneath another one, whose quality is that of the whole. */
  readonly onlyWaiting = input(false, { transform: booleanAttribute });
  /** The records beneath this one: what waits of them is said here, too. */
  readonly children = input<ChildrenOfParent>();

  /** The change of a record is dropped: what shows it has to read it again. */
  readonly givenUp = output<void>();

  private readonly waitingRecords = inject(WaitingRecords);
  private readonly outbox = inject(Outbox);
  private readonly network = inject(NetworkService);
  private readonly alertCtrl = inject(AlertController);
  private readonly translate = inject(TranslateService);

  protected readonly waiting = computed(() => {
    const { __typename, id = NaN } = this.data();
    const own = __typename ? this.waitingRecords.ofType(__typename)().get(id) : undefined;
    const children = this.children();
    return own ?? (children ? this.waitingRecords.beneath(children)().get(id) : undefined);
  });
  protected readonly state = computed(() => {
    const waiting = this.waiting();
    if (waiting) return waitingStateOf(waiting);
    return this.onlyWaiting() ? undefined : dataStateOf(this.data());
  });

  protected async ask(event: Event, waiting: Waiting): Promise<void> {
    // The row beneath would open.
    event.stopPropagation();
    const { error, type, record } = waiting;
    // Which records beneath this one are to be given up is for their own list to ask.
    const canGiveUp = type !== this.children()?.type;
    const alert = await this.alertCtrl.create({
      header: this.translate.instant(waitingStateOf(waiting).text),
      message: error && escapeHtml(plainReasonOf(error, this.translate)),
      buttons: [
        { text: this.translate.instant('COMMON.BTN_CANCEL'), role: 'cancel' },
        ...(canGiveUp
          ? [{ text: this.translate.instant('QUALITY.BTN_GIVE_UP'), role: 'give-up' }]
          : []),
        { text: this.translate.instant('QUALITY.BTN_SEND_AGAIN'), role: 'send' },
      ],
    });
    await alert.present();
    const { role } = await alert.onDidDismiss();
    if (role === 'send') await this.sendAgain();
    if (role !== 'give-up') return;
    await this.outbox.delete(type, record.id);
    this.givenUp.emit();
  }

  /** A phone that has lost its network stays offline until it is told to look for it again. */
  private async sendAgain(): Promise<void> {
    if (this.network.offline) await this.network.tryOnline({ showOnlineToast: false });
    if (this.network.offline) void this.network.showOfflineToast({ showRetryButton: false });
    else await this.outbox.sendAll();
  }
}
