import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** Edits a product. */
@Component({
  selector: 'app-aggregation-type-page',
  template: `
    <app-toolbar [title]="'EXTRACTION.AGGREGATION.NEW.TITLE' | translate" />
    <ion-content />
  `,
  host: { class: 'ion-page' },
  imports: [IonContent, ToolbarComponent, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AggregationTypePage {}
