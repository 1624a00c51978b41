/*
 * Splits the title of the aggregated column into name and unit, then shows the value in that unit
 * and, for weights and hours, in a second one. `title` and `rawValue` feed both texts; the
 * remaining properties are listed below them.
 */
import { Component, computed, inject, input } from '@angular/core';
import { isNilOrBlank, toFloat } from '@core/functions';
import { UnitLabel, UnitLabelPatterns } from '@core/model/model-constants';
import { DurationPipe } from '@core/pipes/date.pipes';
import { NumberFormatPipe } from '@core/pipes/number.pipes';
import { Cell } from '@extraction/model/cell';
import { CellValue } from '@extraction/model/extraction-column';
import { SharedModule } from '@shared/shared.module';

/** "Weight (kg)": a name, and a unit at its end. */
const NAME_AND_UNIT = /^([^(]+?)(?: ?\(([^()]+)\))?$/;

/** Tells the aggregated value of a cell, and what else is known of it. */
@Component({
  selector: 'app-cell-details',
  template: `
    <ion-card>
      <ion-card-header>
        <ion-card-subtitle>{{ title().name }}</ion-card-subtitle>
        <ion-card-title>
          {{ value() }}
          @if (otherValue(); as other) {
            <small>({{ other }})</small>
          }
        </ion-card-title>
      </ion-card-header>
      <ion-card-content>
        @for (property of properties(); track property.name) {
          <div>
            <span class="name">{{ property.name }}</span>&ngsp;
            <b>{{ property.value }}</b>
          </div>
        }
      </ion-card-content>
    </ion-card>
  `,
  styles: `
    ion-card {
      margin: 0;
    }
    small,
    .name {
      color: var(--ion-color-medium);
    }
    .name::after {
      content: ':';
    }
    :host(:lang(fr)) .name::after {
      content: '\\a0:';
    }
  `,
  imports: [SharedModule],
})
export class CellDetailsComponent {
  readonly cell = input.required<Cell>();
  readonly aggColumnName = input.required<string>();
  /** How each column is called. */
  readonly columnNames = input.required<Map<string, string>>();

  private readonly duration = inject(DurationPipe);
  private readonly numbers = inject(NumberFormatPipe);

  protected readonly title = computed(() => {
    const column = this.aggColumnName();
    const title = this.columnNames().get(column) ?? column;
    // "Landings (kg)" gives "Landings" and "kg". "Effort (h) at sea" doesn't match, since its
    // brackets are not at the end, and stays whole without a unit.
    const [, name, unit] = NAME_AND_UNIT.exec(title) ?? [];
    if (!name) return { name: title };
    // The unit in the title wins. Without one, a column such as "landed_weight" is taken to be in
    // kg.
    return { name, unit: unit ?? (column.endsWith('_weight') ? UnitLabel.KG : undefined) };
  });
  /**
   * A missing value gives no text, so its unit doesn't stand there alone.
   */
  protected readonly value = computed(() => {
    const text = this.floatToLocaleString(this.rawValue());
    const { unit } = this.title();
    return text && unit ? `${text} ${unit}` : text;
  });
  /** In a unit that is easier to grasp. */
  protected readonly otherValue = computed(() => {
    const value = toFloat(this.rawValue());
    const { unit } = this.title();
    // Compared with undefined, so a value of 0 still gets its second unit.
    if (value === undefined || !unit) return undefined;
    if (UnitLabelPatterns.DECIMAL_HOURS.test(unit)) {
      return this.duration.transform(value, { unit: 'hours' });
    }
    // 1234.567 kg become 1.23 t.
    return unit === UnitLabel.KG ? `${this.floatToLocaleString(value / 1000)} t` : undefined;
  });
  /**
   * The aggregated column is left out because it is the headline. A column without a known name
   * keeps its own.
   */
  protected readonly properties = computed(() =>
    Object.entries(this.cell().properties)
      .filter(([column]) => column !== this.aggColumnName())
      .map(([column, value]) => ({ name: this.columnNames().get(column) ?? column, value })),
  );
  private readonly rawValue = computed(() => this.cell().properties[this.aggColumnName()]);

  private floatToLocaleString(value: CellValue | undefined): string | undefined {
    // Has to come first: `parseFloat` would turn null into NaN.
    if (isNilOrBlank(value)) return undefined;
    return this.numbers.transform(parseFloat(String(value)), 2);
  }
}
