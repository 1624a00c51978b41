import { Component, forwardRef, input } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { ModalController } from '@ionic/angular';
import dayjs, { Dayjs } from 'dayjs';
import { formatDate, fromDateISOString } from '@core/functions';
import { DateFieldBase, DAY_MASK } from './date-field.base';
import { DATE_FIELD_IMPORTS } from './date.field';
import { DAYJS_DATE_PROVIDERS } from './dayjs-date-adapter';
import { ErrorKeys } from './error-texts';
import { maskedField } from './masked-field.base';
import { DIGIT as d, Mask } from './masked-input';
import { Reading } from './text-field.base';
import { TIME_PICKER_SIZE, TimePickerModal } from './time-picker.modal';

const HOUR_MASK: Mask = [/[0-2]/, d, ':', /[0-5]/, d];
const TIME = /^([01]\d|2[0-3]):([0-5]\d)$/;

/** A point in time: the user gives a day, an hour and a minute on the device's clock. */
@Component({
  selector: 'mat-date-time-field',
  imports: DATE_FIELD_IMPORTS,
  providers: [...maskedField(forwardRef(() => MatDateTimeField)), DAYJS_DATE_PROVIDERS],
  templateUrl: './date-time.field.html',
  styleUrls: ['./fields.scss', './date-time.field.scss'],
  host: { '(focusin)': 'onFocusIn($event)' },
})
export class MatDateTimeField extends DateFieldBase {
  /** Not given: the device decides. */
  readonly mobile = input<boolean | null>();

  protected readonly editor = new FormGroup({
    day: this.dayControl,
    time: new FormControl(''),
  });
  private isPickingTime = false;
  protected readonly dayMask = DAY_MASK;
  protected readonly hourMask = HOUR_MASK;
  protected readonly displayPattern = this.translatedPattern('COMMON.DATE_TIME_PATTERN', 'L LT');

  protected override get ownErrorKeys(): ErrorKeys {
    return { validDate: 'ERROR.FIELD_NOT_VALID_DATE_TIME' };
  }

  protected override get isMobile(): boolean {
    return this.mobile() ?? this.onMobile;
  }

  override clear(): void {
    super.clear();
    this.markAsTouched();
  }

  markAsTouched(): void {
    this.onTouched();
    this.markForCheck();
  }

  markAsDirty(options?: { onlySelf?: boolean; emitEvent?: boolean }): void {
    this.formControl.markAsDirty(options);
  }

  async openTimePicker(event?: Event): Promise<void> {
    this.preventEvent(event);
    // A double tap, else two clocks would lie on each other.
    if (this.isPickingTime) return;
    this.isPickingTime = true;
    const data = await this.pickTime();
    this.isPickingTime = false;
    if (!data || data === this.time) return;
    this.editor.controls.time.setValue(data, { emitEvent: false });
    this.edited();
    if (!this.dayControl.value) this.openDatePicker();
  }

  private async pickTime(): Promise<string | undefined> {
    const modal = await this.injector.get(ModalController).create({
      component: TimePickerModal,
      componentProps: { time: TIME.test(this.time) ? this.time : dayjs().format('HH:mm') },
      animated: false,
      // On a desk, Escape closes it, and so does a click beside it.
      backdropDismiss: !this.isMobile,
    });
    modal.style.cssText = TIME_PICKER_SIZE;
    await modal.present();
    return (await modal.onDidDismiss<string>()).data;
  }

  /** A phone has nothing else to type the time with. */
  protected override onDatePickerChange(day: Dayjs | null): void {
    super.onDatePickerChange(day);
    if (day && this.isMobile && !this.time) void this.openTimePicker();
  }

  async openTimePickerIfMobile(event: Event): Promise<void> {
    if (!this.isMobile || event.defaultPrevented) return;
    this.preventEvent(event);
    await this.waitKeyboardHide(true);
    await this.openTimePicker();
  }

  /** The device's clock may have changed its time zone since the text was written. */
  protected onFocusIn({ relatedTarget }: FocusEvent): void {
    if (!this.element.contains(relatedTarget as Node | null)) this.refresh();
  }

  protected format(value: string | null): string {
    return formatDate(value, this.displayPattern());
  }

  protected show(value: string | null): void {
    const date = fromDateISOString(value)?.local();
    this.editor.setValue(
      { day: date?.format(this.dayPattern()) ?? '', time: date?.format('HH:mm') ?? '' },
      { emitEvent: false },
    );
  }

  protected read(): Reading<string> {
    const { day: dayText, time: timeText } = this.editor.getRawValue();
    if (!dayText && !timeText) return { value: null };
    const day = this.parseDay();
    const time = TIME.exec(timeText ?? '');
    if (!day || !time) return { errors: { validDate: true } };
    const [hours, minutes] = time.slice(1).map(Number);
    const date = new Date(day.year(), day.month(), day.date(), hours, minutes);
    return { value: date.toISOString() };
  }

  private get time(): string {
    return this.editor.controls.time.value ?? '';
  }
}
