import {
  afterNextRender,
  computed,
  Directive,
  ElementRef,
  OutputEmitterRef,
  Signal,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl } from '@angular/forms';
import { MatAutocomplete, MatAutocompleteTrigger } from '@angular/material/autocomplete';
import { finalize, Observable } from 'rxjs';
import { isNilOrBlank, isString, selectInputContent } from '@core/functions';
import { KeptFocus } from '@shared/editor/kept-focus';
import { keepOnScreen, panelWidthFor } from './panel-width';
import { Found, ReferenceFieldBase } from './reference-field.base';

/** The field has taken a suggestion for an Enter that was pressed before it arrived. Bubbles, as that key did not. */
export const LATE_ENTER = 'lateenter';

/**
 * Base of the fields with a text input that finds references, and a panel that suggests them.
 *
 * Neither Enter nor leaving the field may record what the user has not seen or not meant: both take a suggestion only
 * when it answers the text that now stands in the input.
 */
@Directive()
export abstract class SuggestingFieldBase<T> extends ReferenceFieldBase<T> {
  abstract readonly focused: OutputEmitterRef<FocusEvent>;
  abstract readonly blurred: OutputEmitterRef<FocusEvent>;

  /** The text of a search, or the item whose text is shown. */
  protected override readonly editor = new FormControl<unknown>(null);
  /** Options take time to draw: those of the field that is left are dropped. */
  protected readonly hasFocus = signal(false);
  /** Only a user who types or moves through the list can mean its first option. */
  protected readonly isChoosing = signal(false);
  /** What the panel lists, of which `shownItems` are drawn. */
  protected readonly offeredItems: Signal<unknown[] | undefined> = computed(
    () => this.found()?.items,
  );
  protected readonly shownItems = computed(
    () => this.offeredItems()?.slice(0, this.optionLimit()) ?? (this.failure() ? [] : undefined),
  );
  protected readonly input = viewChild<unknown, ElementRef<HTMLInputElement>>('input', {
    read: ElementRef,
  });
  protected readonly trigger = viewChild(MatAutocompleteTrigger);
  private readonly panel = viewChild(MatAutocomplete);
  private takesOnlyResult = false;
  /** The only result is taken for an Enter. */
  private goesOn = false;
  private hasUsedEnter = false;
  /** The mouse button that is pressed gives the focus. */
  private isEntering = false;

  protected abstract pick(item: unknown): void;
  /** Called when the focus leaves the text input. */
  protected abstract onLeave(): void;

  constructor() {
    super();
    this.editor.valueChanges.pipe(takeUntilDestroyed()).subscribe((value) => this.onEdit(value));
    // Ahead of the panel's own listener.
    this.element.addEventListener('keydown', (event) => this.onKeydown(event), true);
    this.element.addEventListener('keyup', (event) => this.onKeyup(event), true);
    this.element.addEventListener('mousedown', () => (this.isEntering = !this.hasFocus()));
    // When that button is released, Safari would unselect the text again.
    this.element.addEventListener('mouseup', (event) => {
      if (this.isEntering) event.preventDefault();
    });
  }

  protected get searchedValue(): unknown {
    return this.editor.value;
  }

  protected get showsSuggestionsOnFocus(): boolean {
    return this.showsAll() && this.showsPanel();
  }

  /** Results that the service has left out. */
  protected get unlistedCount(): number {
    return this.itemCount - (this.found()?.items?.length ?? 0);
  }

  /** The text that waits to be searched, or whose suggestions are on their way. */
  protected get isWaiting(): boolean {
    const { value, items } = this.found() ?? {};
    return this.hasText && (!items || value !== this.editor.value);
  }

  private get hasText(): boolean {
    const { value } = this.editor;
    return isString(value) && !isNilOrBlank(value);
  }

  protected onEdit(value: unknown): void {
    this.isChoosing.set(isString(value));
    this.takesOnlyResult = false;
    this.changed.next(value);
  }

  protected onFocus(event: FocusEvent): void {
    if (event.defaultPrevented) return;
    if ((event.relatedTarget as Element | null)?.closest?.('mat-option')) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    this.hasFocus.set(true);
    this.isEntered.set(true);
    this.isChoosing.set(false);
    this.panel()!.panelWidth = this.findPanelWidth() ?? '';
    if (KeptFocus.isComingBack) return;
    const hasText = selectInputContent(event);
    if (hasText && !this.showsSuggestionsOnFocus) return;
    this.focused.emit(event);
    this.asked.next();
  }

  /** Follows the panel's own listener, which opens it whatever the field's options say. */
  protected onFocusIn(): void {
    const isFilled = !!this.input()!.nativeElement.value;
    if (KeptFocus.isComingBack || (isFilled && !this.showsSuggestionsOnFocus)) {
      this.trigger()!.closePanel();
    }
  }

  protected onBlur(event: FocusEvent): void {
    this.takesOnlyResult = false;
    this.hasFocus.set(false);
    // Else the whole window is left, and the user comes back to the field.
    if (document.activeElement !== event.target) this.onLeave();
    this.blurred.emit(event);
  }

  protected onDropDown(event: Event): void {
    event.stopPropagation();
    const trigger = this.trigger()!;
    if (trigger.panelOpen) return trigger.closePanel();
    this.input()!.nativeElement.focus();
    this.asked.next();
    trigger.openPanel();
  }

  protected onArrowDown(event: Event): void {
    if (!event.defaultPrevented && !this.panel()!.options.length) this.asked.next();
  }

  protected onOpened(): void {
    // The panel may have to be drawn first.
    afterNextRender(
      () => {
        const panel: HTMLElement | undefined = this.panel()?.panel?.nativeElement;
        if (!panel) return;
        keepOnScreen(panel);
        // A press on the panel leaves the focus, and a phone's keyboard, where they are.
        panel.onmousedown = (event) => event.preventDefault();
      },
      { injector: this.injector },
    );
  }

  protected override onFound(found: Found): void {
    super.onFound(found);
    if (!this.takesOnlyResult || found.value !== this.editor.value) return;
    this.takesOnlyResult = false;
    if (this.disabled) return;
    const items = this.offeredItems();
    const meant = items?.length === 1 ? items[0] : items?.find((item) => item === found.meant);
    if (meant) {
      this.pick(meant);
      this.trigger()?.closePanel();
      if (this.goesOn) this.element.dispatchEvent(new Event(LATE_ENTER, { bubbles: true }));
    } else if (this.hasFocus()) this.trigger()?.openPanel();
  }

  /** For a user who is done with the text: its only suggestion is what it means. */
  protected searchForOnlyResult(goesOn = false): void {
    this.takesOnlyResult = true;
    this.goesOn = goesOn;
    this.reload.next(this.editor.value);
  }

  /** Who saves meanwhile waits for what the text means: by itself, it is no reference. */
  protected override search(value: unknown): Observable<Found> {
    if (!this.takesOnlyResult || this.disabled) return super.search(value);
    const { formControl } = this;
    formControl.markAsPending();
    return super.search(value).pipe(
      finalize(() => {
        if (formControl.pending) formControl.updateValueAndValidity();
      }),
    );
  }

  protected findPanelWidth(asked?: string): string | number | undefined {
    const field = this.element.querySelector('mat-form-field')!;
    return panelWidthFor(field, asked, this.panelClasses());
  }

  private onKeydown(event: KeyboardEvent): void {
    const trigger = this.trigger();
    if (!trigger || event.target !== this.input()?.nativeElement || event.isComposing) return;
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') this.isChoosing.set(true);
    // The save that it asks for takes what the text means, as if the field had been left.
    if (event.key === 's' && event.ctrlKey) this.onLeave();
    if (event.key !== 'Enter') return;
    const isAnswered = this.isAnswered(trigger);
    this.hasUsedEnter = !isAnswered || (trigger.panelOpen && !!trigger.activeOption);
    if (isAnswered) return;
    event.preventDefault();
    event.stopPropagation();
    if (this.hasText) this.searchForOnlyResult(true);
  }

  /**
   * Whether the option that Enter takes, if any, is one for the present text. Suggestions are drawn some time after they
   * have arrived: until then, the panel offers those of an older text.
   */
  private isAnswered({ panelOpen, activeOption }: MatAutocompleteTrigger): boolean {
    if (this.isWaiting) return false;
    const items = this.offeredItems() ?? [];
    if (panelOpen && activeOption && !activeOption.disabled) {
      return items.includes(activeOption.value);
    }
    return !this.hasText || items.length === 0;
  }

  /** Hosts that go on at the release of Enter must not do so when it has picked an option. */
  private onKeyup(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !this.hasUsedEnter) return;
    this.hasUsedEnter = false;
    event.stopPropagation();
  }
}
