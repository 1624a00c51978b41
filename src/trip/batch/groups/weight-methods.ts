import { FormControl, FormGroup } from '@angular/forms';
import { WriteCellsOptions } from '../model/qv-cells';

/** For each value by which the species are sorted, a box that says that its weights are estimates. */
export class WeightMethods {
  readonly form = new FormGroup<Record<string, FormControl<boolean>>>({});
  /** Those that the user has ticked or cleared: they hold for all weights of the column. */
  private readonly decided = new Set<number>();

  constructor(count: number, onDecided: () => void) {
    for (let index = 0; index < count; index++) {
      const box = new FormControl(false, { nonNullable: true });
      box.valueChanges.subscribe(() => {
        this.decided.add(index);
        onDecided();
      });
      this.form.addControl(String(index), box, { emitEvent: false });
    }
  }

  /** Shows how the stored weights are known, where the user has not said otherwise. */
  show(isEstimated: (index: number) => boolean): void {
    Object.values(this.form.controls).forEach((box, index) => {
      if (!this.decided.has(index)) box.setValue(isEstimated(index), { emitEvent: false });
    });
  }

  optionsOf(index: number): WriteCellsOptions {
    const typedEstimated = this.form.controls[index].value;
    return this.decided.has(index) ? { estimated: typedEstimated } : { typedEstimated };
  }
}
