import { Component, computed, input } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { calendar, time } from 'ionicons/icons';
import { switchMap } from 'rxjs';
import { DateValue, framePainted, fromDateISOString, isNotNil } from '@core/functions';
import { Department } from '@core/model/department';
import { Person } from '@core/model/person';
import { fadeInAnimation } from '@shared/animations';
import { SharedModule } from '@shared/shared.module';
import { IdenticonComponent } from './identicon.component';

export interface RecordedEntity {
  id?: number;
  recorderPerson?: Pick<Person, 'id' | 'firstName' | 'lastName' | 'avatar'> | null;
  recorderDepartment?: Pick<Department, 'label'> | null;
  creationDate?: DateValue | null;
  updateDate?: DateValue | null;
}

/** Tells who recorded an entity, and when it was created and changed; holds whatever else the page puts into it. */
@Component({
  selector: 'app-entity-metadata',
  imports: [IdenticonComponent, SharedModule],
  templateUrl: './entity-metadata.component.html',
  styleUrl: './entity-metadata.component.scss',
})
export class EntityMetadataComponent {
  readonly value = input<RecordedEntity | null>();

  /** The record itself comes first: a phone stood still for both. */
  private readonly shown = toSignal(
    toObservable(this.value).pipe(switchMap((value) => framePainted().then(() => value))),
  );
  protected readonly entity = computed(() => {
    const value = this.shown();
    return isNotNil(value?.id) ? value : null;
  });
  protected readonly changedOn = computed(() => {
    const { creationDate, updateDate } = this.entity() ?? {};
    const changed = fromDateISOString(updateDate);
    return changed?.isSame(fromDateISOString(creationDate) ?? null) ? undefined : changed;
  });
  protected readonly fadeInAnimation = fadeInAnimation;
  protected readonly isNotNil = isNotNil;

  constructor() {
    addIcons({ calendar, time });
  }
}
