/*
 * Offers the actions of an editor twice, as buttons and as shortcuts, and sends both through the
 * same outputs. The shortcuts are registered while the bar is constructed and end when it is
 * destroyed. They work on phones too, where the template renders nothing. The bar keeps no state
 * of the form: the parent's inputs say what is allowed, and the parent does the work.
 */
import {
  afterNextRender,
  Component,
  EventEmitter,
  inject,
  Injector,
  Input,
  Output,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonIcon, Platform } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowForward, refresh } from 'ionicons/icons';
import { Hotkeys, ShortcutOptions } from '@shared/hotkeys/hotkeys';

/** The footer of an editor: close, reset, next and save, on buttons and on keys. Phones have no room for it, only the keys. */
@Component({
  selector: 'form-buttons-bar',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @if (!onPhone) {
      <div class="bar" [class]="classList">
        <div class="content"><ng-content /></div>
        @if (onBack.observed) {
          <ion-button fill="clear" color="dark" (click)="onBack.emit($event)">
            {{ 'COMMON.BTN_CLOSE' | translate }}
          </ion-button>
        }
        <ion-button
          fill="clear"
          color="dark"
          [disabled]="disabledCancel"
          (click)="onCancel.emit($event)"
        >
          <ion-icon slot="start" name="refresh" aria-hidden="true" />
          {{ 'COMMON.BTN_RESET' | translate }}
        </ion-button>
        @if (onNext.observed) {
          <ion-button fill="solid" (click)="onNext.emit($event)">
            {{ 'COMMON.BTN_NEXT' | translate }}
            <ion-icon slot="end" name="arrow-forward" aria-hidden="true" />
          </ion-button>
        }
        <ion-button
          color="danger"
          [fill]="disabled ? 'clear' : 'solid'"
          [disabled]="disabled"
          [title]="'COMMON.BTN_SAVE_WITH_SHORTCUT_HELP' | translate"
          (click)="onSave.emit($event)"
        >
          <span [innerHTML]="'COMMON.BTN_SAVE_WITH_SHORTCUT' | translate"></span>
        </ion-button>
      </div>
    }
  `,
  styles: `
    .bar {
      display: flex;
      flex-wrap: nowrap;
      align-items: center;
      gap: 8px;
      padding: 0 8px;
    }
    .content {
      flex: 1;
      min-width: 0;
    }
  `,
})
export class FormButtonsBar {
  /**
   * Blocks saving by button and by key, and also the reset key.
   */
  @Input() disabled = false;
  @Input() disabledCancel = false;
  @Input() classList = '';

  @Output() readonly onCancel = new EventEmitter<Event>();
  @Output() readonly onSave = new EventEmitter<Event>();
  /**
   * This button and the one for `onBack` appear only if the parent listens to the output.
   */
  @Output() readonly onNext = new EventEmitter<Event>();
  @Output() readonly onBack = new EventEmitter<Event>();

  /**
   * Read once, when the bar is created.
   */
  protected readonly onPhone = inject(Platform).is('mobile');
  private readonly hotkeys = inject(Hotkeys);
  private readonly injector = inject(Injector);

  constructor() {
    addIcons({ arrowForward, refresh });
    this.onKeys({ keys: 'control.s', description: 'COMMON.BTN_SAVE' }, (event) => {
      // Right after the first letter, the bar doesn't know yet that there is something to save.
      const save = () => {
        // `disabled` is read after the render, not at the press. If the first letter and the key
        // come before the bar is refreshed, it is still true at the press and false here.
        if (!this.disabled) this.onSave.emit(event);
      };
      // A key press arrives outside any injection context, so `afterNextRender` needs the injector
      // passed to it.
      afterNextRender(save, { injector: this.injector });
    });
    this.onKeys({ keys: 'control.z', description: 'COMMON.BTN_RESET' }, (event) => {
      // Unlike saving, this reads the flags at the press itself, and needs both to be false.
      if (!this.disabled && !this.disabledCancel) this.onCancel.emit(event);
    });
    // An event of its own: fields with suggestions always prevent the default of the key, which would call the way back off.
    this.onKeys({ keys: 'escape', description: 'COMMON.BTN_CLOSE', preventDefault: false }, () =>
      this.onBack.emit(new Event('back', { cancelable: true })),
    );
  }

  /**
   * Call it only from the constructor: `takeUntilDestroyed()` without an argument needs an
   * injection context and throws elsewhere. It drops the shortcut together with the bar.
   */
  private onKeys(options: ShortcutOptions, action: (event: Event) => void): void {
    this.hotkeys.addShortcut(options).pipe(takeUntilDestroyed()).subscribe(action);
  }
}
