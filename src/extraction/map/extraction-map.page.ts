import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** Shows a product on a map. */
@Component({
  selector: 'app-extraction-map-page',
  template: `
    <app-toolbar [title]="'MENU.MAP' | translate" />
    <ion-content />
  `,
  host: { class: 'ion-page' },
  imports: [IonContent, ToolbarComponent, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExtractionMapPage {}
