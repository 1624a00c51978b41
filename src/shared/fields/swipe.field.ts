import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  forwardRef,
  Input,
  input,
} from '@angular/core';
import { Observable } from 'rxjs';
import { CompareFn, DisplayFn } from './autocomplete-field-config';
import { fieldAccessor, FieldBase } from './field.base';

/** Picks one item of a short list by swiping from one to the next. */
@Component({
  selector: 'mat-swipe-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: [fieldAccessor(forwardRef(() => MatSwipeField))],
  template: '',
})
export class MatSwipeField extends FieldBase<unknown> {
  readonly displayAttributes = input<string[]>(['label', 'name']);
  readonly displayWith = input<DisplayFn>();
  readonly compareWithFn = input<CompareFn>();
  readonly clearable = input(false, { transform: booleanAttribute });
  readonly debug = input(false, { transform: booleanAttribute });

  @Input()
  set items(_items: readonly unknown[] | Observable<readonly unknown[]> | null | undefined) {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }
}
