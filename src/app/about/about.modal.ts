/*
 * Shows a modal with facts from the environment: the version, and whatever the `about` entry
 * holds. It reads them once when created and changes nothing.
 */
import { Component, inject } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ModalController } from '@ionic/angular/modal-controller';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { bug, code, megaphone, people } from 'ionicons/icons';
import { ENVIRONMENT } from '@core/config/environment';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { ModalFooterComponent } from '@shared/toolbar/modal-footer.component';
import { ModalToolbarComponent } from '@shared/toolbar/modal-toolbar.component';

/** Tells the version of the application, who made it, and where to report a problem. */
@Component({
  selector: 'modal-about',
  imports: [IonIcon, ModalFooterComponent, ModalToolbarComponent, TranslateHtmlPipe, TranslatePipe],
  templateUrl: './about.modal.html',
  styleUrl: './about.modal.scss',
})
export class AboutModal {
  private readonly modalCtrl = inject(ModalController);
  private readonly environment = inject(ENVIRONMENT);

  readonly appVersion = this.environment.version;
  /**
   * Without an `about` entry the empty object stands in, so the contact becomes undefined instead
   * of failing. With one, 'a@b' is shown as 'a(at)b'. This field has to stay above `contact`,
   * because initializers run from top to bottom.
   */
  protected readonly about = this.environment.about ?? {};
  /** Programs that collect addresses do not find this one. */
  protected readonly contact = this.about.maker?.email?.replace('@', '(at)');

  /**
   * The template can name these icons only after they are registered, hence before the first
   * rendering.
   */
  constructor() {
    addIcons({ bug, code, megaphone, people });
  }

  async close(): Promise<void> {
    await this.modalCtrl.dismiss();
  }
}
