import {
  ChangeDetectorRef,
  Component,
  EventEmitter,
  inject,
  Input,
  OnDestroy,
  OnInit,
  Output,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import type { SearchbarCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonMenuButton } from '@ionic/angular/ion-menu-button';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Platform } from '@ionic/angular/platform';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBack, close, menu, save, search } from 'ionicons/icons';
import { debounceTime, distinctUntilChanged } from 'rxjs';
import { isNotNil, isNotNilOrBlank } from '@core/functions';
import { ProgressBarService } from '@core/messages/progress-bar.service';
import {
  GestureEvent,
  GesturesDirective,
  PRESS_GESTURE_TIME,
} from '@shared/gestures/gestures.directive';
import { BrowserHistory } from '@shared/routing/browser-history';
import { ToolbarSearchComponent } from './toolbar-search.component';

const CLOSE_DELAY = 500;
const SAVE_DELAY = PRESS_GESTURE_TIME + 10;

/** The header of a page: the way back or the menu, the title, the page's own buttons, and the progress of requests. */
@Component({
  selector: 'app-toolbar',
  imports: [
    GesturesDirective,
    IonButton,
    IonButtons,
    IonHeader,
    IonIcon,
    IonMenuButton,
    IonProgressBar,
    ToolbarSearchComponent,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './toolbar.component.html',
  styleUrl: './toolbar.component.scss',
})
export class ToolbarComponent implements OnInit, OnDestroy {
  private readonly cd = inject(ChangeDetectorRef);
  private readonly history = inject(BrowserHistory);

  /** Markup, shown sanitised. */
  @Input() title: string | null | undefined = '';
  @Input() color = 'primary';
  @Input() class = '';
  @Input() hasValidate = false;
  @Input() hasClose = false;
  /** Unless given: whether the page listens to `onSearch`. */
  @Input() hasSearch?: boolean;
  @Input() canShowMenu = true;

  @Output() readonly onValidate = new EventEmitter<Event>();
  @Output() readonly onClose = new EventEmitter<Event>();
  /** A double tap on the save button. */
  @Output() readonly onValidateAndClose = new EventEmitter<Event>();
  /** A listener that prevents the default keeps the toolbar from going back. */
  @Output() readonly onBackClick = new EventEmitter<Event>();
  @Output() readonly onSearch = new EventEmitter<SearchbarCustomEvent>();

  showSearchBar = false;
  protected readonly progress = toSignal(
    inject(ProgressBarService).onProgressChanged.pipe(debounceTime(100), distinctUntilChanged()),
    { initialValue: 'none' },
  );

  private chosenCanGoBack?: boolean;
  private derivedCanGoBack?: boolean;
  private _backHref?: string | null;
  private _defaultBackHref?: string | null;
  private readonly closeTaps = new TapSeries(CLOSE_DELAY);
  private readonly saveTaps = new TapSeries(SAVE_DELAY);
  private readonly backButton = inject(Platform).backButton.subscribeWithPriority(0, (next) => {
    if (this.canGoBack) this.doBackClick(new Event('backbutton', { cancelable: true }));
    else next();
  });

  constructor() {
    addIcons({ arrowBack, close, menu, save, search });
  }

  /** Shows the back button instead of the menu button; unless given, as the ways back say. */
  @Input()
  set canGoBack(value: boolean | undefined) {
    this.chosenCanGoBack = value;
  }
  get canGoBack(): boolean {
    return this.chosenCanGoBack ?? this.derivedCanGoBack ?? false;
  }

  /** Where the back button leads before anything else. */
  @Input()
  set backHref(href: string | null | undefined) {
    if (href === this._backHref) return;
    this._backHref = href;
    this.onHrefChange(href);
  }
  get backHref(): string | null | undefined {
    return this._backHref;
  }

  /** Where the back button leads when there is no previous page. */
  @Input()
  set defaultBackHref(href: string | null | undefined) {
    if (href === this._defaultBackHref) return;
    this._defaultBackHref = href;
    this.onHrefChange(href);
  }
  get defaultBackHref(): string | null | undefined {
    return this._defaultBackHref;
  }

  ngOnInit(): void {
    this.hasSearch ??= this.onSearch.observed;
    this.derivedCanGoBack ??=
      this.history.canGoBack ||
      isNotNilOrBlank(this.backHref) ||
      isNotNilOrBlank(this.defaultBackHref);
  }

  ngOnDestroy(): void {
    this.backButton.unsubscribe();
    this.closeTaps.stop();
    this.saveTaps.stop();
  }

  /** Ends with the navigation; the page may have refused to be left. */
  async goBack(): Promise<void> {
    if (this.backHref) await this.history.goBackTo(this.backHref);
    else if (this.history.hasPreviousPage) await this.history.goBack();
    else if (this.defaultBackHref) await this.history.goBackTo(this.defaultBackHref);
    else {
      console.error("[toolbar] Cannot go back. Missing attribute 'defaultBackHref' or 'backHref'");
    }
  }

  toggleSearchBar(): void {
    this.showSearchBar = !this.showSearchBar;
    this.cd.markForCheck();
  }

  doBackClick(event: Event): void {
    this.onBackClick.emit(event);
    if (!event.defaultPrevented) void this.goBack();
  }

  tapClose(event: GestureEvent): void {
    if (this.saveTaps.running) return; // a double tap on save never closes by accident
    this.closeTaps.add(event, () => this.onClose.emit(event.srcEvent));
  }

  tapValidate(event: GestureEvent): void {
    if (!this.onValidateAndClose.observed) {
      this.onValidate.emit(event.srcEvent);
      // Once saved, some pages show the close button in this place: a double tap must not reach it.
      this.saveTaps.add(event, () => undefined);
      return;
    }
    this.saveTaps.add(event, (count) =>
      (count > 1 ? this.onValidateAndClose : this.onValidate).emit(event.srcEvent),
    );
  }

  private onHrefChange(href: string | null | undefined): void {
    this.derivedCanGoBack = isNotNil(href) || this.derivedCanGoBack === true;
    this.cd.markForCheck();
  }
}

/** Waits for the last tap of a quick series. */
class TapSeries {
  private count = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly delay: number) {}

  get running(): boolean {
    return this.count > 0;
  }

  add(event: GestureEvent, onEnd: (count: number) => void): void {
    this.count = event.tapCount ?? 1;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      const { count } = this;
      this.count = 0;
      onEnd(count);
    }, this.delay);
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}
