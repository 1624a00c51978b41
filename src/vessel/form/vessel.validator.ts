/*
 * Sets up the form group of a whole vessel by nesting the groups of the features and registration
 * validators beside the vessel's own controls.
 */
import { inject, Injectable } from '@angular/core';
import { Validators } from '@angular/forms';
import { isNil } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { Vessel } from '@vessel/model/vessel';
import { VesselFeaturesValidatorService } from './vessel-features.validator';
import { VesselRegistrationValidatorService } from './vessel-registration.validator';

@Injectable({ providedIn: 'root' })
export class VesselValidatorService extends AppValidatorService<Vessel> {
  private readonly features = inject(VesselFeaturesValidatorService);
  private readonly registration = inject(VesselRegistrationValidatorService);

  override getFormGroupConfig(vessel?: Vessel | null): FormGroupConfig {
    // A missing id stays null, since `Number(null)` would make it 0; '12' becomes 12. The
    // registration is always required here. `statusId` starts null even for a given vessel and has
    // to be patched in; `Validators.required` accepts 0.
    return {
      __typename: [Vessel.TYPENAME],
      id: [isNil(vessel?.id) ? null : Number(vessel.id)],
      updateDate: [vessel?.updateDate ?? null],
      creationDate: [vessel?.creationDate ?? null],
      features: this.features.getFormGroup(vessel?.features),
      registration: this.registration.getFormGroup(vessel?.registration, { required: true }),
      statusId: [null, Validators.required],
      vesselType: ['', [Validators.required, SharedValidators.entity]],
    };
  }
}
