import { Directive, inject, signal, Signal } from '@angular/core';
import { AlertController, ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { ChildForm } from '@core/form/child-form';

/** Base of modals around one form or table, whose state is theirs. */
@Directive()
export abstract class EditModal {
  protected readonly modalCtrl = inject(ModalController);
  protected readonly alertCtrl = inject(AlertController);
  protected readonly translate = inject(TranslateService);

  /** While it is checked and handed over. */
  readonly loading = signal(false);
  protected abstract readonly edited: Signal<ChildForm>;

  get dirty(): boolean {
    return this.edited().dirty;
  }
  get valid(): boolean {
    return this.edited().valid;
  }
  get invalid(): boolean {
    return this.edited().invalid;
  }

  /** Closes without a result. */
  async cancel(_event?: Event): Promise<void> {
    await this.modalCtrl.dismiss();
  }
}
