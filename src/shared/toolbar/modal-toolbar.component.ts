import {
  AfterViewInit,
  Component,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  OnChanges,
  OnDestroy,
  OnInit,
  Output,
  SimpleChanges,
} from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonHeader,
  IonIcon,
  IonSpinner,
  IonTitle,
  IonToolbar,
  Platform,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBack, checkmark } from 'ionicons/icons';
import { Subscription } from 'rxjs';
import { toPlainText } from '@core/functions';
import { Hotkeys, MODAL_NAME_ATTRIBUTE } from '@shared/hotkeys/hotkeys';
import { nameDialog } from '@shared/modals/name-dialog';
import { topOverlay } from '@shared/modals/top-overlay';

export interface ToolbarIcon {
  /** Name in the icon set of the mobile kit. */
  icon?: string;
  /** Name in the material icon font. */
  matIcon?: string;
}

/** Just ahead of the mobile kit's own, which closes questions that lie over the modal. */
const BACK_BUTTON_PRIORITY = 101;

/** The header of a modal. The Escape key and the back button ask the modal to close. */
@Component({
  selector: 'app-modal-toolbar',
  imports: [
    IonButton,
    IonButtons,
    IonHeader,
    IonIcon,
    IonSpinner,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    <!-- The page behind the modal has the one banner. -->
    <ion-header role="none">
      <ion-toolbar [color]="color">
        <ion-buttons slot="start">
          <ion-button
            class="visible-xs visible-sm visible-mobile"
            (click)="cancel.emit()"
            [attr.aria-label]="'COMMON.BTN_CLOSE' | translate"
          >
            <ion-icon slot="icon-only" name="arrow-back" aria-hidden="true" />
          </ion-button>
          <ng-content select="[slot=start]" />
        </ion-buttons>

        <ion-title><span [innerHTML]="title"></span></ion-title>
        <ng-content select="ion-title" />
        <ng-content select="ion-buttons[slot=end]" />

        <ion-buttons slot="end">
          <ng-content select="[slot=end]" />
          @if (showSpinner) {
            <ion-spinner />
          }
          @if (canValidate) {
            <ion-button
              class="visible-xs visible-sm visible-mobile"
              (click)="validate.emit($event)"
              [attr.aria-label]="'COMMON.BTN_VALIDATE' | translate"
            >
              @if (validateIcon.matIcon; as name) {
                <span slot="icon-only" class="material-icons" aria-hidden="true">{{ name }}</span>
              } @else {
                <ion-icon slot="icon-only" [name]="validateIcon.icon" aria-hidden="true" />
              }
            </ion-button>
          }
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
  `,
})
export class ModalToolbarComponent implements AfterViewInit, OnChanges, OnInit, OnDestroy {
  /** Names the modal: a text of its own, since class names do not survive a production build. */
  @Input() modalName = 'modal-toolbar';
  /** Markup, shown sanitised. */
  @Input() title: string | null | undefined = '';
  @Input() color = 'secondary';
  @Input() showSpinner = false;
  /** Unless given: whether the modal listens to `validate`. */
  @Input() canValidate?: boolean;
  @Input() validateIcon: ToolbarIcon = { icon: 'checkmark' };

  @Output() readonly cancel = new EventEmitter<Event | undefined>();
  @Output() readonly validate = new EventEmitter<Event>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly hotkeys = inject(Hotkeys);
  private readonly platform = inject(Platform);
  /** The ways out of the modal besides its buttons. */
  private readonly ways = new Subscription();

  constructor() {
    addIcons({ arrowBack, checkmark });
  }

  ngOnChanges({ title }: SimpleChanges): void {
    if (title) nameDialog(this.element, toPlainText(this.title ?? ''));
  }

  ngOnInit(): void {
    this.canValidate ??= this.validate.observed;

    const modal = this.element.closest('ion-modal');
    // Two modals of one name may lie on each other.
    const isOnTop = () => !modal || topOverlay(document) === modal;
    if (modal) {
      modal.setAttribute(MODAL_NAME_ATTRIBUTE, this.modalName);
      // Otherwise the kit closes the modal on Escape by itself, without asking the component in it.
      modal.backdropDismiss = false;
    }
    this.ways.add(
      this.hotkeys
        .addShortcut({
          keys: 'escape',
          description: 'COMMON.BTN_CLOSE',
          elementName: this.modalName,
        })
        .subscribe((event) => {
          if (isOnTop()) this.cancel.emit(event);
        }),
    );
    this.ways.add(
      this.platform.backButton.subscribeWithPriority(BACK_BUTTON_PRIORITY, (next) => {
        if (isOnTop()) this.cancel.emit();
        else next();
      }),
    );
  }

  /** The page behind the modal has the one footer, too. */
  ngAfterViewInit(): void {
    const footers = this.element.closest('ion-modal')?.querySelectorAll('ion-footer');
    footers?.forEach((footer) => footer.setAttribute('role', 'none'));
  }

  ngOnDestroy(): void {
    this.ways.unsubscribe();
  }
}
