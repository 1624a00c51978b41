import { FormGroup, ValidatorFn } from '@angular/forms';
import { isNotNilOrBlank } from '@core/functions';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmIdsByGroup } from './pmfm-groups';

const SILENTLY = { emitEvent: false };

/** What a sampled individual must have. Its species is that of the strategy. */
export class SamplingSampleValidators {
  /** Replaces the rules of the form as a whole, and checks it at once. */
  static addSampleValidators(
    form: FormGroup,
    _pmfms: DenormalizedPmfmStrategy[],
    pmfmGroups: PmfmIdsByGroup,
  ): void {
    const sizes = [...(pmfmGroups['WEIGHT'] ?? []), ...(pmfmGroups['LENGTH'] ?? [])];
    // Nobody could follow the rule while it is unknown what weights and lengths are.
    form.setValidators(sizes.length ? requireOneOf(sizes) : null);
    // The former rules have left their errors at these.
    for (const name of ['taxonGroup', 'taxonName']) {
      form.controls[name]?.updateValueAndValidity({ ...SILENTLY, onlySelf: true });
    }
    form.updateValueAndValidity(SILENTLY);
  }
}

function requireOneOf(pmfmIds: number[]): ValidatorFn {
  return (form) => {
    const values = form.get('measurementValues')?.value ?? {};
    return pmfmIds.some((id) => isNotNilOrBlank(values[id])) ? null : { missingWeightOrSize: true };
  };
}
