/*
 * Prepares the selection dialog for one reference table. Initialisation settles which table is
 * meant before the base class starts, and the title is derived from the same filter afterwards.
 */
import { Component, inject, OnInit } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ReferentialRef } from '@core/model';
import { entityNameKey } from '@referential/model/entity-name';
import {
  ReferentialRefFilter,
  ReferentialRefService,
} from '@referential/services/referential-ref.service';
import { AppSelectEntityModal } from '@shared/modals/select-entity.modal';
import { SharedModule } from '@shared/shared.module';
import { ReferentialRefTable } from './referential-ref.table';

/** Lets the user pick records of the reference table that the filter names. */
@Component({
  selector: 'app-select-referential-modal',
  templateUrl: './select-referential.modal.html',
  imports: [ReferentialRefTable, SharedModule],
})
export class SelectReferentialModal
  extends AppSelectEntityModal<ReferentialRef, ReferentialRefFilter>
  implements OnInit
{
  /**
   * Assigned only after super() has returned, so computeTitle() can't work earlier.
   */
  private readonly translate = inject(TranslateService);

  constructor() {
    super(ReferentialRef, inject(ReferentialRefService));
  }

  /**
   * { levelId: 12 } with the name 'Gear' becomes { levelId: 12, entityName: 'Gear' }. A name given
   * to the dialog replaces the one in the filter.
   */
  override ngOnInit(): void {
    // The host's own filter stays as it is.
    if (this.filter && this.entityName) {
      this.filter = { ...this.filter, entityName: this.entityName };
    }
    // Comes after the merge, so either source of the name will do, and before super.ngOnInit(), so
    // that the base class doesn't start with a filter that names no table.
    if (this.filter && !this.filter.entityName) throw new Error('Missing entityName');
    super.ngOnInit();
  }

  protected async computeTitle(): Promise<string> {
    return this.translate.instant(entityNameKey(this.filter!.entityName!));
  }
}
