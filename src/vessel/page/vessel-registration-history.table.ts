import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { ReferentialToStringPipe } from '@core/pipes/referential-to-string.pipe';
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
  imports: [
    DateFormatPipe,
    ErrorLineComponent,
    ReferentialToStringPipe,
    TABLE_IMPORTS,
    TranslatePipe,
  ],
})
export class VesselRegistrationHistoryTable extends VesselHistoryTable<VesselRegistration> {
  constructor() {
    super(VesselRegistration, inject(VesselRegistrationHistoryService), 'VESSEL.REGISTRATION.', [
      'registrationCode',
      'registrationLocation',
    ]);
  }
}
