/*
 * Wraps a list form in an expansion panel, hands its inputs down and its events up. The panel owns
 * the form array that the list edits, and the error shown below it. A parent adds items through
 * the list form, reads what is selected, and writes its failures to the error signal.
 */
import { Component, EventEmitter, input, Output, signal, ViewChild } from '@angular/core';
import { FormArray, FormControl } from '@angular/forms';
import { MatExpansionModule } from '@angular/material/expansion';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';
import { referentialToString } from '@core/model';
import { ListForm, ListFormOptions } from '@shared/forms/list.form';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';

/** A list that folds up. Folded, it still tells how long it is, and that a selection in it filters what is measured. */
@Component({
  selector: 'app-filter-list',
  template: `
    <mat-expansion-panel>
      <mat-expansion-panel-header>
        <mat-panel-title>
          {{ text() | translate }}
          @if (form.hasSelection()) {
            <mat-icon [attr.aria-label]="'COMMON.BTN_FILTER' | translate">filter_list</mat-icon>
          }
        </mat-panel-title>
        <mat-panel-description>
          @if (form.length) {
            ({{ form.length }})
          }
        </mat-panel-description>
      </mat-expansion-panel-header>
      <app-list-form
        #form
        [displayWith]="displayWith()"
        [equals]="equals()"
        [formArray]="items"
        [options]="options()"
        (onNewItem)="onNewItem.emit($event)"
        (selectionChanges)="selectionChanges.emit()"
      />
      <app-error-line [error]="error()" />
    </mat-expansion-panel>
  `,
  styles: `
    mat-expansion-panel {
      border-block-end: 1px solid var(--app-line-color);

      --mat-expansion-container-shape: 0;
      --mat-expansion-container-elevation-shadow: none;
    }
    mat-expansion-panel-header {
      padding-inline: 16px;
    }
    mat-panel-title {
      flex: 1;
      margin: 0;
      gap: 8px;
      align-items: center;
    }
    mat-panel-description {
      flex: none;
    }
  `,
  imports: [ErrorLineComponent, ListForm, MatExpansionModule, MatIcon, TranslatePipe],
})
export class FilterList<T> {
  /** Translation key. */
  readonly text = input.required<string>();
  /**
   * The default suits items that are referentials themselves. A list of items that wrap one has to
   * pass its own function.
   */
  readonly displayWith = input<(item: T) => string>(referentialToString);
  readonly equals = input.required<(a: T, b: T) => boolean>();
  readonly options = input<ListFormOptions<T>>();
  /**
   * Only passes the request on: nothing is added until the parent has found an item and added it
   * through the form.
   */
  @Output() readonly onNewItem = new EventEmitter<Event>();
  @Output() readonly selectionChanges = new EventEmitter<void>();

  @ViewChild('form', { static: true }) readonly form!: ListForm<T>;

  /** Why an item could not be added. */
  readonly error = signal<string | null>(null);
  protected readonly items = new FormArray<FormControl<T | null>>([]);

  /**
   * Read anew at each call, so it tells the selection of that moment.
   */
  get selected(): T[] {
    return this.form.selection.selected;
  }
}
