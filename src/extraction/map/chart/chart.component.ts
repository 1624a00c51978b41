/*
 * Wraps a Chart.js chart in a component driven by signals. One effect creates an empty chart for
 * the canvas and the chosen type, and a second fills it with values and options. The second reads
 * the chart from a signal, so it runs again whenever the first has made a new one. Clicks go the
 * other way: the library reports the element that was hit, and its index leads back to the label
 * that is emitted.
 */
import {
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import {
  ActiveElement,
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  ChartEvent,
  ChartOptions,
  Colors,
  DoughnutController,
  LinearScale,
  LogarithmicScale,
  PieController,
  Tooltip,
} from 'chart.js';
import { hasControlKey } from '@core/functions';
import { MinMax } from '@extraction/services/aggregation.service';
import { ChartData } from './chart-data';

// Only these parts of the library are sent.
Chart.register(
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Colors,
  DoughnutController,
  LinearScale,
  LogarithmicScale,
  PieController,
  Tooltip,
);

/**
 * The one list of types: `ChartType` is derived from it, so a new entry also needs its controller
 * registered above.
 */
export const CHART_TYPES = ['pie', 'bar', 'doughnut'] as const;
export type ChartType = (typeof CHART_TYPES)[number];
export type AxisType = 'linear' | 'logarithmic';

/** A tap on a bar or slice. */
export interface ChartClick {
  label: string;
  ctrlKey: boolean;
}

/** One series of values, as large as its host. */
@Component({
  selector: 'app-chart',
  template: `<canvas #canvas role="img" [attr.aria-label]="title()"></canvas>`,
  styles: `
    :host {
      position: relative;
      display: block;
    }
  `,
})
export class ChartComponent {
  readonly values = input.required<ChartData>();
  readonly type = input<ChartType>('bar');
  readonly axisType = input<AxisType>('linear');
  /** Keeps the axis, so that charts can be compared. */
  readonly range = input<MinMax>();
  readonly title = input('');
  readonly picked = output<ChartClick>();

  private readonly translate = inject(TranslateService);
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly chart = signal<Chart<ChartType, number[], string> | undefined>(undefined);
  private readonly options = computed<ChartOptions<ChartType>>(() => ({
    responsive: true,
    maintainAspectRatio: false,
    locale: this.translate.currentLang()?.replace('_', '-'),
    onClick: (event, elements) => this.onClick(event, elements),
    scales: this.type() === 'bar' ? { y: toAxis(this.axisType(), this.range()) } : {},
  }));

  constructor() {
    // A new type builds a new chart. The options are read untracked, because otherwise a change of
    // axis or range would also discard the chart instead of updating it.
    effect((onCleanup) => {
      const chart = new Chart<ChartType, number[], string>(this.canvas().nativeElement, {
        type: this.type(),
        data: { labels: [], datasets: [] },
        options: untracked(this.options),
      });
      this.chart.set(chart);
      // Chart.js refuses a canvas that another chart still holds, so the old one must go before
      // the next is created.
      onCleanup(() => chart.destroy());
    });
    effect(() => {
      const chart = this.chart();
      if (!chart) return;
      const { labels, data } = this.values();
      // The same series: its bars grow and shrink from one year to the next.
      const [series] = chart.data.datasets;
      chart.data.labels = labels;
      if (series) series.data = data;
      else chart.data.datasets = [{ data }];
      chart.options = this.options();
      chart.update();
    });
  }

  private onClick({ native }: ChartEvent, [element]: ActiveElement[]): void {
    // A click beside the bars brings no elements; the label is then undefined and nothing is
    // emitted.
    const label = this.values().labels[element?.index];
    if (label !== undefined) {
      this.picked.emit({ label, ctrlKey: hasControlKey(native) });
    }
  }
}

function toAxis(type: AxisType, { min, max }: Partial<MinMax> = {}): object {
  // The linear axis takes in zero: a range from 5 to 80 starts at 0, one from -3 to 80 at -3.
  // Without a range, zero is only suggested and the data decide. The logarithmic axis starts at
  // half the minimum, so 4 gives 2, while a minimum of 0 leaves the start to the library.
  if (type === 'linear') return { type, suggestedMin: 0, min: min && Math.min(min, 0), max };
  // This axis has no zero, and the smallest bar must be seen, too.
  return { type, min: min ? min / 2 : undefined, max };
}
