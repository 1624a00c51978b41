/*
 * Makes the controls that the filter forms of root lists share, and turns the value of such a form
 * into the criteria of a filter. The type of the value is derived from the controls, so both
 * change together.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { startOfLocalDay } from '@core/functions';
import { Person, ReferentialRef } from '@core/model';
import { SharedValidators } from '@core/validators/shared-validators';
import { SynchronizationStatus } from '@data/model/synchronization-status';

type RootFilterValue = FormGroup<ReturnType<typeof rootFilterControls>>['value'];

/** What trips and observed locations are both searched for by. */
export function rootFilterControls() {
  // Functions, since each field needs a control of its own.
  const reference = () => new FormControl<ReferentialRef | null>(null, SharedValidators.entity);
  const day = () => new FormControl<string | null>(null, SharedValidators.validDate);
  return {
    program: reference(),
    location: reference(),
    startDate: day(),
    endDate: day(),
    synchronizationStatus: new FormControl<SynchronizationStatus | null>(null),
    recorderDepartment: reference(),
    recorderPerson: new FormControl<Person | null>(null, SharedValidators.entity),
  };
}

/**
 * Keeps labels and ids instead of whole objects; an empty field gives undefined.
 * `synchronizationStatus` is not carried over.
 */
export function toRootFilter(value: RootFilterValue) {
  return {
    programLabel: value.program?.label,
    locationId: value.location?.id,
    startDate: startOfLocalDay(value.startDate),
    endDate: startOfLocalDay(value.endDate),
    recorderDepartmentId: value.recorderDepartment?.id,
    recorderPersonId: value.recorderPerson?.id,
  };
}
