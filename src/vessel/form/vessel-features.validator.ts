/*
 * Sets up the controls, starting values and checks for one period of a vessel's features. The
 * vessel validator nests the resulting group under `features`.
 */
import { Injectable } from '@angular/core';
import { Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { QualityFlagIds } from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { VesselFeatures } from '@vessel/model/vessel-features';

const MAX_DECIMALS = 2;

@Injectable({ providedIn: 'root' })
export class VesselFeaturesValidatorService extends AppValidatorService<VesselFeatures> {
  /**
   * Only `qualityFlagId` is taken from the entity passed in; the other controls start empty
   * whatever it holds.
   */
  override getFormGroupConfig(features?: VesselFeatures | null): FormGroupConfig {
    // Shared by the length and both tonnages. `Validators.min` ignores an empty value, so these
    // sizes stay optional: '' and 0 pass it, -1 does not.
    const measure = [Validators.min(0), SharedValidators.double({ maxDecimals: MAX_DECIMALS })];
    return {
      __typename: [VesselFeatures.TYPENAME],
      id: [null],
      updateDate: [null],
      creationDate: [null],
      startDate: [null, Validators.required],
      endDate: [null],
      name: ['', Validators.required],
      exteriorMarking: ['', Validators.required],
      administrativePower: ['', [Validators.min(0), SharedValidators.integer]],
      lengthOverAll: ['', measure],
      grossTonnageGrt: ['', measure],
      grossTonnageGt: ['', measure],
      basePortLocation: ['', [Validators.required, SharedValidators.entity]],
      comments: ['', Validators.maxLength(COMMENTS_MAX_LENGTH)],
      qualityFlagId: [features?.qualityFlagId ?? QualityFlagIds.NOT_QUALIFIED],
    };
  }
}
