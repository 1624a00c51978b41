import { Component, computed, input, model, output, signal } from '@angular/core';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { AggregatedValues, MinMax } from '@extraction/services/aggregation.service';
import { fadeInAnimation } from '@shared/animations';
import { SharedModule } from '@shared/shared.module';
import { toChartData } from './chart-data';
import { AxisType, CHART_TYPES, ChartClick, ChartComponent, ChartType } from './chart.component';

/** Splits what the map shows by the values of another column, such as the species. */
@Component({
  selector: 'app-tech-chart',
  templateUrl: './tech-chart.component.html',
  styleUrl: './tech-chart.component.scss',
  imports: [ChartComponent, SharedModule],
})
export class TechChartComponent {
  /** Nothing when there is no chart to show. */
  readonly values = input<AggregatedValues>();
  readonly aggColumnName = input<string>();
  readonly techColumnName = input<string>();
  /** How each column is called. */
  readonly columnNames = input.required<Map<string, string>>();
  /** By which the values can be split. */
  readonly techColumns = input<ExtractionColumn[]>();
  /** Of all years, while one follows the other. */
  readonly range = input<MinMax>();
  /** False when the user has closed the chart. */
  readonly shown = model(true);
  readonly techColumnChange = output<string>();
  readonly picked = output<ChartClick>();

  protected readonly fadeInAnimation = fadeInAnimation;
  protected readonly chartTypes = CHART_TYPES;
  protected readonly axisTypes: AxisType[] = ['linear', 'logarithmic'];
  protected readonly type = signal<ChartType>('bar');
  protected readonly axisType = signal<AxisType>('linear');
  protected readonly sortByLabel = signal(true);
  protected readonly fixAxis = signal(false);

  protected readonly titleParams = computed(() => {
    const nameOf = (column = '') => this.columnNames().get(column) ?? column;
    return {
      aggColumnName: nameOf(this.aggColumnName()),
      techColumnName: nameOf(this.techColumnName()),
    };
  });
  protected readonly chart = computed(() => {
    const values = this.values();
    if (!values || !this.shown()) return undefined;
    const isFixed = this.fixAxis() || !!this.range();
    const column = this.techColumns()?.find(
      ({ columnName }) => columnName === this.techColumnName(),
    );
    return toChartData(values, {
      sortByLabel: this.sortByLabel(),
      fixedLabels: isFixed ? column?.values : undefined,
    });
  });

  protected setTechStrata(column: string): void {
    this.shown.set(true);
    this.techColumnChange.emit(column);
  }
}
