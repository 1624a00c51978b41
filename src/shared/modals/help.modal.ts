import {
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  inject,
  Input,
} from '@angular/core';
import {
  IonButton,
  IonContent,
  IonFooter,
  IonIcon,
  IonItem,
  IonLabel,
  IonToolbar,
  ModalController,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle } from 'ionicons/icons';
import { ModalToolbarComponent } from '@shared/toolbar/modal-toolbar.component';
import { MarkdownComponent } from './markdown.component';

/** Shows a help text in Markdown, given by the caller or read from an address. */
@Component({
  selector: 'app-help-modal',
  imports: [
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonToolbar,
    MarkdownComponent,
    ModalToolbarComponent,
    TranslatePipe,
  ],
  templateUrl: './help.modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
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
  error: string | null | undefined;

  constructor() {
    addIcons({ alertCircle });
  }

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
    this.error = (error as Error | null)?.message ?? String(error);
    this.cd.markForCheck();
  }
}
