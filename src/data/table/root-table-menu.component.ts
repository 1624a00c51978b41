/*
 * Shows a menu whose entries mostly call the table directly: preparing offline work, choosing
 * columns, forcing offline mode. The two kinds of trash go different ways: that of the server is
 * left to the parent through an output, that of the device is opened here as a modal. The entries
 * are made when the menu opens, since they stand in a `matMenuContent` template. Forcing offline
 * mode needs the table to be in debug and not offline yet, and the trash of the server needs
 * `hasTrash` and the status `SYNC`.
 */
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  inject,
  input,
  output,
} from '@angular/core';
import { ModalController } from '@ionic/angular/modal-controller';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SharedModule } from '@shared/shared.module';
import { AppRootTable } from './root-table';

/**
 * What a list of root records offers beside its rows. Takes the place of the choice of columns in its toolbar:
 * `<app-table-toolbar [table]="this" [canSelectColumns]="false"><app-root-table-menu end [table]="this" />…`
 */
@Component({
  selector: 'app-root-table-menu',
  template: `
    <button mat-icon-button type="button" [matMenuTriggerFor]="menu" appTitle="COMMON.BTN_OPTIONS">
      <mat-icon>more_vert</mat-icon>
    </button>
    <mat-menu #menu="matMenu">
      <ng-template matMenuContent>
        <button mat-menu-item (click)="table().prepareOfflineMode($event)">
          <mat-icon>cloud_download</mat-icon>
          {{
            (table().hasOfflineMode
              ? 'NETWORK.BTN_UPDATE_OFFLINE_MODE'
              : 'NETWORK.BTN_INIT_OFFLINE_MODE'
            ) | translate
          }}
        </button>
        <mat-divider />
        <button mat-menu-item (click)="table().openSelectColumnsModal($event)">
          <mat-icon>view_column</mat-icon>
          {{ 'COMMON.DISPLAYED_COLUMNS_DOTS' | translate }}
        </button>
        @let canForceOffline = table().debug && !table().offline;
        <mat-divider />
        @if (hasTrash() && table().synchronizationStatus === 'SYNC') {
          <button mat-menu-item (click)="openTrash.emit($event)">
            <mat-icon>delete</mat-icon>
            {{ 'COMMON.BTN_SHOW_TRASH_DOTS' | translate }}
          </button>
        }
        <button mat-menu-item (click)="openTrashOfDevice()">
          <mat-icon>auto_delete</mat-icon>
          {{ 'TRASH.BTN_OPEN' | translate }}
        </button>
        @if (canForceOffline) {
          <button mat-menu-item (click)="table().toggleOfflineMode($event)">
            <mat-icon>cloud_off</mat-icon>
            {{ 'SETTINGS.OFFLINE_MODE' | translate }}
          </button>
        }
      </ng-template>
    </mat-menu>
  `,
  imports: [SharedModule],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class RootTableMenuComponent<T extends RootDataEntity, F extends RootFilter> {
  /**
   * Must be bound: reading a required input before that throws.
   */
  readonly table = input.required<AppRootTable<T, F>>();
  /** On the server. */
  readonly hasTrash = input(false, { transform: booleanAttribute });
  /**
   * Carries the click on to the parent, which decides what to open.
   */
  readonly openTrash = output<Event>();

  private readonly modalCtrl = inject(ModalController);

  /**
   * Goes on until the modal is closed, since what the user does in it decides whether the list is
   * out of date.
   */
  protected async openTrashOfDevice(): Promise<void> {
    // Imported on demand, so that the modal's code is loaded at the first opening and not along
    // with the list.
    const { DeviceTrashModal } = await import('@data/trash/device-trash.modal');
    const options = { component: DeviceTrashModal, cssClass: 'modal-large' };
    const modal = await this.modalCtrl.create(options);
    await modal.present();
    // `present` resolves once the modal is shown. Without this wait, the reload would come before
    // the user could restore anything.
    await modal.onDidDismiss();
    // The first record of the device may have been restored: a reload offers to show it.
    if (!this.table().hasOfflineMode) this.table().onRefresh.emit();
  }
}
