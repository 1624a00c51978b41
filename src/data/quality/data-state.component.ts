import {
  booleanAttribute,
  Component,
  computed,
  DestroyRef,
  inject,
  Injector,
  input,
  OnInit,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { DataEntity } from '@core/model';
import { plainReasonOf } from '@core/messages/plain-reason';
import { TitleDirective } from '@shared/toolbar/title.directive';
import { RootDataEntity } from '@data/model/root-data-entity';
import { Outbox } from '@data/services/outbox';
import { Waiting } from '@data/services/outbox-waiting';
import { refusalOf } from '@data/services/refusal';
import type { EditedPage } from '@shared/editor/edited-page';
import { dataStateOf, waitingStateOf } from './data-state';
import { WaitingDialog } from './waiting-dialog';
import { ChildrenOfParent, WaitingRecords } from './waiting-records';

/**
 * One icon for the state of a collected record. Of one that waits for the server, or was refused, a tap tells why and
 * what can be done.
 */
@Component({
  selector: 'app-data-state',
  imports: [TitleDirective],
  template: `
    @if (state(); as state) {
      @if (waiting(); as waiting) {
        <button type="button" [title]="title()" (click)="ask($event, waiting)">
          <span
            class="material-icons"
            role="img"
            [attr.aria-label]="title()"
            [style.--state-color]="'var(--ion-color-' + state.color + ')'"
            >{{ state.icon }}</span
          >
        </button>
      } @else {
        <span
          class="material-icons"
          role="img"
          [appTitle]="state.text"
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
    /* In the coloured toolbar of a page. */
    :host(.on-page) .material-icons {
      color: inherit;
    }
    button {
      color: inherit;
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
  host: { '[class.on-page]': '!!page()' },
})
export class DataStateComponent implements OnInit {
  readonly data = input.required<DataEntity>();
  /** For records beneath another one, whose quality is that of the whole. */
  readonly onlyWaiting = input(false, { transform: booleanAttribute });
  /** The records beneath this one: what waits of them is said here, too. */
  readonly children = input<ChildrenOfParent>();

  /** On which the record is open. */
  readonly page = input<EditedPage>();

  private readonly waitingRecords = inject(WaitingRecords);
  private readonly outbox = inject(Outbox);
  private readonly translate = inject(TranslateService);
  private readonly injector = inject(Injector);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly waiting = computed(() => {
    const { __typename, id = NaN, synchronizationStatus } = this.data() as RootDataEntity;
    const own = __typename ? this.waitingRecords.ofType(__typename)().get(id) : undefined;
    // Changed since its user has sent it, it waits for that to be done again.
    if (own?.ofDevice && !own.error && synchronizationStatus === 'DIRTY') return undefined;
    const children = this.children();
    return own ?? (children ? this.waitingRecords.beneath(children)().get(id) : undefined);
  });
  protected readonly state = computed(() => {
    const waiting = this.waiting();
    if (waiting) return waitingStateOf(waiting);
    return this.onlyWaiting() ? undefined : dataStateOf(this.data());
  });

  protected readonly title = computed(() => {
    const text: string = this.translate.instant(this.state()!.text);
    const error = this.waiting()?.error;
    const isExplained = !error || refusalOf(error) !== 'other';
    return isExplained ? text : `${text}: ${plainReasonOf(error, this.translate)}`;
  });

  ngOnInit(): void {
    if (!this.page()) return;
    // Its text is on the device, and the page could only be saved into the same refusal again.
    this.outbox.onConflict.pipe(takeUntilDestroyed(this.destroyRef)).subscribe((entry) => {
      const { __typename, id } = this.data();
      if (entry.type === __typename && entry.record.id === id) void this.open(entry);
    });
  }

  protected ask(event: Event, waiting: Waiting): Promise<void> {
    // The row beneath would open.
    event.stopPropagation();
    return this.open(waiting);
  }

  private open(waiting: Waiting): Promise<void> {
    // Which records beneath this one are to be given up is for their own list to ask.
    const canGiveUp = waiting.type !== this.children()?.type;
    return this.injector.get(WaitingDialog).open(waiting, { page: this.page(), canGiveUp });
  }
}
