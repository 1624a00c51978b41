import { isNilOrBlank, isNotNil } from '@core/functions/values';
import { EntityUtils } from './entity-utils';
import { StatusIds } from './referential';

/** What the server takes: lists only, no single status or level. */
export interface ReferentialFilterInput {
  id?: number;
  label?: string;
  name?: string;
  searchText?: string;
  searchAttribute?: string;
  searchJoin?: string;
  levelIds?: number[];
  levelLabels?: string[];
  statusIds?: number[];
  includedIds?: number[];
  excludedIds?: number[];
}

/** The fields of a record that a filter tests. */
interface FilteredRecord {
  id?: number | null;
  statusId?: number | null;
  levelId?: number | null;
}

type Test = (record: FilteredRecord) => boolean;

/** Chooses records of a reference table; a plain record with these fields serves as well. */
export class ReferentialFilter {
  entityName?: string;
  id?: number;
  label?: string;
  name?: string;
  statusId?: number;
  statusIds?: number[];
  levelId?: number;
  levelIds?: number[];
  levelLabel?: string;
  levelLabels?: string[];
  /** A related entity, or a path to one, whose records are searched instead. */
  searchJoin?: string;
  searchText?: string;
  searchAttribute?: string;
  /** Taken when there is no single `searchAttribute`; on the device only. */
  searchAttributes?: string[];
  includedIds?: number[];
  excludedIds?: number[];

  static isEmpty(filter: ReferentialFilter | null | undefined): boolean {
    return Object.entries(filter ?? {}).every(
      ([key, value]) =>
        key === 'searchAttributes' ||
        isNilOrBlank(value) ||
        (Array.isArray(value) && value.length === 0),
    );
  }

  /** The filter as the server takes it. Only enabled records unless the filter says otherwise. */
  static asPodObject<F extends ReferentialFilter | null | undefined>(
    filter: F,
  ): ReferentialFilterInput | Extract<F, null | undefined> {
    if (!filter) return filter as Extract<F, null | undefined>;
    const { id, label, name, searchText, searchAttribute, searchJoin } = filter;
    return {
      id,
      label,
      name,
      searchText: searchText?.trim(),
      searchAttribute,
      searchJoin,
      levelIds: listOf(filter.levelId) ?? filter.levelIds,
      levelLabels: listOf(filter.levelLabel) ?? filter.levelLabels,
      statusIds: listOf(filter.statusId) ?? filter.statusIds ?? [StatusIds.ENABLE],
      includedIds: filter.includedIds,
      excludedIds: filter.excludedIds,
    };
  }

  /** A test for records on the device; nothing when the filter lets every record pass. */
  static searchFilter<T extends FilteredRecord = FilteredRecord>(
    filter: ReferentialFilter | null | undefined,
  ): ((record: T) => boolean) | undefined {
    if (!filter) return undefined;
    const { id, includedIds, excludedIds } = filter;
    const tests: (((record: T) => boolean) | undefined)[] = [
      isOneOf('statusId', filter.statusIds ?? listOf(filter.statusId)),
      isOneOf('levelId', filter.levelIds ?? listOf(filter.levelId)),
      isOneOf('id', listOf(id)),
      isOneOf('id', includedIds?.length ? includedIds : undefined),
      excludedIds?.length ? (record) => !excludedIds.includes(record.id ?? NaN) : undefined,
      EntityUtils.searchTextFilter<T>(
        filter.searchAttribute || filter.searchAttributes || ['label', 'name'],
        filter.searchText,
      ),
    ];
    const set = tests.filter(isNotNil);
    return set.length ? (record) => set.every((test) => test(record)) : undefined;
  }
}

function listOf<T>(value: T | null | undefined): T[] | undefined {
  return isNotNil(value) ? [value] : undefined;
}

function isOneOf(field: keyof FilteredRecord, values: number[] | undefined): Test | undefined {
  return values && ((record) => isNotNil(record[field]) && values.includes(record[field]));
}
