import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { LeavablePage } from '@shared/routing/unsaved-changes.guard';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** One landing of an observed location or of a trip. */
@Component({
  selector: 'app-landing-page',
  template: `
    <app-toolbar defaultBackHref="/observations" [title]="'LANDING.NEW.TITLE' | translate" />
    <ion-content />
  `,
  imports: [IonContent, ToolbarComponent, TranslatePipe],
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LandingPage implements LeavablePage {
  readonly dirty = false;

  confirmLeave(): boolean {
    return true;
  }
}
