import {
  booleanAttribute,
  computed,
  Directive,
  input,
  OnChanges,
  SimpleChanges,
} from '@angular/core';
import { AbstractControl, ValidationErrors, Validator } from '@angular/forms';
import { PmfmValidators } from '@data/validators/pmfm-validators';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Pmfm } from '@referential/model/pmfm';
import { getPmfmName } from '@referential/model/pmfm-name';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { FieldBase } from '@shared/fields/field.base';

/**
 * Base of the fields for one measured value. Its editor is bound to the same control. What the PMFM asks of a value holds
 * for the control as long as the field stands.
 */
@Directive()
export abstract class PmfmFieldBase extends FieldBase<unknown> implements OnChanges, Validator {
  readonly pmfm = input.required<DenormalizedPmfmStrategy | PmfmStrategy | Pmfm>();
  /** Short labels and messages, as in tables. */
  readonly compact = input(false, { transform: booleanAttribute });

  protected readonly caption = computed(
    () =>
      this.placeholder() || getPmfmName(this.pmfm(), { withUnit: !this.compact() })?.trim() || '',
  );
  protected readonly quantity = computed<PmfmLike>(() => this.pmfm());
  private readonly rules = computed(() => PmfmValidators.create(this.quantity()));
  private onRulesChange: () => void = () => undefined;

  protected override get isRequired(): boolean {
    return this.required() ?? (!!this.quantity().required || super.isRequired);
  }

  ngOnChanges({ pmfm }: SimpleChanges): void {
    if (pmfm && !pmfm.firstChange) this.onRulesChange();
  }

  validate(control: AbstractControl): ValidationErrors | null {
    return this.rules()?.(control) ?? null;
  }

  registerOnValidatorChange(onChange: () => void): void {
    this.onRulesChange = onChange;
  }

  protected show(): void {
    // The editor shows what the control holds.
  }
}
