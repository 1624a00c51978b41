import {
  booleanAttribute,
  Component,
  computed,
  forwardRef,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { MatCheckbox } from '@angular/material/checkbox';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { MatRadioButton, MatRadioGroup } from '@angular/material/radio';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark, close } from 'ionicons/icons';
import { fieldAccessor, FieldBase } from './field.base';

export type BooleanFieldStyle = 'radio' | 'checkbox' | 'button';

/** A yes or a no. An open question shows no box to tick until the user reaches it, so that it doesn't look answered. */
@Component({
  selector: 'mat-boolean-field',
  imports: [
    IonIcon,
    MatCheckbox,
    MatFormFieldModule,
    MatInputModule,
    MatRadioButton,
    MatRadioGroup,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  providers: [fieldAccessor(forwardRef(() => MatBooleanField))],
  templateUrl: './boolean.field.html',
  styleUrls: ['./fields.scss', './choice-buttons.scss', './boolean.field.scss'],
})
export class MatBooleanField extends FieldBase<boolean> {
  readonly compact = input(false, { transform: booleanAttribute });
  /** To be bound: `[style]="'button'"`. As a mere attribute it is CSS. */
  readonly style = input<BooleanFieldStyle | null>();
  /** Emitted for a press of Yes or No, in the button style. */
  readonly onPressEnter = output<Event>({ alias: 'keyup.enter' });
  readonly onBlur = output<FocusEvent>();

  protected readonly layout = computed(
    () => this.style() || (this.compact() ? 'checkbox' : 'radio'),
  );
  /** Whether the choice is shown, in place of the input that stands for it. */
  protected readonly showRadio = computed(
    () => this.layout() !== 'checkbox' || this.floatLabel() === 'always' || this.reached(),
  );
  /** Stands for the choice; always empty. */
  protected override readonly editor = new FormControl('');
  private readonly reached = signal(false);
  private readonly yesButton = viewChild<MatRadioButton>('yesButton');
  private readonly checkboxButton = viewChild<MatCheckbox>('checkboxButton');

  constructor() {
    super();
    addIcons({ checkmark, close });
  }

  protected get answer(): string {
    const { value } = this.formControl;
    if (value == null) return 'COMMON.EMPTY_OPTION';
    return value ? 'COMMON.YES' : 'COMMON.NO';
  }

  override focus(): void {
    this.reached.set(true);
    setTimeout(() => (this.yesButton() ?? this.checkboxButton())?.focus());
  }

  protected show(value: boolean | null): void {
    this.reached.set(value !== null);
  }

  protected colorOf(button: boolean): string {
    if (this.value == null) return 'danger';
    return this.value === button ? 'accent' : 'light';
  }

  protected onFocusFakeInput(event: Event): void {
    event.preventDefault();
    this.focus();
  }

  protected press(event: Event, value: boolean): void {
    if (value !== this.value) this.emitChange(value);
    this.onPressEnter.emit(event);
  }

  protected override onFocusOut(event: FocusEvent): void {
    super.onFocusOut(event);
    if (!this.element.contains(event.relatedTarget as Node | null)) this.onBlur.emit(event);
  }
}
