/*
 * Sets up the table of a vessel's features, one row for each period. It gives the base class the
 * entity type, the service to load from, the prefix of the column labels and the columns that
 * follow the id and the two dates.
 */
import { Component, inject } from '@angular/core';
import { TypedNumberPipe } from '@core/pipes/number.pipes';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { VesselFeatures } from '@vessel/model/vessel-features';
import { VesselFeaturesHistoryService } from '@vessel/services/vessel-history.service';
import { VesselHistoryTable } from './vessel-history.table';

/** What a vessel was like, period by period. */
@Component({
  selector: 'app-vessel-features-history-table',
  templateUrl: './vessel-features-history.table.html',
  styleUrl: './vessel-history.table.scss',
  imports: [ErrorLineComponent, TABLE_IMPORTS, TypedNumberPipe],
})
export class VesselFeaturesHistoryTable extends VesselHistoryTable<VesselFeatures> {
  constructor() {
    // inject works among these arguments because it needs the construction context, not the
    // instance.
    super(VesselFeatures, inject(VesselFeaturesHistoryService), 'VESSEL.FEATURES.', [
      'exteriorMarking',
      'name',
      'administrativePower',
      'lengthOverAll',
      'grossTonnageGt',
      'basePortLocation',
      'comments',
    ]);
  }
}
