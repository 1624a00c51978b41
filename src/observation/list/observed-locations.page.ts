import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** The observed locations of the server, or those recorded on this device. */
@Component({
  selector: 'app-observed-locations-page',
  template: `
    <app-toolbar [canGoBack]="false" [title]="'MENU.OBSERVED_LOCATIONS' | translate" />
    <ion-content />
  `,
  imports: [IonContent, ToolbarComponent, TranslatePipe],
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ObservedLocationsPage {}
