import { Component, EventEmitter, inject, Input, OnInit, Output } from '@angular/core';
import { debounceTime, distinctUntilChanged, filter, map } from 'rxjs';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNil, isNotNil } from '@core/functions';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { PmfmQvFormField } from '@data/measurement/pmfm-qv.field';
import { Measurement } from '@data/model/measurement';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { readTypedExpensePmfms, TypedExpensePmfms } from './expense-pmfms';
import { TypedExpenseValidatorService } from './typed-expense-validator.service';

const TOTAL_DELAY = 250;

/**
 * One expense that is bought by weight or by count, such as ice. What is stored is the quantity of the chosen packaging;
 * the form asks for an amount and its unit.
 */
@Component({
  selector: 'app-typed-expense-form',
  templateUrl: './typed-expense.form.html',
  styleUrl: './typed-expense.form.scss',
  imports: [PmfmFormField, PmfmQvFormField, SharedModule],
})
export class TypedExpenseForm extends MeasurementsForm implements OnInit {
  /** Of several expenses of one kind, which one this is. */
  @Input() rankOrder?: number;
  /** Names the texts. */
  @Input() expenseType = 'UNKNOWN';
  @Output() readonly totalValueChanges = new EventEmitter<number | null>();

  protected override readonly keepRankOrder = true;
  protected override readonly validators = inject(TypedExpenseValidatorService);
  protected readonly mobile = this.settings.mobile;
  protected quantities: TypedExpensePmfms = readTypedExpensePmfms([]);
  protected amountDefinition!: FormFieldDefinition;

  constructor() {
    super();
    this.setForm(this.validators.getFormGroup());
    this.follow(this.$pmfms, () => this.onQuantities());
    const { amount, packaging } = this.form.controls;
    this.follow(amount.valueChanges, () => this.storeAmount());
    this.follow(packaging.valueChanges, () => {
      this.storeAmount();
      // Each packaging has its own limits.
      amount.updateValueAndValidity({ emitEvent: false });
    });
    this.follow(
      this.form.valueChanges.pipe(
        filter(() => this.totalValueChanges.observed),
        map(() => this.total),
        distinctUntilChanged(),
        debounceTime(TOTAL_DELAY),
      ),
      (total) => this.totalValueChanges.emit(total),
    );
  }

  get total(): number {
    return this.numberOf(this.quantities.total) ?? 0;
  }

  /** The user has been there, and has left something wrong. */
  get isWrong(): boolean {
    return this.invalid && !this.untouched;
  }

  protected get isAmountRequired(): boolean {
    return this.quantities.packagings.some(({ required }) => required);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const prefix = `EXPENSE.${this.expenseType.toUpperCase()}`;
    this.amountDefinition = {
      key: 'amount',
      label: `${prefix}.AMOUNT`,
      type: 'double',
      minValue: 0,
      maximumNumberDecimals: 2,
    };
    this.registerAutocompleteField('packaging', {
      items: this.$pmfms.pipe(map((pmfms) => [...readTypedExpensePmfms(pmfms ?? []).packagings])),
      attributes: ['unitLabel'],
      columnNames: ['REFERENTIAL.PMFM.UNIT'],
      showAllOnFocus: true,
    });
  }

  override setValue(data: Measurement[] | null | undefined, options?: FormUpdateOptions): void {
    super.setValue(data, options);
    this.showAmount();
  }

  override reset(data?: Measurement[] | null, options?: FormUpdateOptions): void {
    super.reset(data, options);
    this.showAmount();
  }

  protected override hold(data: Measurement[] | undefined): void {
    const { rankOrder } = this;
    super.hold(
      isNil(rankOrder) ? data : data?.filter((item) => (item.rankOrder ?? 1) === rankOrder),
    );
  }

  /** The number may have changed since the value was set: an expense before this one was removed. */
  protected override getValue(): Measurement[] {
    const value = super.getValue();
    if (isNotNil(this.rankOrder)) value.forEach((item) => (item.rankOrder = this.rankOrder));
    return value;
  }

  private onQuantities(): void {
    this.quantities = readTypedExpensePmfms(this.shownPmfms);
    const { others, packagings } = this.quantities;
    if (others.length) console.warn('[typed-expense] some pmfms have not been parsed', others);
    const { packaging } = this.form.getRawValue();
    const isOffered = packagings.some(({ id }) => id === packaging?.id);
    // What the user has typed stays, where it can be stored.
    if (this.storedPackaging || (packaging && !isOffered)) this.showAmount();
  }

  private get storedPackaging(): DenormalizedPmfmStrategy | undefined {
    return this.quantities.packagings.find((pmfm) => isNotNil(this.numberOf(pmfm)));
  }

  private showAmount(): void {
    const packaging = this.storedPackaging;
    const amount = this.numberOf(packaging) ?? null;
    this.write(() => this.form.patchValue({ packaging: packaging ?? null, amount }));
  }

  /** Fields that are enabled tell their values again: only what the user has typed changes what is stored. */
  private storeAmount(): void {
    const { amount, packaging } = this.form.controls;
    if (this.writing || !(amount.dirty || packaging.dirty)) return;
    for (const { id } of this.quantities.packagings) {
      const value = id === packaging.value?.id ? amount.value : null;
      this.form.controls[id!].setValue(value, { emitEvent: false });
    }
  }

  private numberOf(pmfm: DenormalizedPmfmStrategy | undefined): number | undefined {
    return (pmfm && this.form.get(String(pmfm.id))?.value) ?? undefined;
  }
}
