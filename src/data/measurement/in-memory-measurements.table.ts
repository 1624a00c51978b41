import { Directive, Input } from '@angular/core';
import { getMaxRankOrder } from '@data/model/rank-order';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { ValidatorService } from '@shared/table/validator.service';
import { BaseMeasurementsTable, MeasurementsTableOptions } from './base-measurements.table';
import { MeasuredEntity } from './measurements-data-service';

/**
 * Base of measurement tables whose rows belong to an editor: the owner sets `value`, and after `save()` reads it back to
 * save it with its own record.
 */
@Directive()
export abstract class InMemoryMeasurementsTable<
  T extends MeasuredEntity,
  F = unknown,
> extends BaseMeasurementsTable<T, F> {
  constructor(
    dataType: new () => T,
    protected readonly memoryDataService: InMemoryEntitiesService<T, F>,
    validatorService?: ValidatorService | null,
    options?: MeasurementsTableOptions<T>,
  ) {
    super(dataType, memoryDataService, validatorService, options);
  }

  @Input()
  set value(value: T[] | null | undefined) {
    this.setValue(value);
  }
  get value(): T[] | null | undefined {
    return this.memoryDataService.value;
  }

  /** With the rows that are being typed. */
  get recordCount(): number {
    return this.dirty ? this.visibleRowCount : (this.value?.length ?? 0);
  }

  /** References are sorted by what their column shows first. */
  override get sortActive(): string | undefined {
    const column = super.sortActive;
    const field = this.autocompleteFields[column ?? ''];
    return field ? `${column}.${field.attributes[0]}` : column;
  }

  /** Also of those that the filter hides. */
  override getMaxRankOrder(): number {
    return Math.max(
      super.getMaxRankOrder(),
      getMaxRankOrder(this.value as { rankOrder?: number }[]),
    );
  }

  /** Always replaces the rows, whatever is being edited. */
  setValue(value: T[] | null | undefined): void {
    this.resetError();
    this.memoryDataService.value = value;
    if (!this.dataSource?.watching) this.onRefresh.emit();
  }
}
