import { ObjectUtils } from '@core/functions';
import { EntitySource, EntityUtils, Person } from '@core/model';

/** Chooses persons. The device tests status, identifier and text only. */
export class PersonFilter {
  static isEmpty(filter: PersonFilter | null | undefined): boolean {
    const target = PersonFilter.asPodObject(filter);
    return ObjectUtils.isEmpty(target, null, { blankStringLikeEmpty: true });
  }

  /** The filter as the server takes it. */
  static asPodObject(filter: PersonFilter | null | undefined): PersonFilter | null | undefined {
    if (!filter) return filter;
    const { email, pubkey, statusIds, userProfiles, excludedIds, searchAttribute } = filter;
    const searchText = filter.searchText?.trim();
    return { email, pubkey, searchText, statusIds, userProfiles, excludedIds, searchAttribute };
  }

  /** A test for persons on the device; nothing when the filter lets everybody pass. */
  static searchFilter(
    filter: PersonFilter | null | undefined,
  ): ((person: EntitySource<Person>) => boolean) | undefined {
    if (!filter) return undefined;
    const { statusIds, excludedIds } = filter;
    const isFound = EntityUtils.searchTextFilter<EntitySource<Person>>(
      filter.searchAttribute || ['lastName', 'firstName', 'department.name'],
      filter.searchText,
    );
    if (!statusIds && !excludedIds?.length && !isFound) return undefined;
    return (person) =>
      (!statusIds || statusIds.includes(person.statusId ?? NaN)) &&
      !excludedIds?.includes(person.id ?? NaN) &&
      (!isFound || isFound(person));
  }

  email?: string;
  pubkey?: string;
  searchText?: string;
  statusIds?: number[];
  /** Labels of `UserProfileLabels`. */
  userProfiles?: string[];
  excludedIds?: number[];
  searchAttribute?: string;
}
