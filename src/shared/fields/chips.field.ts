import { Component, computed, forwardRef, output } from '@angular/core';
import { MatChipsModule } from '@angular/material/chips';
import { MatIcon } from '@angular/material/icon';
import { isString } from '@core/functions';
import { REFERENCE_FIELD_IMPORTS } from './autocomplete.field';
import { fieldAccessor } from './field.base';
import { SuggestingFieldBase } from './suggesting-field.base';

/** Picks several references, each shown as a chip. */
@Component({
  selector: 'mat-chips-field',
  imports: [...REFERENCE_FIELD_IMPORTS, MatChipsModule, MatIcon],
  providers: [fieldAccessor(forwardRef(() => MatChipsField))],
  templateUrl: './chips.field.html',
  styleUrls: ['./fields.scss', './reference-field.scss', './chips.field.scss'],
})
export class MatChipsField extends SuggestingFieldBase<unknown[]> {
  readonly clicked = output<Event>();
  readonly focused = output<FocusEvent>();
  readonly blurred = output<FocusEvent>();

  protected readonly isSearching = computed(() => !this.readonly());
  protected override readonly areSame = computed(
    () => this.compareWith() ?? this.config()?.compareWith ?? this.haveSameId,
  );
  /** What is already chosen is not suggested. */
  protected override readonly offeredItems = computed(() => {
    const chosen = this.current() ?? [];
    const isSame = this.areSame();
    return this.found()?.items?.filter((item) => !chosen.some((one) => isSame(one, item)));
  });
  protected readonly shownCount = computed(
    () => this.itemCount - (this.found()?.items?.length ?? 0) + (this.offeredItems()?.length ?? 0),
  );

  /** Gives the focus to the input, which searches. */
  reloadItems(): void {
    if (!this.disabled) this.focus();
  }

  remove(item: unknown): void {
    const items = this.current() ?? [];
    if (!items.includes(item)) return;
    this.emitChange(items.filter((one) => one !== item));
    this.clearText();
  }

  clearValue(event: Event): void {
    event.stopPropagation();
    this.emitChange(null);
  }

  protected pick(item: unknown): void {
    this.emitChange([...(this.current() ?? []), item]);
    this.clearText();
  }

  protected override onEdit(value: unknown): void {
    // A picked item passes here before it becomes a chip.
    if (isString(value) && !value.includes('**')) super.onEdit(value);
  }

  /** A text that is no chip was not recorded, and must not look as if it were. */
  protected onLeave(): void {
    if (this.editor.value) this.clearText();
  }

  private clearText(): void {
    this.editor.setValue('');
    // Beside chips, the kit writes the control's value elsewhere than into the input.
    this.input()!.nativeElement.value = '';
  }

  /** The text of a picked item goes into its chip. */
  protected readonly toInputText = (value: unknown) => (isString(value) ? value : '');
}
