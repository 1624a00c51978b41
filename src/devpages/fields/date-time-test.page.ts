/*
 * Tries date-time fields in three states, with one form behind both the mobile and the desktop
 * section. The disabled control mirrors the enabled one through a subscription made in the
 * constructor. A short timer then loads dates, after which changes to the other two controls are
 * written to a log. That log goes to the console and, while its panel is shown, also to a signal
 * of markup.
 */
import { JsonPipe } from '@angular/common';
import { Component, DestroyRef, inject, OnInit, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { calendarOutline, checkmark, trash } from 'ionicons/icons';
import { debounceTime } from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';
import { DateValue, escapeHtml, toDateISOString } from '@core/functions';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedModule } from '@shared/shared.module';

/**
 * A function, so that each call gives a control of its own; one shared instance would tie the
 * three values together.
 */
const newControl = () => new FormControl<DateValue | null>(null, Validators.required);

/** Tries out the date-time field on a phone and on a desk, under a check across two dates. */
@Component({
  selector: 'app-data-time-test',
  imports: [JsonPipe, SharedModule],
  host: { class: 'ion-page' },
  templateUrl: './date-time-test.page.html',
  styleUrl: './field-test.scss',
})
export class DateTimeTestPage implements OnInit {
  readonly showLogPanel = signal(true);
  /** Markup. */
  readonly logContent = signal('');

  /**
   * The range check belongs to the group and finds its two dates by these names, which must match
   * the keys above.
   */
  protected readonly form = new FormGroup(
    { empty: newControl(), enable: newControl(), disable: newControl() },
    SharedFormGroupValidators.dateRange('empty', 'enable'),
  );
  protected readonly sections = [
    { title: 'Mobile mode', mobile: true },
    { title: 'Desktop mode', mobile: false },
  ];
  protected readonly cards = [
    { title: 'Empty value', name: 'empty', clearable: true },
    { title: 'With value', name: 'enable', clearable: true },
    { title: 'Disable', name: 'disable', clearable: false },
  ] as const;
  protected readonly stringify = JSON.stringify;
  private readonly destroyed = inject(DestroyRef);

  constructor() {
    addIcons({ calendarOutline, checkmark, trash });
    const { enable, disable } = this.form.controls;
    disable.disable();
    // Without an argument, takeUntilDestroyed() works only in an injection context, such as this
    // constructor. loadData() runs later and has to pass the DestroyRef.
    enable.valueChanges.pipe(takeUntilDestroyed()).subscribe((value) => disable.setValue(value));
  }

  ngOnInit(): void {
    const timer = setTimeout(() => this.loadData(), 250);
    // Leaving within the 250 ms cancels the load.
    this.destroyed.onDestroy(() => clearTimeout(timer));
  }

  loadData(): void {
    const now = dayjs();
    const data = {
      empty: toDateISOString(now.add(2, 'hours')) ?? null,
      enable: toDateISOString(now) ?? null,
      disable: now,
    };
    // Controls are set in the order of the keys: `enable` first copies its text to `disable`
    // through the subscription, then `disable` gets the dayjs object. So both forms of a date are
    // tried.
    this.form.setValue(data);
    this.log(`[test-page] Data loaded: ${this.stringify(data)}`);
    const { empty, enable } = this.form.controls;
    // Subscribed after setValue(), so loading isn't logged as a change. A control has to rest for
    // 300 ms before its value is written, as n°1 for `empty` and n°2 for `enable`.
    [empty, enable].forEach((control, index) =>
      control.valueChanges
        .pipe(debounceTime(300), takeUntilDestroyed(this.destroyed))
        .subscribe((value) =>
          this.log(`[test-page] Value n°${index + 1}: ${this.stringify(value)}`),
        ),
    );
  }

  doSubmit(event?: Event): void {
    event?.preventDefault();
    // Lets fields that were never visited show their errors too.
    this.form.markAllAsTouched();
    this.log(`[test-page] Form content: ${this.stringify(this.form.value)}`);
    this.log(`[test-page] Form status: ${this.form.status}`);
    if (this.form.invalid) {
      // Holds only the errors of the group itself, here the range check; those of single controls
      // are left to the next line.
      this.log(`[test-page] Form errors: ${this.stringify(this.form.errors)}`);
      AppFormUtils.logFormErrors(this.form);
    }
  }

  log(message: string): void {
    console.debug(message);
    if (this.showLogPanel()) {
      // The message is escaped before the line break is added, as the content is used as markup
      // and a message may hold typed values.
      this.logContent.update((content) => `${content}${escapeHtml(message)}<br/>`);
    }
  }

  clearLogPanel(): void {
    this.logContent.set('');
  }
}
