/*
 * Connects the selection dialog to the PMFM service and supplies its title; the table in its
 * template shows the records.
 */
import { Component, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Pmfm } from '@referential/model/pmfm';
import { PmfmFilter, PmfmService } from '@referential/services/pmfm.service';
import { AppSelectEntityModal } from '@shared/modals/select-entity.modal';
import { SharedModule } from '@shared/shared.module';
import { PmfmsTable } from './pmfms.table';

/** Lets the user pick what else to measure. */
@Component({
  selector: 'app-select-pmfm-modal',
  templateUrl: './select-pmfm.modal.html',
  imports: [PmfmsTable, SharedModule],
})
export class SelectPmfmModal extends AppSelectEntityModal<Pmfm, PmfmFilter> {
  /**
   * Assigned once super() has returned, so the base constructor can't call computeTitle() with
   * success.
   */
  private readonly translate = inject(TranslateService);

  constructor() {
    // The service receives `withDetails` with the requests of this dialog.
    super(Pmfm, inject(PmfmService), { dataServiceOptions: { withDetails: true } });
  }

  protected async computeTitle(): Promise<string> {
    return this.translate.instant('REFERENTIAL.ENTITY.PMFM');
  }
}
