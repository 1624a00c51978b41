import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { LeavablePage } from '@shared/routing/unsaved-changes.guard';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** An observer's visit to a port or an auction, with the landings seen there. */
@Component({
  selector: 'app-observed-location-page',
  template: `
    <app-toolbar
      defaultBackHref="/observations"
      [title]="'OBSERVED_LOCATION.NEW.TITLE' | translate"
    />
    <ion-content />
  `,
  imports: [IonContent, ToolbarComponent, TranslatePipe],
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ObservedLocationPage implements LeavablePage {
  readonly dirty = false;

  confirmLeave(): boolean {
    return true;
  }
}
