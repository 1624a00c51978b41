import {
  booleanAttribute,
  Directive,
  inject,
  input,
  OnDestroy,
  OnInit,
  TemplateRef,
} from '@angular/core';
import { Entity } from '@core/model';
import { TableElement } from './table-element';
import { TableViewComponent } from './table-view.component';

/** What the template of a cell gets. */
export interface CellContext<T> {
  $implicit: TableElement<T>;
}

/**
 * A column of the table around it. The template draws its cells; its header is the translated name of the column:
 * `<ng-template appColumn="label" sortable let-row>{{ row.currentData.label }}</ng-template>`
 */
@Directive({ selector: 'ng-template[appColumn]' })
export class TableColumnDirective implements OnInit, OnDestroy {
  readonly name = input.required<string>({ alias: 'appColumn' });
  /** Translation key or text, in place of the column's own. */
  readonly header = input<string>();
  /** A text on a smaller line below, such as the unit of the values. */
  readonly subHeader = input<string | null>();
  /** Of the header and all cells, such as "hidden-xs". */
  readonly cellClass = input('');
  readonly sortable = input(false, { transform: booleanAttribute });
  /** The cells speak for themselves; the header is only read out. */
  readonly hideHeader = input(false, { transform: booleanAttribute });
  /** Figures stand right. */
  readonly numeric = input(false, { transform: booleanAttribute });

  readonly cell = inject<TemplateRef<CellContext<Entity>>>(TemplateRef);
  private readonly view = inject(TableViewComponent);

  ngOnInit(): void {
    this.view.columns.add(this);
  }

  ngOnDestroy(): void {
    this.view.columns.delete(this);
  }
}
