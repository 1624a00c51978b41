/*
 * Shows a program's strategies as full Strategy records: the constructor hands the columns, the
 * record class, the service and a filter to the base table.
 */
import { Component, inject } from '@angular/core';
import { StatusList } from '@core/model';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { Strategy } from '@referential/model/strategy';
import { StrategyService } from '@referential/services/strategy.service';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ProgramStrategiesTable } from './program-strategies.table';

/** The strategies of a program, of every status. */
@Component({
  selector: 'app-strategy-table',
  templateUrl: './strategy.table.html',
  imports: [StatusLabelComponent, TABLE_IMPORTS],
})
export class StrategyTable extends ProgramStrategiesTable<Strategy> {
  constructor() {
    // The filter takes its ids from StatusList itself, so a status added there shows up here
    // without a change.
    super(
      ['label', 'name', 'description', 'status', 'comments'],
      Strategy,
      inject(StrategyService),
      { statusIds: StatusList.map(({ id }) => id) },
    );
    // Has to follow super(), before which `this` can't be used.
    this.i18nColumnPrefix = 'REFERENTIAL.';
  }
}
