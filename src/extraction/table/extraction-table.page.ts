import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** The rows of an extraction. */
@Component({
  selector: 'app-extraction-table-page',
  template: `
    <app-toolbar [title]="'MENU.EXTRACTIONS' | translate" />
    <ion-content />
  `,
  host: { class: 'ion-page' },
  imports: [IonContent, ToolbarComponent, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExtractionTablePage {}
