import { SelectionModel } from '@angular/cdk/collections';
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { FormArray, FormControl } from '@angular/forms';
import { Observable } from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper, FormArrayHelperOptions } from '@core/form/form-array-helper';
import { referentialToString } from '@core/model';
import { ArrayForm } from './array-form';

export interface ListFormButton<T = unknown> {
  /** Translation key. */
  title?: string;
  icon: string;
  color?: string;
  /** The button is hidden while this gives true. */
  disabled?: Observable<boolean>;
  click?: (event: Event, item: T, index: number) => void;
}

export interface ListFormOptions<T = unknown> extends FormArrayHelperOptions {
  allowMultipleSelection?: boolean;
  buttons?: ListFormButton<T>[];
}

/** A list of items that can be selected, removed, and sent on by buttons of their own. */
@Component({
  selector: 'app-list-form',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: '',
})
export class ListForm<T = unknown> extends ArrayForm<T> {
  @Input() options?: ListFormOptions<T>;
  @Input() displayWith: (item: T) => string = referentialToString;
  @Input() equals?: (a: T, b: T) => boolean;
  @Output() readonly onNewItem = new EventEmitter<Event>();
  @Output() readonly selectionChanges = new EventEmitter<T[]>(true);

  loading = true;
  readonly selection = new SelectionModel<T>(true);

  get itemControls(): FormControl<T | null>[] {
    return (this.formArray?.controls ?? []) as FormControl<T | null>[];
  }

  add(_value: T, _options?: FormUpdateOptions): boolean {
    throw new Error('Not built yet');
  }

  removeAt(_index: number): void {
    throw new Error('Not built yet');
  }

  isAllSelected(): boolean {
    throw new Error('Not built yet');
  }

  hasSelection(): boolean {
    return this.selection.hasValue();
  }

  masterToggle(_options?: FormUpdateOptions): void {
    throw new Error('Not built yet');
  }

  protected createHelper(_array: FormArray): FormArrayHelper<T> {
    throw new Error('Not built yet');
  }
}
