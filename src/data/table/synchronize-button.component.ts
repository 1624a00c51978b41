import { booleanAttribute, ChangeDetectionStrategy, Component, input } from '@angular/core';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SharedModule } from '@shared/shared.module';
import { AppRootTable } from './root-table';

/** Sends what is selected in a list of root records, for its toolbar: `<app-synchronize-button start [table]="this" />`. */
@Component({
  selector: 'app-synchronize-button',
  template: `
    @let terminates = canTerminate() && table().hasDirtySelection;
    @if (terminates || table().hasReadyToSyncSelection) {
      <button
        matButton="filled"
        type="button"
        [class.offline]="table().offline"
        (click)="
          terminates ? table().terminateAndSynchronizeSelection() : table().synchronizeSelection()
        "
      >
        <mat-icon>cloud_upload</mat-icon>
        {{
          (terminates ? 'QUALITY.BTN_TERMINATE_AND_SYNCHRONIZE' : 'QUALITY.BTN_SYNCHRONIZE')
            | translate
        }}
      </button>
    }
  `,
  styles: `
    :host {
      display: contents;
    }

    button {
      --mat-button-filled-container-color: var(--ion-color-danger);
      --mat-button-filled-label-text-color: var(--ion-color-danger-contrast);

      margin-inline: 8px;

      &.offline {
        opacity: 0.6;
      }
    }
  `,
  imports: [SharedModule],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class SynchronizeButtonComponent<T extends RootDataEntity, F extends RootFilter> {
  readonly table = input.required<AppRootTable<T, F>>();
  /** Completes records first that aren't complete yet. Otherwise they stay. */
  readonly canTerminate = input(false, { transform: booleanAttribute });
}
