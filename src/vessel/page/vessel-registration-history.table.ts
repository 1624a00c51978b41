/*
 * Sets up the table of a vessel's registrations, one row for each period. The base class receives
 * the entity type, the service and the label prefix, and puts the id and the two dates before the
 * columns named here.
 */
import { Component, inject } from '@angular/core';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { VesselRegistration } from '@vessel/model/vessel-registration';
import { VesselRegistrationHistoryService } from '@vessel/services/vessel-history.service';
import { VesselHistoryTable } from './vessel-history.table';

/** Where and under which codes a vessel was registered, period by period. */
@Component({
  selector: 'app-vessel-registration-history-table',
  templateUrl: './vessel-registration-history.table.html',
  styleUrl: './vessel-history.table.scss',
  imports: [ErrorLineComponent, TABLE_IMPORTS],
})
export class VesselRegistrationHistoryTable extends VesselHistoryTable<VesselRegistration> {
  constructor() {
    // The names are properties of VesselRegistration, and the international code is not among
    // them.
    super(VesselRegistration, inject(VesselRegistrationHistoryService), 'VESSEL.REGISTRATION.', [
      'registrationCode',
      'registrationLocation',
    ]);
  }
}
