import { Component, inject, OnInit } from '@angular/core';
import { Program } from '@referential/model/program';
import { i18nSuffixOf } from '@referential/model/program-options';
import { SamplingStrategy } from '@referential/model/sampling-strategy';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ProgramStrategiesTable } from '../program-strategies.table';

const COLUMNS = [
  'label',
  'analyticReference',
  'recorderDepartments',
  'locations',
  'taxonNames',
  'comments',
  'parameters',
];
const QUARTERS = [1, 2, 3, 4];

/** The lines of a program's sampling plan, with the samples expected and taken in each quarter. */
@Component({
  selector: 'app-sampling-strategies-table',
  templateUrl: './sampling-strategies.table.html',
  styleUrl: './sampling-strategies.table.scss',
  imports: [TABLE_IMPORTS],
})
export class SamplingStrategiesTable
  extends ProgramStrategiesTable<SamplingStrategy>
  implements OnInit
{
  readonly quarters = QUARTERS;

  protected readonly locationAttributes = this.settings.getFieldDisplayAttributes('location');
  protected readonly taxonNameAttributes = this.settings.getFieldDisplayAttributes('taxonName');
  private readonly samplingStrategies = inject(SamplingStrategyService);

  constructor() {
    const efforts = QUARTERS.map((quarter) => `effortQ${quarter}`);
    super([...COLUMNS, ...efforts], SamplingStrategy, inject(SamplingStrategyService));
    this.i18nColumnPrefix = 'PROGRAM.STRATEGY.TABLE.';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.selection.changed, () => this.resetError());
  }

  override setProgram(program: Program): void {
    this.i18nColumnSuffix = i18nSuffixOf(program);
    super.setProgram(program);
  }

  /** Asks the server first: the efforts shown may be old. */
  override async canDeleteRows(rows: TableElement<SamplingStrategy>[]): Promise<boolean> {
    const strategies = rows.map(({ currentData }) => currentData);
    try {
      await this.whileBusy(() => this.samplingStrategies.requireUnused(strategies));
    } catch (error) {
      this.setError(error);
      return false;
    }
    return super.canDeleteRows(rows);
  }

  protected departmentsOf({ departments }: SamplingStrategy) {
    return departments.map(({ department }) => department);
  }

  protected locationsOf({ appliedStrategies }: SamplingStrategy) {
    return appliedStrategies.map(({ location }) => location);
  }

  protected taxonNamesOf({ taxonNames }: SamplingStrategy) {
    return taxonNames.map(({ taxonName }) => taxonName);
  }
}
