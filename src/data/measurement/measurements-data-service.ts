import { BehaviorSubject, map, Observable } from 'rxjs';
import { isNil, isNotNil } from '@core/functions';
import { ListArguments, LoadResult, SortDirection } from '@core/functions/load-result';
import { Entity, EntityUtils } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import {
  Measured,
  MeasurementValues,
  MeasurementValuesUtils,
} from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { deepCopy } from '@shared/table/deep-copy';
import { RowsDataService } from '@shared/table/entities-table-data-source';

/** A record whose measured values stand in a map. */
export type MeasuredEntity = Entity & Measured;

/**
 * Stands between a table and the service of its records. The table works on copies, whose measured values are those of a
 * form; the service gets its own records back, with the values as they are stored.
 */
export class MeasurementsDataService<
  T extends MeasuredEntity,
  F = unknown,
> implements RowsDataService<T, F> {
  /** What the table measures. Ask for no record before it is known. */
  readonly $pmfms = new BehaviorSubject<DenormalizedPmfmStrategy[] | undefined>(undefined);

  /** The service's record of each one that the table has. */
  private readonly records = new WeakMap<T, T>();
  /** Of each record with an identifier, to keep the texts of what was not changed. */
  private readonly storedValues = new Map<number, MeasurementValues | null | undefined>();

  /**
   * @param withDefaults new rows begin with the defaults, as they have a form
   * @param isAsked whether a quantity is asked of a record
   */
  constructor(
    public delegate: RowsDataService<T, F>,
    private readonly withDefaults = true,
    private readonly isAsked: (pmfm: DenormalizedPmfmStrategy, record: T) => boolean = () => true,
  ) {}

  get pmfms(): DenormalizedPmfmStrategy[] {
    return this.$pmfms.value ?? [];
  }

  get dirty(): boolean | undefined {
    return this.delegate.dirty;
  }

  watchAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, DataServiceOptions>
  ): Observable<LoadResult<T>> {
    const { pmfms, delegate } = this;
    const sorted = pmfms.find(({ id }) => String(id) === sortBy);
    // The service doesn't know the columns of measured values: it gives its own order.
    const records$ = sorted
      ? delegate.watchAll(offset, size, undefined, undefined, filter, options)
      : delegate.watchAll(offset, size, sortBy, sortDirection, filter, options);
    return records$.pipe(
      map((result) => {
        const data = result.data.map((record) => this.toRow(record));
        if (sorted) sortByValue(data, sorted, sortDirection);
        return { ...result, data };
      }),
    );
  }

  async saveAll(rows: T[], options?: DataServiceOptions): Promise<T[]> {
    const records = rows.map((row) => this.toRecord(row));
    const answer = await this.delegate.saveAll(records, options);
    const answered = new Set(answer);
    return rows.map((row, index) => {
      const record = records[index];
      // The service may have given it an identifier and a date.
      Object.assign(row, this.toRow(record));
      const kept = answered.has(record) ? record : (answer?.[index] ?? record);
      this.records.set(row, kept);
      return kept;
    });
  }

  deleteAll(rows: T[], options?: DataServiceOptions): Promise<unknown> {
    return this.delegate.deleteAll(
      rows.map((row) => this.records.get(row) ?? row),
      options,
    );
  }

  /**
   * Gives a record the values that its row shows. What is not asked of it has no default, nor what nobody has measured on
   * one that the service has: the save of another row would store it.
   */
  normalizeToRow(record: T, isNew = true): void {
    const stored = record.measurementValues;
    MeasurementValuesUtils.normalizeEntityToForm(record, this.pmfms, null, {
      onlyExistingPmfms: !this.withDefaults,
    });
    const mayHaveDefaults = isNew || !this.withDefaults;
    for (const pmfm of this.pmfms) {
      if (isNotNil(stored?.[pmfm.id!]) || (mayHaveDefaults && this.isAsked(pmfm, record))) continue;
      record.measurementValues![pmfm.id!] = null;
    }
  }

  private toRow(record: T): T {
    if (isNotNil(record.id)) this.storedValues.set(record.id, record.measurementValues);
    const row = deepCopy(record);
    this.normalizeToRow(row, false);
    this.records.set(row, record);
    return row;
  }

  private toRecord(row: T): T {
    const record = deepCopy(row);
    const shown = row.measurementValues ?? {};
    const before = { ...shown };
    const stored = isNil(row.id) ? undefined : this.storedValues.get(row.id);
    for (const { id } of this.pmfms) {
      if (id! in shown && isNotNil(stored?.[id!])) before[id!] = stored[id!];
      else delete before[id!];
    }
    record.measurementValues = MeasurementValuesUtils.applyFormValues(before, shown, this.pmfms);
    return record;
  }
}

/** Qualitative values by what is read, and not by their identifiers. */
function sortByValue<T extends MeasuredEntity>(
  rows: T[],
  pmfm: DenormalizedPmfmStrategy,
  direction?: SortDirection | null,
): void {
  const attribute = pmfm.type === 'qualitative_value' ? '.label' : '';
  EntityUtils.sort(rows, `measurementValues.${pmfm.id}${attribute}`, direction);
}
