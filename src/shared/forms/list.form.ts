/*
 * Shows items from a form array and keeps a selection of the same item objects beside it. What
 * adds or removes an item also corrects the selection, so that it holds nothing that has left the
 * list. User actions end in emitSelection, which redraws and tells the listeners, while setValue
 * empties the selection silently. The helper made by createHelper does the work on the array, with
 * the equality and the options given by the owner.
 */
import { SelectionModel } from '@angular/cdk/collections';
import { AsyncPipe } from '@angular/common';
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { FormArray, FormControl, Validators } from '@angular/forms';
import { IonButton, IonIcon, IonItem, IonLabel, IonList, IonSkeletonText } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { add, trash } from 'ionicons/icons';
import { Observable } from 'rxjs';
import { equalsOrNil, hasControlKey, isNil } from '@core/functions';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper, FormArrayHelperOptions } from '@core/form/form-array-helper';
import { referentialToString } from '@core/model';
import { TitleDirective } from '@shared/toolbar/title.directive';
import { ArrayForm } from './array-form';

export interface ListFormButton<T = unknown> {
  /** Translation key. */
  title?: string;
  icon: string;
  color?: string;
  /** The button is hidden while this gives true. */
  disabled?: Observable<boolean>;
  /**
   * Runs before the row reacts to the same click. Without it, the button does no more than select
   * the row.
   */
  click?: (event: Event, item: T, index: number) => void;
}

export interface ListFormOptions<T = unknown> extends FormArrayHelperOptions {
  /**
   * Several may be selected unless this is false.
   */
  allowMultipleSelection?: boolean;
  /** False: an added item isn't selected before the user does so. */
  selectsAdded?: boolean;
  buttons?: ListFormButton<T>[];
}

/** A list of items that can be selected, removed, and sent on by buttons of their own. */
@Component({
  selector: 'app-list-form',
  imports: [
    AsyncPipe,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSkeletonText,
    TitleDirective,
    TranslatePipe,
  ],
  templateUrl: './list.form.html',
  styleUrl: './list.form.scss',
})
export class ListForm<T = unknown> extends ArrayForm<T> {
  @Input() options?: ListFormOptions<T>;
  @Input() displayWith?: (item: T) => string = referentialToString;
  @Input() equals: (a: T, b: T) => boolean = equalsOrNil;
  @Output() readonly onNewItem = new EventEmitter<Event>();
  /**
   * True makes it asynchronous: listeners run after the current code has finished, not within the
   * call that changed the selection.
   */
  @Output() readonly selectionChanges = new EventEmitter<T[]>(true);

  loading = true;
  /**
   * Made for several items even where one is allowed, as the options aren't known yet at
   * construction; add and onItemClick hold to the limit themselves. Items are compared by identity
   * here, not with equals.
   */
  readonly selection = new SelectionModel<T>(true);

  constructor() {
    super();
    addIcons({ add, trash });
  }

  override get value(): T[] {
    // Throws while there is no array, whereas itemControls then gives an empty list.
    return this.formArray!.value;
  }
  override set value(value: T[]) {
    this.setValue(value);
  }

  override get empty(): boolean {
    return this.length === 0;
  }

  get itemControls(): FormControl<T | null>[] {
    return (this.formArray?.controls ?? []) as FormControl<T | null>[];
  }

  private get allowsMultipleSelection(): boolean {
    return this.options?.allowMultipleSelection ?? true;
  }

  /**
   * Null counts as an empty list and ends the loading, too. Old items would be foreign to the new
   * list, so the selection goes, without an emission.
   */
  override setValue(value: T[] | null | undefined): void {
    this.fill(value ?? []);
    this.selection.clear();
    this.loading = false;
  }

  /** An equal item is updated in place of a second one. */
  add(value: T, options?: FormUpdateOptions): boolean {
    // The options given here govern only the emission of the selection; the array always tells of
    // its change. When the helper refuses the value, the selection stays as it was.
    if (!this.helper!.add(value, { emitEvent: true })) return false;
    if (this.options?.selectsAdded ?? true) {
      if (!this.allowsMultipleSelection) this.selection.clear();
      this.selection.toggle(value);
    }
    // The item that it has replaced, if any.
    this.selection.deselect(
      ...this.selection.selected.filter((item) => !this.value.includes(item)),
    );
    this.emitSelection(options);
    return true;
  }

  removeAt(index: number): void {
    // Read before the removal, after which the index would point to the next item. The result
    // tells whether the item was selected, and only then do listeners hear of it.
    const wasSelected = this.selection.deselect(this.itemControls[index].value!);
    this.helper!.removeAt(index);
    if (wasSelected) this.emitSelection();
    this.markForCheck();
  }

  /**
   * Compares counts only, which suffices while the selection holds nothing but items of the list.
   * An empty list counts as all selected (0 of 0).
   */
  isAllSelected(): boolean {
    return this.selection.selected.length === this.length;
  }

  hasSelection(): boolean {
    return this.selection.hasValue();
  }

  masterToggle(options?: FormUpdateOptions): void {
    if (this.loading) return;
    if (this.isAllSelected()) this.selection.clear();
    else this.selection.select(...this.value);
    this.emitSelection(options);
  }

  onItemClick(event: Event, item: T, options?: FormUpdateOptions): void {
    // A handler that has called preventDefault keeps the click from selecting. Without a listener
    // to selectionChanges, the list isn't selectable at all.
    if (isNil(item) || event.defaultPrevented || !this.selectionChanges.observed) return;
    const { selection } = this;
    // Taken before the selection changes. With A alone selected, a click on A clears it; with A
    // and C selected, it leaves A.
    const isOnlyOne = selection.isSelected(item) && selection.selected.length === 1;
    if (hasControlKey(event) && this.allowsMultipleSelection) selection.toggle(item);
    else if (isOnlyOne) selection.clear();
    else selection.setSelection(item);
    this.emitSelection(options);
  }

  onItemButtonClick(button: ListFormButton<T>, event: Event, item: T, index: number): void {
    // First, so that the button's handler can call preventDefault and thereby leave the selection
    // alone.
    button.click?.(event, item, index);
    this.onItemClick(event, item);
  }

  onNewClick(event: Event): void {
    this.onNewItem.emit(event);
  }

  createControl(value?: T | null): FormControl<T | null> {
    return new FormControl(value ?? null, Validators.required);
  }

  /**
   * equals and the options are handed over as they are now; another equals set later doesn't reach
   * this helper. The options come last, so an allowEmptyArray among them wins over the true above.
   */
  protected createHelper(array: FormArray): FormArrayHelper<T> {
    return new FormArrayHelper<T>(array, (value) => this.createControl(value), this.equals, isNil, {
      allowEmptyArray: true,
      ...this.options,
    });
  }

  private emitSelection(options?: FormUpdateOptions): void {
    this.markForCheck();
    // Only an explicit false silences it; the redrawing is asked for in either case.
    if (options?.emitEvent !== false) this.selectionChanges.emit(this.selection.selected);
  }
}
