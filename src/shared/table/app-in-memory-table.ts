import { Directive, Input } from '@angular/core';
import { FormUpdateOptions } from '@core/form/child-form';
import { Entity } from '@core/model';
import { AppTable } from './app-table';
import {
  EntitiesTableDataSource,
  EntitiesTableDataSourceConfig,
} from './entities-table-data-source';
import { InMemoryEntitiesService } from './in-memory-entities.service';
import { ValidatorService } from './validator.service';

/**
 * Base of tables whose rows belong to an editor or a form: the owner sets `value`, and after `save()` reads it back to
 * save it with its own entity.
 */
@Directive()
export abstract class AppInMemoryTable<T extends Entity, F = unknown> extends AppTable<T, F> {
  @Input() canEdit = false;
  @Input() canDelete = false;

  constructor(
    columns: string[],
    protected readonly dataType: new () => T,
    protected readonly memoryDataService: InMemoryEntitiesService<T, F>,
    protected readonly validatorService?: ValidatorService | null,
    options?: EntitiesTableDataSourceConfig<T>,
    filter?: F | null,
  ) {
    super(
      columns,
      new EntitiesTableDataSource<T, F>(dataType, memoryDataService, validatorService, options),
      filter,
    );
    this.autoLoad = false;
  }

  @Input()
  set value(value: T[] | null | undefined) {
    this.setValue(value);
  }
  get value(): T[] | null | undefined {
    return this.memoryDataService.value;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // A request made before the table was ready was not heard.
    if (this.memoryDataService.value && !this.dataSource?.watching) this.onRefresh.emit();
  }

  /** Always replaces the rows, whatever is being edited. */
  setValue(value: T[] | null | undefined, options?: FormUpdateOptions): void {
    this.resetError();
    const wasEmpty = !this.memoryDataService.value?.length;
    this.memoryDataService.value = value;
    const reload = wasEmpty || (options && options.emitEvent !== false);
    if (reload || !this.dataSource?.watching) this.onRefresh.emit();
  }
}
