import { ChangeDetectorRef, Component, inject, Input } from '@angular/core';
import { ModalController } from '@ionic/angular';
import { SharedModule } from '@shared/shared.module';

/** Shows a help text in Markdown, given by the caller or read from an address. */
@Component({
  selector: 'app-help-modal',
  imports: [SharedModule],
  templateUrl: './help.modal.html',
})
export class AppHelpModal {
  protected readonly modalCtrl = inject(ModalController);
  protected readonly cd = inject(ChangeDetectorRef);

  /** Markup, already translated. */
  @Input() title = '';
  @Input() markdownContent?: string;
  /** Address of a document, without its extension ".md". */
  @Input() docUrl?: string;
  @Input() showError = true;

  loading = true;
  /** Translation key. */
  error: string | null | undefined;

  async close(_event?: Event): Promise<void> {
    await this.modalCtrl.dismiss();
  }

  markAsLoaded(): void {
    this.loading = false;
    this.error = null;
    this.cd.markForCheck();
  }

  onLoadError(error: unknown): void {
    console.error(error);
    this.loading = false;
    this.error = 'ERROR.LOAD_DATA_ERROR';
    this.cd.markForCheck();
  }
}
