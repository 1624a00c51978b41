import { FormGroup } from '@angular/forms';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';

/**
 * Opens the controls of what is asked of a record, and closes the others. These keep their values, unless the user has
 * just made them pointless.
 */
export function openMeasures(
  measures: FormGroup,
  pmfms: readonly DenormalizedPmfmStrategy[],
  isAsked: (pmfm: DenormalizedPmfmStrategy) => boolean,
  options?: { clear?: boolean },
): void {
  for (const pmfm of pmfms) {
    const control = measures.get(String(pmfm.id));
    const isOpen = isAsked(pmfm);
    // Nobody types what is computed. An input that is disabled, though for a moment, closes a phone's keyboard.
    if (!control || pmfm.isComputed || control.enabled === isOpen) continue;
    if (isOpen) {
      control.enable({ emitEvent: false });
      continue;
    }
    if (options?.clear) control.reset(null, { emitEvent: false });
    control.disable({ emitEvent: false });
  }
}
