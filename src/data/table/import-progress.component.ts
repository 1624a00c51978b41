import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SharedModule } from '@shared/shared.module';
import { AppRootTable } from './root-table';

/** While a list of root records prepares the device for work without network. */
@Component({
  selector: 'app-import-progress',
  template: `
    @if (table().importing) {
      @let pct = table().$importProgression | async;
      <p role="status">{{ 'NETWORK.INFO.IMPORTATION_PCT_DOTS' | translate: { pct } }}</p>
      <mat-progress-bar [value]="pct" aria-hidden="true" />
    }
  `,
  styles: `
    p {
      margin: 8px 16px;
    }
  `,
  imports: [SharedModule],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ImportProgressComponent<T extends RootDataEntity, F extends RootFilter> {
  readonly table = input.required<AppRootTable<T, F>>();
}
