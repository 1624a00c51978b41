/*
 * Draws one toggle button for each status its table lists, and nothing while the table has no
 * choice to offer. It keeps no state of its own: the marked button is read from the table, and a
 * click asks the table to change its status. The SYNC button is disabled while the table is
 * offline.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatButtonToggleModule } from '@angular/material/button-toggle';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { AppRootTable } from './root-table';

/**
 * Partial, so a status without an entry would get an empty icon.
 */
const ICONS: Partial<Record<SynchronizationStatus, string>> = {
  DIRTY: 'cloud_off',
  SYNC: 'cloud_done',
};

/** Above a list of root records: those made on this device, or those of the server. */
@Component({
  selector: 'app-status-choice',
  template: `
    @if (table().hasOfflineMode) {
      <mat-button-toggle-group hideSingleSelectionIndicator [value]="table().synchronizationStatus">
        <!-- Clicks, not changes: without network, the user can choose the view that is shown already. -->
        @for (status of table().synchronizationStatusList; track status) {
          <mat-button-toggle
            [value]="status"
            [disabled]="status === 'SYNC' && table().offline"
            (click)="table().setSynchronizationStatus(status)"
          >
            <mat-icon>{{ icons[status] }}</mat-icon>
            {{ 'NETWORK.SYNCHRONIZATION_STATUS.' + status | translate }}
          </mat-button-toggle>
        }
      </mat-button-toggle-group>
    }
  `,
  styles: `
    mat-button-toggle-group {
      margin: 8px 16px 0;
    }
  `,
  imports: [MatButtonToggleModule, MatIcon, TranslatePipe],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class StatusChoiceComponent<T extends RootDataEntity, F extends RootFilter> {
  /**
   * The signal announces another table, not a change inside it: `offline` and `hasOfflineMode` are
   * plain members.
   */
  readonly table = input.required<AppRootTable<T, F>>();

  /**
   * A template reaches members of its class, not constants of the module.
   */
  protected readonly icons = ICONS;
}
