import { AbstractControl, FormGroup } from '@angular/forms';
import { merge, map, Observable } from 'rxjs';
import { isNil } from '@core/functions';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { changeTriple, CostField, CostTriple, showTriple } from '@trip/model/cost-triple';
import { endingWith } from './expense-pmfms';

/** One of the fields that belong together. */
interface TupleMember {
  type: CostField;
  pmfm: DenormalizedPmfmStrategy;
  control: AbstractControl;
}

const MAX_DECIMALS = 2;

/** The fields of a quantity, its unit price and its cost. Without all three, nothing follows from the others. */
export class CostTuple {
  private readonly members: TupleMember[];
  private triple: CostTriple;

  /** @param computedIds quantities whose values were not typed, but computed by an earlier tuple */
  constructor(
    pmfms: readonly DenormalizedPmfmStrategy[],
    form: FormGroup,
    computedIds: readonly number[] = [],
  ) {
    const member = (type: CostField, end: string): TupleMember[] =>
      endingWith(pmfms, end)
        .slice(0, 1)
        .map((pmfm) => ({ type, pmfm, control: form.controls[pmfm.id!] }));
    const members = [
      ...member('quantity', 'VOLUME'),
      ...member('unitPrice', 'UNIT_PRICE'),
      ...member('total', 'COST'),
    ];
    this.members = members.length === 3 ? members : [];
    const typed = this.members.filter(({ pmfm }) => !computedIds.includes(pmfm.id!));
    this.triple = showTriple(
      Object.fromEntries(typed.map(({ type, control }) => [type, control.value ?? undefined])),
    );
    this.show();
  }

  /** What the user types, by the identifier of the quantity. */
  get changes(): Observable<{ pmfmId: number; value: number | null }> {
    return merge(
      ...this.members.map(({ pmfm, control }) =>
        control.valueChanges.pipe(map((value) => ({ pmfmId: pmfm.id!, value }))),
      ),
    );
  }

  get computedId(): number | undefined {
    return this.members.find(({ type }) => type === this.triple.computed)?.pmfm.id;
  }

  /** Leaves the field alone in which the user is typing. */
  calculate(pmfmId: number, value: number | null): void {
    const typed = this.members.find(({ pmfm }) => pmfm.id === pmfmId);
    // A form that is enabled tells all values again: nobody has typed them.
    if (!typed || (this.triple[typed.type] ?? null) === value) return;
    this.triple = changeTriple(this.triple, typed.type, value);
    this.show(typed);
  }

  /** The user leaves the fields: a computed value that was emptied comes back. */
  restore(): void {
    this.show();
  }

  private show(typed?: TupleMember): void {
    for (const member of this.members) {
      const { type, pmfm, control } = member;
      if (type === this.triple.computed) this.triple[type] = round(this.triple[type]!, pmfm);
      const value = this.triple[type] ?? null;
      if (member === typed || (control.value ?? null) === value) continue;
      control.setValue(value, { emitEvent: false });
    }
  }
}

/** A field for whole numbers would refuse more. */
function round(value: number, { type, maximumNumberDecimals }: DenormalizedPmfmStrategy): number {
  const decimals = type === 'integer' ? 0 : maximumNumberDecimals;
  return isNil(decimals) ? value : Number(value.toFixed(Math.min(decimals, MAX_DECIMALS)));
}
