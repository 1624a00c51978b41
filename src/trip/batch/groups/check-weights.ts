import { ValidatorFn } from '@angular/forms';
import { isNil, isNotNil, toFloat } from '@core/functions';
import { addError, clearError } from '@core/validators/control-errors';
import { QvCells } from '../model/qv-cells';
import { CellLayout } from './cell-layout';

/** For the cells of a species. Those that nobody weighs have no required weight. */
export function checkWeights(layout: CellLayout, isWeighed: () => boolean): ValidatorFn {
  return (cells) => {
    const isRequired = layout.isWeightRequired && isWeighed();
    layout.values.forEach((_, qvIndex) => {
      const controlOf = (cell: keyof QvCells) =>
        cells.get(String(layout.columnOf(qvIndex, cell).pmfm.id))!;
      const valueOf = (cell: keyof QvCells) => toFloat(controlOf(cell).value);
      const [total, sample] = [valueOf('totalWeight'), valueOf('samplingWeight')];

      // A total that follows from its sample is as good as a typed one.
      const isKnown = isNotNil(total) || (isNotNil(sample) && !!valueOf('samplingPercent'));
      if (isRequired && !isKnown) addError(controlOf('totalWeight'), 'required');
      else clearError(controlOf('totalWeight'), 'required');

      if (!total || isNil(sample) || sample <= total) {
        clearError(controlOf('samplingWeight'), 'sumMaxValue');
      } else {
        addError(controlOf('samplingWeight'), 'sumMaxValue');
        controlOf('samplingWeight').markAsTouched({ onlySelf: true });
      }

      // What was measured in it could not stand for the rest.
      if (total && sample === 0) addError(controlOf('samplingWeight'), 'numberRange');
      else clearError(controlOf('samplingWeight'), 'numberRange');
    });
    return null;
  };
}
