import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  ContentChild,
  input,
  TemplateRef,
} from '@angular/core';
import { MatSortModule } from '@angular/material/sort';
import { MatTableModule } from '@angular/material/table';
import { Entity } from '@core/model';
import { TranslateContextPipe } from '@core/pipes/translate.pipes';
import { TableColumnBase } from './table-column.base';
import { TableElement } from './table-element';

/** What the template of a cell gets. */
export interface CellContext<T> {
  $implicit: TableElement<T>;
}

/**
 * A column whose header is the translated name of the column. The template inside draws the cell:
 * `<app-column name="label" sortable [table]="this"><ng-template let-row>…</ng-template></app-column>`
 */
@Component({
  selector: 'app-column',
  template: `
    <ng-container matColumnDef>
      <th
        mat-header-cell
        *matHeaderCellDef
        mat-sort-header
        [disabled]="!sortable()"
        [class]="cellClass()"
        [class.number]="numeric()"
        [arrowPosition]="numeric() ? 'before' : 'after'"
      >
        <span [class.cdk-visually-hidden]="hideHeader()">
          {{
            header() ?? table().getI18nColumnName(name())
              | translateContext: table().i18nColumnSuffix
          }}
          @if (subHeader()) {
            <small>{{ subHeader() }}</small>
          }
        </span>
      </th>
      <td mat-cell *matCellDef="let row" [class]="cellClass()" [class.number]="numeric()">
        <ng-container
          [ngTemplateOutlet]="cellTemplate"
          [ngTemplateOutletContext]="{ $implicit: row }"
        />
      </td>
    </ng-container>
  `,
  imports: [MatSortModule, MatTableModule, NgTemplateOutlet, TranslateContextPipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TableColumnComponent<T extends Entity, F> extends TableColumnBase<T, F> {
  readonly name = input.required<string>();
  /** Translation key or text, in place of the column's own. */
  readonly header = input<string>();
  /** A text on a smaller line below, such as the unit of the values. */
  readonly subHeader = input<string | null>();
  readonly sortable = input(false, { transform: booleanAttribute });
  /** The cells speak for themselves; the header is only read out. */
  readonly hideHeader = input(false, { transform: booleanAttribute });
  /** Figures stand right. */
  readonly numeric = input(false, { transform: booleanAttribute });

  @ContentChild(TemplateRef, { static: true })
  protected readonly cellTemplate!: TemplateRef<CellContext<T>>;

  protected get columnName(): string {
    return this.name();
  }
}
