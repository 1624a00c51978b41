import {
  afterEveryRender,
  ChangeDetectorRef,
  Directive,
  ElementRef,
  inject,
  signal,
  Signal,
} from '@angular/core';
import { AlertController, ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { ChildForm } from '@core/form/child-form';
import { isTypedIn } from '@core/functions';
import { Alerts } from '@core/messages/alerts';

/** Base of modals around one form or table, whose state is theirs. */
@Directive()
export abstract class EditModal {
  protected readonly modalCtrl = inject(ModalController);
  protected readonly alertCtrl = inject(AlertController);
  protected readonly translate = inject(TranslateService);

  /** While it is checked and handed over. */
  readonly loading = signal(false);
  protected abstract readonly edited: Signal<ChildForm>;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private wasInvalid = false;

  constructor() {
    const changes = inject(ChangeDetectorRef);
    // What a form asks for may change while it is drawn, and then the buttons have been drawn before it.
    afterEveryRender(() => {
      if (this.invalid === this.wasInvalid) return;
      this.wasInvalid = this.invalid;
      changes.markForCheck();
    });
  }

  get dirty(): boolean {
    return this.edited().dirty;
  }
  get valid(): boolean {
    return this.edited().valid;
  }
  get invalid(): boolean {
    return this.edited().invalid;
  }

  /** The modal has come to rest: the panel of a field would have opened in the wrong place. */
  ionViewDidEnter(): void {
    if (!isTypedIn(this.element)) this.focusFirstInput();
  }

  /** Where it is clear what the user begins with. */
  protected focusFirstInput(): void {}

  /** Closes without a result. On a phone, who means to confirm may well go back. */
  async cancel(_event?: Event): Promise<void> {
    if (this.loading()) return;
    if (this.dirty && !(await Alerts.askToDropChanges(this.alertCtrl, this.translate))) return;
    await this.modalCtrl.dismiss();
  }
}
