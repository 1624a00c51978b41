import {
  afterNextRender,
  booleanAttribute,
  Component,
  computed,
  DoCheck,
  effect,
  forwardRef,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { MatAutocompleteModule } from '@angular/material/autocomplete';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { MatProgressBar } from '@angular/material/progress-bar';
import { MatSelect } from '@angular/material/select';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { isNil, isNilOrBlank, isString } from '@core/functions';
import { AutofocusDirective } from '@shared/gestures/autofocus.directive';
import { FieldButton } from './field-button.component';
import { fieldAccessor } from './field.base';
import { PanelDefaults } from './panel-defaults';
import { ReachedDirective } from './reached.directive';
import { EVERYTHING, Found, SLOW_SEARCH_MS } from './reference-field.base';
import { SELECT_IMPORTS } from './select.imports';
import { SuggestingFieldBase } from './suggesting-field.base';
import { SuggestionRow } from './suggestion-row.component';

export const REFERENCE_FIELD_IMPORTS = [
  AutofocusDirective,
  FieldButton,
  MatAutocompleteModule,
  MatFormFieldModule,
  MatInputModule,
  MatProgressBar,
  PanelDefaults,
  ReachedDirective,
  ReactiveFormsModule,
  SuggestionRow,
  TranslatePipe,
];

/** Picks one reference: typed and found among suggestions, or chosen in a list, as on a phone. */
@Component({
  selector: 'mat-autocomplete-field',
  imports: [...REFERENCE_FIELD_IMPORTS, IonIcon, SELECT_IMPORTS],
  providers: [fieldAccessor(forwardRef(() => MatAutocompleteField))],
  templateUrl: './autocomplete.field.html',
  styleUrls: ['./fields.scss', './reference-field.scss'],
})
export class MatAutocompleteField extends SuggestingFieldBase<unknown> implements DoCheck {
  /** Before the text: its name in the icon set of the mobile kit. */
  readonly icon = input<string>();
  readonly multiple = input(false, { transform: booleanAttribute });
  /** A CSS width; by default as the panel's class says. */
  readonly panelWidth = input<string>();
  readonly matAutocompletePosition = input<'auto' | 'above' | 'below'>('auto');
  readonly focused = output<FocusEvent>({ alias: 'focus' });
  readonly blurred = output<FocusEvent>({ alias: 'blur' });

  protected readonly searchable = computed(
    () => this.wantsSearch() || !(this.isMobile() || this.multiple()),
  );
  protected readonly isSearching = computed(() => this.searchable() && !this.readonly());
  protected readonly displayValue = computed(() => this.describe(this.current()));
  protected readonly listedItems = signal<unknown[]>([]);
  /** What a phone's list shows so far may be the present value alone. */
  protected readonly isLoading = computed(() => !this.isListed() || this.isSlow());
  protected readonly selectItems = computed(() => this.listWithValue());
  protected readonly selectedValue = computed(() =>
    this.multiple() && isNil(this.current()) ? [] : this.current(),
  );

  /** Before it is entered, a phone's list draws its value alone. Without any, it could not be opened. */
  protected readonly drawsWholeList = computed(
    () => this.isEntered() || (this.isEnabled() && !this.selectItems().length),
  );

  private readonly isListed = signal(false);
  /** A phone's list gave way to the text input. */
  private readonly wantsSearch = signal(false);
  private readonly select = viewChild(MatSelect);
  /** Not while the page loads its record, which may have a value for the field. */
  private readonly isEnabled = signal(true);
  /** A phone's list is there before it is opened only where something is still to be chosen. */
  private readonly needsList = computed(
    () =>
      !this.searchable() &&
      !this.readonly() &&
      (this.isEntered() || (this.isEnabled() && isNil(this.current()))),
  );
  /** The last search gave what its text stands for, which the field may take when it is left. */
  private canTakeMeant = false;

  constructor() {
    super();
    effect((onCleanup) => {
      if (!this.needsList()) return;
      const delay = untracked(this.isEntered) ? 0 : SLOW_SEARCH_MS;
      const items = untracked(() =>
        this.watchAllItems(delay).subscribe((list) => this.showList(list)),
      );
      onCleanup(() => items.unsubscribe());
    });
  }

  /** Without a control of its own, a phone's list doesn't look for errors by itself. */
  ngDoCheck(): void {
    this.select()?.updateErrorState();
  }

  override setDisabledState(disabled: boolean): void {
    this.isEnabled.set(!disabled);
    super.setDisabledState(disabled);
  }

  protected override get showsSuggestionsOnFocus(): boolean {
    return !this.wantsSearch() && super.showsSuggestionsOnFocus;
  }

  /** Searches the value, or everything, though it was searched last. */
  reloadItems(value: unknown = EVERYTHING): void {
    this.reload.next(value);
  }

  /** As a tap on the field does. */
  openList(): void {
    this.select()?.focus();
    this.select()?.open();
    if (this.searchable()) this.focus();
  }

  /** Turns a phone's list into a text input, for good. */
  toggleSearch(event: Event): void {
    event.stopPropagation();
    this.wantsSearch.set(true);
    this.focus();
  }

  clearValue(event: Event): void {
    event.stopPropagation();
    this.pick(null);
  }

  protected override show(value: unknown): void {
    const isFilled = this.hasFocus() && isNilOrBlank(this.editor.value) && !!value;
    super.show(value);
    this.editor.setValue(value, { emitEvent: false });
    this.changed.next(value);
    if (isFilled) this.selectText();
  }

  /** Entered a moment too early, it had nothing to select yet: what is typed would stand behind the text. */
  private selectText(): void {
    // The text is written a moment later.
    void Promise.resolve().then(() => this.input()?.nativeElement.select());
  }

  protected override onEdit(text: unknown): void {
    const value = isNilOrBlank(text) ? null : text;
    // An input whose rules change tells its value again.
    if (value === (this.value ?? null)) return;
    this.emitChange(value);
    super.onEdit(text);
  }

  protected pick(item: unknown): void {
    this.editor.setValue(item);
  }

  protected onLeave(): void {
    if (this.isWaiting) return this.searchForOnlyResult();
    const { value, meant } = this.found() ?? {};
    if (!this.canTakeMeant || !meant) return;
    this.canTakeMeant = false;
    const text = this.editor.value;
    const isMeant = isNilOrBlank(text)
      ? this.isRequired && (isNilOrBlank(value) || value === EVERYTHING)
      : isString(text) && text === value;
    if (isMeant) this.pick(meant);
  }

  protected override onFound(found: Found): void {
    this.canTakeMeant = !!found.meant;
    super.onFound(found);
  }

  protected override findPanelWidth(): string | number | undefined {
    return super.findPanelWidth(this.panelWidth());
  }

  protected onSelectFocus(event: FocusEvent): void {
    if (event.defaultPrevented) return;
    this.isEntered.set(true);
    this.select()!.panelWidth = this.findPanelWidth() ?? 'auto';
    this.focused.emit(event);
  }

  protected onSelectBlur(event: FocusEvent): void {
    if (!(event.relatedTarget as Element | null)?.closest?.('mat-option')) this.blurred.emit(event);
  }

  /** An empty list may be due to a network that was away. */
  protected onSelectOpened(isOpen: boolean): void {
    if (isOpen && !this.listedItems().length) this.reload.next(EVERYTHING);
  }

  /** A panel that is open already has found its place for fewer items, and marked one that may be gone. */
  private showList(items: unknown[]): void {
    this.listedItems.set(items);
    this.isListed.set(true);
    const select = this.select();
    if (!select?.panelOpen) return;
    const write = () => {
      select['_overlayDir'].overlayRef.updatePosition();
      const { _keyManager: keys, options } = select;
      if (!options.some((option) => option === keys.activeItem)) keys.setFirstItemActive();
    };
    afterNextRender({ write }, { injector: this.injector });
  }

  private describe(value: unknown): string {
    return Array.isArray(value) ? value.map(this.toText).join(', ') : this.toText(value);
  }

  /** A value that the list lacks is offered too, else the field would look empty. */
  private listWithValue(): unknown[] {
    const items = this.listedItems().slice(0, this.optionLimit());
    const isSame = this.areSame();
    const values = [this.current()].flat().filter((value) => value && typeof value === 'object');
    return [...items, ...values.filter((value) => !items.some((item) => isSame(item, value)))];
  }
}
