import { inject } from '@angular/core';
import { Person } from '@core/model';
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

  /** The profile of the row is the only one: beside those from before, a lower one would change nothing. */
  override toEntity(row: TableElement<Person>): Person {
    const person = super.toEntity(row);
    const mainProfile = row.currentData.mainProfile!;
    return Object.assign(person, { mainProfile, profiles: [mainProfile] });
  }
}
