import {
  booleanAttribute,
  ChangeDetectorRef,
  Directive,
  inject,
  Input,
  OnDestroy,
  OnInit,
  ViewChild,
} from '@angular/core';
import { ModalController } from '@ionic/angular';
import { BehaviorSubject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { isNotNil } from '@core/functions';
import { Entity } from '@core/model/entity';
import { ReferentialRef } from '@core/model/referential';
import { TableDataService } from '@core/services/data-service';
import { AppTable } from '@shared/table/app-table';
import {
  EntitiesTableDataSource,
  EntitiesTableDataSourceConfig,
} from '@shared/table/entities-table-data-source';
import { TableElement } from '@shared/table/table-element';

const LOAD_DELAY = 200;

/**
 * Base of the modals in which the user picks entities from a table. They close with the list of chosen references, or
 * without data when the user cancels.
 */
@Directive()
export abstract class AppSelectEntityModal<T extends Entity, F = unknown>
  implements OnInit, OnDestroy
{
  protected readonly modalCtrl = inject(ModalController);
  protected readonly cd = inject(ChangeDetectorRef);
  private readonly environment = inject(ENVIRONMENT);

  @Input() filter?: F;
  /** For modals that serve several types of entities. */
  @Input() entityName?: string;
  @Input({ transform: booleanAttribute }) allowMultiple = false;

  @ViewChild('table', { static: true }) table?: AppTable<T, F>;

  readonly $title = new BehaviorSubject<string>('');
  datasource?: EntitiesTableDataSource<T, F>;
  selectedTabIndex = 0;
  private loadTimer?: ReturnType<typeof setTimeout>;

  protected abstract computeTitle(): Promise<string>;

  protected constructor(
    private readonly dataType: new () => T,
    private readonly dataService: TableDataService<T, F>,
    private readonly options?: EntitiesTableDataSourceConfig<T>,
  ) {}

  get loading(): boolean {
    return this.table?.loading ?? false;
  }

  ngOnInit(): void {
    if (!this.table) throw new Error('Missing table child component');
    if (!this.filter) throw new Error("Missing argument 'filter'");
    this.datasource = new EntitiesTableDataSource(this.dataType, this.dataService, null, {
      prependNewElements: false,
      suppressErrors: this.environment.production,
      ...this.options,
    });
    this.table.setDatasource(this.datasource);
    this.table.filter = this.filter;
    void this.updateTitle();
    this.loadData();
  }

  ngOnDestroy(): void {
    clearTimeout(this.loadTimer);
    this.$title.complete();
  }

  /** Asks for the first page a little later: requests made before the table is initialised are lost. */
  loadData(): void {
    this.loadTimer = setTimeout(() => {
      this.table?.onRefresh.emit('modal');
      this.markForCheck();
    }, LOAD_DELAY);
  }

  async selectRow({ row }: { row?: TableElement<T> }): Promise<void> {
    if (!row || !this.table) return;
    if (this.allowMultiple) {
      this.table.selection.select(row);
      return;
    }
    this.table.selection.clear();
    this.table.selection.select(row);
    await this.close();
  }

  hasSelection(): boolean {
    const count = this.table?.selection.selected.length ?? 0;
    return this.allowMultiple ? count > 0 : count === 1;
  }

  /** Stays open without a choice that can be returned. Gives false when the result cannot be built. */
  async close(_event?: Event): Promise<boolean> {
    if (!this.hasSelection()) return true;
    try {
      const chosen = this.table!.selection.selected.map(({ currentData }) =>
        ReferentialRef.fromObject(currentData),
      ).filter(isNotNil);
      await this.modalCtrl.dismiss(chosen);
      return true;
    } catch {
      return false;
    }
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }

  async updateTitle(): Promise<void> {
    this.$title.next(await this.computeTitle());
  }

  protected markForCheck(): void {
    this.cd.markForCheck();
  }
}
