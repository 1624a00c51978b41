import { inject, Injectable } from '@angular/core';
import { AggregationStrata } from '@extraction/model/aggregation-strata';
import { AggregationType } from '@extraction/model/aggregation-type';
import { Cell } from '@extraction/model/cell';
import { ExtractionFilter } from '@extraction/model/extraction-filter';
import { ExtractionQuestion } from '@extraction/model/extraction-question';
import {
  AggregatedValues,
  AggregationService,
  MinMax,
} from '@extraction/services/aggregation.service';

/** A question that names its year and its layer. */
export type MapQuestion = ExtractionQuestion<AggregationType> & {
  strata: AggregationStrata;
  year: number;
};

const SLICE = 3000;
const SEARCHED_YEARS = 10;

/** Reads what a map shows of one year. */
@Injectable({ providedIn: 'root' })
export class MapDataService {
  private readonly products = inject(AggregationService);

  async loadCells(question: MapQuestion): Promise<Cell[]> {
    const { type, strata } = question;
    const filter = toYearFilter(question);
    const cells: Cell[] = [];
    let sliceSize = SLICE;
    for (let offset = 0; sliceSize >= SLICE; offset += SLICE) {
      const slice = await this.products.loadGeoJson(type, strata, offset, SLICE, filter);
      cells.push(...(slice.features as Cell[]));
      sliceSize = slice.features.length;
    }
    return cells;
  }

  /** For sheets that don't tell their years: the last one with data, at most some years back. */
  async findYear(question: Omit<MapQuestion, 'year'>): Promise<number> {
    const thisYear = new Date().getFullYear();
    for (let year = thisYear; year >= thisYear - SEARCHED_YEARS; year--) {
      const filter = toYearFilter({ ...question, year });
      const { features } = await this.products.loadGeoJson(
        question.type,
        question.strata,
        0,
        1,
        filter,
      );
      if (features.length) return year;
    }
    return thisYear;
  }

  async loadTechValues(question: MapQuestion): Promise<AggregatedValues | undefined> {
    return this.products.loadAggByTech(question.type, question.strata, toYearFilter(question));
  }

  /** The smallest and the largest bar that the chart can show in any year. */
  async loadTechRange({ type, strata, filter }: MapQuestion): Promise<MinMax> {
    // The chart shows whole years, whatever the layer is divided by.
    const yearly = AggregationStrata.fromObject({ ...strata, timeColumnName: 'year' });
    return this.products.loadAggMinMaxByTech(type, yearly, filter);
  }
}

function toYearFilter({ filter, strata, year }: MapQuestion): ExtractionFilter {
  const { sheetName } = strata;
  return {
    sheetName,
    criteria: [
      ...(filter.criteria ?? []),
      { name: 'year', operator: '=', value: String(year), sheetName },
    ],
  };
}

/** The same for questions that have the same cells, whatever their chart shows. */
export function toCellsKey({
  type,
  strata,
  filter,
  year,
}: ExtractionQuestion<AggregationType>): string {
  return JSON.stringify([type.label, { ...strata, techColumnName: undefined }, filter, year]);
}

export function getLargestValue(cells: Cell[], { aggColumnName }: AggregationStrata): number {
  return cells.reduce(
    (largest, { properties }) => Math.max(largest, Number(properties[aggColumnName!]) || 0),
    0,
  );
}
