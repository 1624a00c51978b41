/*
 * Turns server records into departments, through a reader that gives existing instances back
 * uncopied, and writes departments as names for display.
 */
import { EntitySource } from './entity';
import { hasIdentifier, Referential } from './referential';
import { Reader, readerOf } from './reader-of';

/** The organisation of a person, or the one that collected a record. */
export class Department extends Referential {
  static readonly TYPENAME = 'DepartmentVO';

  static readonly fromObject: Reader<Department> = readerOf(Department);

  override __typename?: string = Department.TYPENAME;
  /** An image's address or its inline data. */
  logo?: string;
  siteUrl?: string;

  override fromObject(source: EntitySource<Department>): void {
    super.fromObject(source);
    this.logo = source.logo;
    this.siteUrl = source.siteUrl;
    // Removes the member itself; setting it to undefined would leave the name visible to `in` and
    // to a spread.
    delete this.entityName;
  }
}

export function departmentToString(department: unknown): string {
  return hasIdentifier(department) ? ((department as Department).name ?? '') : '';
}

export function departmentsToString(
  departments: readonly unknown[] | null | undefined,
  separator = ', ',
): string {
  // An entry that gives an empty text still takes a place between separators.
  return (departments ?? []).map(departmentToString).join(separator);
}
