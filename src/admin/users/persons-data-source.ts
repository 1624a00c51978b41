/*
 * Feeds the table of users, and stops a save or deletion by which the user would lose his own
 * administration. toEntity puts the row's main profile into the person's profiles, and save judges
 * the rows by that result, not by the profiles from before. Both checks come before the call to
 * the base class.
 */
import { inject } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { appError } from '@core/functions';
import { Person, PersonUtils, StatusIds } from '@core/model';
import { PersonFilter } from '@referential/model/person-filter';
import { PersonService } from '@referential/services/person.service';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TableElement } from '@shared/table/table-element';
import { PersonValidatorService } from './person.validator';

export class PersonsDataSource extends EntitiesTableDataSource<Person, PersonFilter> {
  private readonly accounts = inject(AccountService);

  constructor() {
    super(Person, inject(PersonService), inject(PersonValidatorService), {
      dataServiceOptions: { saveOnlyDirtyRows: true },
    });
  }

  /** The profile of the row replaces those from before: beside them, a lower one would change nothing. */
  override toEntity(row: TableElement<Person>): Person {
    const person = super.toEntity(row);
    const mainProfile = row.currentData.mainProfile!;
    const profiles = PersonUtils.replaceMainProfile(person.profiles, mainProfile);
    return Object.assign(person, { mainProfile, profiles });
  }

  override async save(): Promise<boolean> {
    // Other users may lose the administration: keepAdministrator only looks for the user's own row
    // among these.
    this.keepAdministrator(this.rows.filter((row) => !isAdministrator(this.toEntity(row))));
    return super.save();
  }

  override async deleteAll(rows: TableElement<Person>[]): Promise<void> {
    this.keepAdministrator(rows);
    await super.deleteAll(rows);
  }

  /** Who took the administration from himself could have been the last to have it, and nobody could give it back. */
  private keepAdministrator(lost: TableElement<Person>[]): void {
    const ownId = this.accounts.account?.id;
    if (lost.some(({ currentData }) => currentData.id === ownId)) {
      // Both callers are async, so this rejects their promise before the base class acts, and the
      // other rows are held back too.
      throw appError('UNAUTHORIZED', 'USER.ERROR.OWN_ADMINISTRATION');
    }
  }
}

function isAdministrator({ profiles, statusId }: Person): boolean {
  // The profile alone isn't enough: an administrator whose status is not ENABLE counts as having
  // lost the administration.
  return statusId === StatusIds.ENABLE && PersonUtils.hasUpperOrEqualsProfile(profiles, 'ADMIN');
}
