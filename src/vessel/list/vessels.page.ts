/*
 * Shows the vessels table as a full page under a toolbar, and opens the vessel's own route when
 * the table reports that a row was opened.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { SharedModule } from '@shared/shared.module';
import { OpenRowEvent } from '@shared/table/app-table';
import { Vessel } from '@vessel/model/vessel';
import { VesselsTable } from './vessels.table';

@Component({
  selector: 'app-vessels-page',
  template: `
    <app-toolbar [title]="'VESSEL.LIST.TITLE' | translate" [canGoBack]="false" />
    <ion-content [scrollY]="false">
      <app-vessels-table showFabButton (onOpenRow)="openVessel($event)" />
    </ion-content>
  `,
  host: { class: 'ion-page' },
  imports: [SharedModule, VesselsTable],
})
export class VesselsPage {
  private readonly router = inject(Router);

  /**
   * Needs only the id: 12 leads to `/vessels/12`. The result of the navigation is not awaited.
   */
  protected openVessel({ id }: OpenRowEvent<Vessel>): void {
    void this.router.navigate(['/vessels', id]);
  }
}
