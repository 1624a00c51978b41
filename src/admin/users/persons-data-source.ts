import { inject } from '@angular/core';
import { Person, PersonUtils } from '@core/model';
import { PersonFilter } from '@referential/model/person-filter';
import { PersonService } from '@referential/services/person.service';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TableElement } from '@shared/table/table-element';
import { PersonValidatorService } from './person.validator';

export class PersonsDataSource extends EntitiesTableDataSource<Person, PersonFilter> {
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
}
