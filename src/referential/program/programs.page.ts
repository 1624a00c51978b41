/*
 * Shows the general reference page fixed to programs, without a choice of entity or a level
 * column; editing is open to supervisors, and deleting depends on the separate check for
 * administrators.
 */
import { Component, inject } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { ReferentialPage } from '@referential/pages/list/referential.page';

/** The list of programs, for those who define them. */
@Component({
  selector: 'app-program-page',
  template: `
    <app-referential-page
      entityName="Program"
      [title]="'PROGRAM.LIST.TITLE'"
      canSelectEntity="false"
      showLevelColumn="false"
      [canEdit]="account.isSupervisor()"
      [canDelete]="account.isAdmin()"
    />
  `,
  imports: [ReferentialPage],
  host: { class: 'ion-page' },
})
export class ProgramsPage {
  protected readonly account = inject(AccountService);
}
