import {
  AfterViewInit,
  Component,
  EventEmitter,
  inject,
  Input,
  OnInit,
  Output,
  QueryList,
  ViewChild,
  ViewChildren,
} from '@angular/core';
import { FormArray } from '@angular/forms';
import { MatTabChangeEvent, MatTabGroup } from '@angular/material/tabs';
import { filter, Subscription, take } from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNil, isNotNil, roundTwoDecimals } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { PmfmQvFormField } from '@data/measurement/pmfm-qv.field';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { SharedModule } from '@shared/shared.module';
import { joinMeasurements } from '@trip/model/landed-trip';
import { CostTuple } from './cost-tuple';
import { ExpensePmfms, readExpensePmfms } from './expense-pmfms';
import { ExpenseValidatorService } from './expense-validator.service';
import { TypedExpenseForm } from './typed-expense.form';

/** Fields of one fluid, side by side. */
interface FluidRow {
  label?: string;
  pmfms: readonly DenormalizedPmfmStrategy[];
  tuple: CostTuple;
}

/**
 * What a trip has cost. Of a trip's measurements it shows, and gives back, those of three levels: its own, those of the
 * ice, and those of any number of baits, which are told apart by their rank.
 */
@Component({
  selector: 'app-expense-form',
  templateUrl: './expense.form.html',
  styleUrl: './expense.form.scss',
  imports: [PmfmFormField, PmfmQvFormField, SharedModule, TabLabelComponent, TypedExpenseForm],
})
export class ExpenseForm extends MeasurementsForm implements OnInit, AfterViewInit {
  @Output() readonly selectedTabChange = new EventEmitter<MatTabChangeEvent>();

  @ViewChild('iceForm', { static: true }) private readonly iceForm!: TypedExpenseForm;
  @ViewChild(MatTabGroup, { static: true }) private readonly tabGroup!: MatTabGroup;
  @ViewChildren('baitForm') private readonly baitForms?: QueryList<TypedExpenseForm>;

  protected override readonly keepRankOrder = true;
  protected override readonly validators = inject(ExpenseValidatorService);
  protected readonly mobile = this.settings.mobile;
  protected readonly levels = AcquisitionLevelCodes;
  protected quantities: ExpensePmfms = readExpensePmfms([]);
  protected fluids: FluidRow[] = [];
  private readonly baitHelper: FormArrayHelper;
  private typing?: Subscription;
  private waiting?: Subscription;
  private _selectedTabIndex = 0;

  constructor() {
    super();
    this.entityName = 'VesselUseMeasurement';
    this.acquisitionLevel = AcquisitionLevelCodes.EXPENSE;
    this.setForm(this.validators.getFormGroup());
    this.baitHelper = new FormArrayHelper<unknown>(
      this.baits,
      () => this.validators.getBaitControl(),
      (a, b) => a === b,
      isNil,
    );
  }

  @Input()
  set selectedTabIndex(index: number) {
    if (index === this._selectedTabIndex) return;
    this._selectedTabIndex = index;
    this.markForCheck();
  }
  get selectedTabIndex(): number {
    return this._selectedTabIndex;
  }

  get baits(): FormArray {
    return this.form.controls['baits'] as FormArray;
  }

  override get pmfmIds(): number[] {
    return [...super.pmfmIds, ...this.innerForms.flatMap(({ pmfmIds }) => pmfmIds)];
  }

  protected override get innerForms(): TypedExpenseForm[] {
    return [this.iceForm, ...(this.baitForms ?? [])];
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.$pmfms, () => this.onQuantities(this.computedIds));
    this.follow(this.form.valueChanges, () => this.calculateTotal());
  }

  ngAfterViewInit(): void {
    this.showBaits();
  }

  override setValue(data: Measurement[] | null | undefined, options?: FormUpdateOptions): void {
    super.setValue(data, options);
    this.showExpenses();
  }

  override reset(data?: Measurement[] | null, options?: FormUpdateOptions): void {
    super.reset(data, options);
    this.showExpenses();
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.innerForms.forEach((form) => form.enable(options));
  }

  override disable(options?: FormUpdateOptions): void {
    super.disable(options);
    this.innerForms.forEach((form) => form.disable(options));
  }

  /** To be called when the form comes into sight: hidden tabs have no width. */
  realignInkBar(): void {
    this.tabGroup.realignInkBar();
  }

  /** Leads to what is wrong, unless the user is already there. */
  selectInvalidTab(): void {
    const isInvalid = ({ id }: DenormalizedPmfmStrategy) => !!this.form.get(String(id))?.invalid;
    const tabs = [
      this.fluidPmfms.some(isInvalid),
      this.iceForm.invalid,
      !!this.baitForms?.some(({ invalid }) => invalid),
      this.quantities.others.some(isInvalid),
    ];
    // The estimated total stands above them.
    if (!tabs[this.selectedTabIndex] && tabs.includes(true)) {
      this.selectedTabIndex = tabs.indexOf(true);
    }
  }

  addBait(): void {
    this.baitHelper.add();
    this.drawBaits();
  }

  /** Those behind it move up. The last one left is emptied. */
  removeBait(index: number): void {
    const isOnly = this.baits.length === 1;
    this.baitHelper.removeAt(index);
    this.drawBaits();
    if (isOnly) this.baitForms!.first.value = [];
    this.calculateTotal();
  }

  /** Not the total that the user has estimated. */
  calculateTotal(): void {
    const costs = this.quantities.costs.map(({ id }) => Number(this.form.get(String(id))?.value));
    const total = [...costs, ...this.innerForms.map((form) => form.total)].reduce(
      (sum, cost) => sum + (cost || 0),
      0,
    );
    this.form.controls['calculatedTotal'].setValue(roundTwoDecimals(total), { emitEvent: false });
    this.markForCheck();
  }

  calculateTupleValues(tuple: CostTuple, pmfmId: number, value: number | null): void {
    if (!this.writing) tuple.calculate(pmfmId, value);
  }

  /** What follows from other values is shown, but not stored. */
  protected override readMeasuredValues(pmfms = this.shownPmfms): MeasurementValues {
    const values = super.readMeasuredValues(pmfms);
    this.computedIds.forEach((id) => delete values[id]);
    return values;
  }

  protected override getValue(): Measurement[] {
    const baits = this.baitForms?.toArray() ?? [];
    return joinMeasurements(
      [],
      [
        { pmfmIds: super.pmfmIds, values: super.getValue() },
        { pmfmIds: this.iceForm.pmfmIds, values: this.iceForm.value },
        { pmfmIds: baits[0]?.pmfmIds ?? [], values: baits.flatMap(({ value }) => value) },
      ],
    );
  }

  protected get fluidPmfms(): DenormalizedPmfmStrategy[] {
    const { fuelType } = this.quantities;
    return [...(fuelType ? [fuelType] : []), ...this.fluids.flatMap(({ pmfms }) => pmfms)];
  }

  protected get isBaitWrong(): boolean {
    return !!this.baitForms?.some(({ isWrong }) => isWrong);
  }

  protected isComputed({ id }: DenormalizedPmfmStrategy): boolean {
    return this.computedIds.includes(id!);
  }

  /** The fields that the user can't see may be wrong, too. */
  protected isWrong(pmfms: readonly DenormalizedPmfmStrategy[]): boolean {
    return pmfms.some(({ id }) => {
      const control = this.form.get(String(id));
      return control?.touched && control.invalid;
    });
  }

  private get computedIds(): number[] {
    return this.fluids.map(({ tuple }) => tuple.computedId).filter(isNotNil);
  }

  private showExpenses(): void {
    this.onQuantities();
    this.iceForm.value = this.data ?? [];
    this.showBaits();
  }

  /** @param computedIds of the values on screen, those that nobody has typed */
  private onQuantities(computedIds?: number[]): void {
    this.quantities = readExpensePmfms(this.shownPmfms);
    const { fuel, engineOil, hydraulicOil } = this.quantities;
    this.fluids = [
      { pmfms: fuel },
      { label: 'EXPENSE.FLUID.ENGINE_OIL', pmfms: engineOil },
      { label: 'EXPENSE.FLUID.HYDRAULIC_OIL', pmfms: hydraulicOil },
    ].map((row) => ({ ...row, tuple: new CostTuple(row.pmfms, this.form, computedIds) }));
    this.typing?.unsubscribe();
    this.typing = this.registerSubscription(new Subscription());
    for (const { tuple } of this.fluids) {
      this.typing.add(
        tuple.changes.subscribe(({ pmfmId, value }) =>
          this.calculateTupleValues(tuple, pmfmId, value),
        ),
      );
    }
    this.calculateTotal();
  }

  /** How many the trip has is known once it is known what is measured of a bait. */
  private showBaits(): void {
    this.waiting?.unsubscribe();
    const quantities = this.baitForms?.first.$pmfms.pipe(filter(isNotNil), take(1));
    if (!quantities) return;
    this.waiting = this.registerSubscription(
      quantities.subscribe((pmfms) => {
        const data = this.data ?? [];
        const ranks = MeasurementUtils.filter(data, pmfms)
          .filter(MeasurementUtils.isNotEmpty)
          .map(({ rankOrder }) => rankOrder ?? 1);
        this.baitHelper.resize(Math.max(1, ...ranks));
        this.drawBaits();
        this.baitForms!.forEach((form) => (form.value = data));
        this.calculateTotal();
      }),
    );
  }

  /** At once: what is not drawn yet would be missing from the value. */
  private drawBaits(): void {
    this.cd.detectChanges();
    for (const form of this.baitForms!.filter(({ enabled }) => enabled !== this.enabled)) {
      if (this.enabled) form.enable();
      else form.disable();
    }
  }
}
