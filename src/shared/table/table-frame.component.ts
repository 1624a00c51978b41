import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  contentChild,
  DoCheck,
  ElementRef,
  inject,
  Injector,
  input,
  OnDestroy,
  ViewEncapsulation,
} from '@angular/core';
import { MatProgressBar } from '@angular/material/progress-bar';
import { MatTable } from '@angular/material/table';
import { TranslatePipe } from '@ngx-translate/core';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { FixedColumns } from './fixed-columns';
import { NearRows } from './near-rows';

/** What the frame needs to know of its table. */
export interface ShownTable {
  readonly loading: boolean;
  readonly loaded: boolean;
  readonly visibleRowCount: number;
  readonly error: string | null;
  readonly displayedColumns?: readonly string[];
  readonly dataSource?: { readonly rows?: unknown } | null;
  readonly editedRow?: unknown;
}

/**
 * Frame around a `mat-table` that its page draws itself: scrolls it under a header that stays, and shows that it loads
 * or is empty. Brings the styles of all tables.
 */
@Component({
  selector: 'app-table-frame',
  template: `
    @if (table().loading) {
      <mat-progress-bar mode="indeterminate" [attr.aria-label]="'COMMON.LOADING' | translate" />
    }
    <ng-content />
    @if (table().loaded && table().visibleRowCount === 0 && !table().error) {
      <div class="table-empty">
        <p [innerHTML]="emptyText() | translateHtml"></p>
      </div>
    }
  `,
  styleUrl: './table.scss',
  encapsulation: ViewEncapsulation.None,
  host: { '[attr.aria-busy]': 'table().loading' },
  imports: [MatProgressBar, TranslateHtmlPipe, TranslatePipe],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Default,
})
export class TableFrameComponent<T extends ShownTable = ShownTable> implements DoCheck, OnDestroy {
  readonly table = input.required<T>();
  /** Translation key. */
  readonly emptyText = input('COMMON.NO_RESULT');

  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly widths = new FixedColumns(this.element);
  private readonly ownTable = contentChild<MatTable<unknown>>(MatTable);
  private readonly nearRows = new NearRows();
  private drawn: unknown[] = [];
  private editedRow?: unknown;

  constructor() {
    // A listener of the template would redraw the page while it scrolls.
    this.element.addEventListener('scroll', () =>
      this.element.classList.toggle('scrolled', this.element.scrollLeft > 0),
    );
  }

  ngDoCheck(): void {
    const { dataSource, displayedColumns, editedRow } = this.table();
    const rowCount = this.drawnTable?._rowOutlet?.viewContainer.length;
    const drawn = [dataSource?.rows, displayedColumns, rowCount];
    if (drawn.some((part, index) => part !== this.drawn[index])) {
      this.drawn = drawn;
      this.afterRender(() => {
        this.widths.measure();
        this.nearRows.follow(this.drawnTable);
      });
    }
    if (editedRow === this.editedRow) return;
    this.nearRows.refresh(this.editedRow);
    this.nearRows.refresh(editedRow);
    this.editedRow = editedRow;
    if (editedRow) this.makeRoomForFields();
  }

  ngOnDestroy(): void {
    this.widths.stop();
    this.nearRows.stop();
  }

  protected get drawnTable(): MatTable<unknown> | undefined {
    return this.ownTable();
  }

  private afterRender(read: () => void): void {
    afterNextRender({ read }, { injector: this.injector });
  }

  /** Before a field takes the focus, which changes the page: the browser would lay it out once more. */
  private makeRoomForFields(): void {
    const earlyRead = () => this.widths.makeRoomForFields();
    afterNextRender({ earlyRead }, { injector: this.injector });
  }
}
