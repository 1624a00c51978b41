import {
  afterNextRender,
  booleanAttribute,
  computed,
  Directive,
  effect,
  inject,
  input,
  Signal,
  untracked,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { AbstractControl, FormControl, ValidationErrors } from '@angular/forms';
import { MatDatepicker, MatDatepickerInput } from '@angular/material/datepicker';
import { Platform } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import dayjs, { Dayjs } from 'dayjs';
import { firstValueFrom, map, race, timer } from 'rxjs';
import { DeviceKeyboard } from '@core/device/device-keyboard';
import {
  DateValue,
  fromDateISOString,
  KEYBOARD_HIDE_DELAY_MS,
  toDateISOString,
} from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { MaskedFieldBase } from './masked-field.base';
import { DIGIT as d, Mask } from './masked-input';

export const DAY_MASK: Mask = [d, d, '/', d, d, '/', d, d, d, d];
/** Android tells of no keyboard that is gone already, as when the user comes back from another application. */
const KEYBOARD_PATIENCE_MS = 500;

/**
 * Base of the fields whose value is a date, as ISO text in UTC: a masked text, and a calendar. Phones have the calendar
 * only.
 */
@Directive()
export abstract class DateFieldBase extends MaskedFieldBase<string> {
  readonly compact = input(false, { transform: booleanAttribute });
  readonly clearable = input(false, { transform: booleanAttribute });
  readonly autofocus = input(false, { transform: booleanAttribute });
  /** Where the calendar opens when the field is empty. */
  readonly startDate = input<DateValue | null>();

  /** What the input of the day shows. */
  protected readonly dayControl = new FormControl('');
  protected readonly dayPattern = this.translatedPattern(this.patternKey, 'L');
  protected readonly calendarStart = computed(() => fromDateISOString(this.startDate()) ?? null);
  protected readonly datePicker = viewChild<MatDatepicker<Dayjs>>('datePicker');
  protected readonly dateInput = viewChild<MatDatepickerInput<Dayjs>>(MatDatepickerInput);
  protected readonly onMobile = inject(Platform).is('mobile');
  private readonly keyboard = inject(DeviceKeyboard);

  constructor() {
    super();
    effect(() => {
      this.dayPattern();
      untracked(() => this.refresh());
    });
    afterNextRender(() => {
      if (this.autofocus() && !this.isMobile) this.focus();
    });
  }

  protected get patternKey(): string {
    return 'COMMON.DATE_PATTERN';
  }

  protected get isMobile(): boolean {
    return this.onMobile;
  }

  /** A phone has no keyboard here: an optional date, or half a one, could not be taken back otherwise. */
  protected get canClear(): boolean {
    const isFilled = !!this.formControl.value || this.formControl.hasError('validDate');
    const canBeEmpty = this.clearable() || (this.isMobile && !this.isRequired);
    return isFilled && canBeEmpty && !this.disabled;
  }

  override writeValue(written?: DateValue | null): void {
    super.writeValue(toDateISOString(written));
  }

  openDatePicker(event?: Event, picker = this.datePicker()): void {
    this.preventEvent(event);
    const dateInput = this.dateInput();
    if (!picker || !dateInput || picker.opened) return;
    const day = this.parseDay();
    dateInput.value = day && dayjs(new Date(day.year(), day.month(), day.date()));
    picker.open();
  }

  async openDatePickerIfMobile(event: Event): Promise<void> {
    if (!this.isMobile || event.defaultPrevented) return;
    this.preventEvent(event);
    await this.waitKeyboardHide();
    this.openDatePicker();
  }

  preventEvent(event?: Event): void {
    event?.preventDefault();
    event?.stopPropagation();
  }

  /** The user has chosen a day in the calendar. */
  protected onDatePickerChange(day: Dayjs | null): void {
    if (!day) return;
    this.dayControl.setValue(day.format(this.dayPattern()), { emitEvent: false });
    this.edited();
  }

  /** The typed day, as midnight in UTC. Each leading zero may be left out; 31/02 is no day. */
  protected parseDay(): Dayjs | null {
    const text = (this.dayControl.value ?? '').replaceAll(this.placeholderChar(), '');
    const pattern = this.dayPattern();
    const patterns = [pattern, pattern.replace('DD', 'D')].flatMap((format) => [
      format,
      format.replace('MM', 'M'),
    ]);
    const days = patterns.map((format) => dayjs.utc(text, format, true));
    return days.find((day) => day.isValid()) ?? null;
  }

  protected override onFocusOut(event: FocusEvent): void {
    super.onFocusOut(event);
    this.refresh();
  }

  protected override check(control: AbstractControl): ValidationErrors | null {
    return SharedValidators.validDate(control);
  }

  /** A pattern of the date library that belongs to the language. */
  protected translatedPattern(key: string, missing: string): Signal<string> {
    const pattern = inject(TranslateService)
      .stream(key)
      .pipe(map((text) => (!text || text === key ? missing : String(text))));
    return toSignal(pattern, { initialValue: missing });
  }

  protected async waitKeyboardHide(extraDelay = false): Promise<void> {
    if (this.keyboard.isVisible) {
      const hidden = firstValueFrom(race(this.keyboard.onHide, timer(KEYBOARD_PATIENCE_MS)));
      await this.keyboard.hide();
      await hidden;
    }
    if (extraDelay && this.isMobile) {
      await new Promise((resolve) => setTimeout(resolve, KEYBOARD_HIDE_DELAY_MS));
    }
  }
}
