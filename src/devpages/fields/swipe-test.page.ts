/*
 * Offers seven days, from three before today to three after, to swipe fields with empty, filled
 * and disabled controls. The list travels through a subject and is published before the preset
 * values are set. The fields receive one function to display a day and one to compare two days;
 * both are created once with the page, so the template passes the same references at each check.
 */
import { Component, inject, OnInit } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import dayjs, { Dayjs } from 'dayjs';
import { BehaviorSubject } from 'rxjs';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { SharedValidators } from '@core/validators/shared-validators';
import { CompareFn, DisplayFn } from '@core/form/autocomplete-field-config';
import { SharedModule } from '@shared/shared.module';

/** Tries out the field that swipes through a short list, here the days around today. */
@Component({
  selector: 'app-swipe-test',
  imports: [SharedModule],
  host: { class: 'ion-page' },
  template: `
    <app-toolbar title="Swipe test page" defaultBackHref="/testing/shared" />
    <ion-content>
      <form [formGroup]="form" (ngSubmit)="doSubmit()">
        <h2>Swipe page:</h2>
        <div class="pairs">
          @for (card of cards; track card.title) {
            <ion-card>
              <ion-card-header>
                <ion-card-title>{{ card.title }}</ion-card-title>
              </ion-card-header>
              <ion-card-content>
                <mat-swipe-field
                  debug
                  placeholder="placeholder"
                  [formControlName]="card.control"
                  [items]="$dates"
                  [displayWith]="display"
                  [compareWithFn]="compare"
                  [clearable]="card.clearable"
                  [tabindex]="$index + 1"
                />
              </ion-card-content>
            </ion-card>
          }
        </div>
      </form>
    </ion-content>
  `,
  styleUrl: './field-test.scss',
})
export class SwipeTestPage implements OnInit {
  /**
   * A field that subscribes late still gets the latest list, because the subject replays it.
   */
  readonly $dates = new BehaviorSubject<Dayjs[] | undefined>(undefined);
  readonly form = new FormGroup({
    empty: newControl(),
    date: newControl(SharedValidators.validDate),
    disabledEmpty: newControl(),
    disabledDate: newControl(),
  });

  protected readonly cards = [
    { title: 'Empty', control: 'empty', clearable: false },
    { title: 'Date', control: 'date', clearable: true },
    { title: 'Disabled empty', control: 'disabledEmpty', clearable: true },
    { title: 'Disabled with date', control: 'disabledDate', clearable: true },
  ] as const;
  /**
   * Taken once, at local midnight. The list and the preset values both derive from it, so the
   * entry with offset 0 is the same instant as the preset day.
   */
  private readonly today = dayjs().startOf('day');
  private readonly dateFormat = inject(DateFormatPipe);
  protected readonly display = this.displayDate();
  protected readonly compare = this.compareDate();

  constructor() {
    // Disabled controls drop out of form.value, and so out of what is logged here and on submit.
    // Disabling them before subscribing keeps these two changes out of the log as well.
    this.form.controls.disabledEmpty.disable();
    this.form.controls.disabledDate.disable();
    this.form.valueChanges
      .pipe(takeUntilDestroyed())
      .subscribe((value) => console.debug('[swipe-test] Form value: ', value));
  }

  ngOnInit(): void {
    this.$dates.next([-3, -2, -1, 0, 1, 2, 3].map((days) => this.today.add(days, 'day')));
    this.loadData();
  }

  loadData(): void {
    // The two empty controls are not named and stay null. Without events the preset is not logged,
    // yet the fields still receive it.
    this.form.patchValue({ date: this.today, disabledDate: this.today }, { emitEvent: false });
  }

  /**
   * Returns an arrow function so that the field can call it without the page as its context.
   */
  displayDate(): DisplayFn {
    return (date) => this.dateFormat.transform(date as Dayjs, { pattern: 'dddd L' });
  }

  compareDate(): CompareFn {
    // An empty side matches nothing, not even another empty side. Without a unit, isSame()
    // compares to the millisecond, so two times on the same day differ.
    return (a, b) => !!a && !!b && (a as Dayjs).isSame(b as Dayjs);
  }

  doSubmit(): void {
    console.debug('Validate form: ', this.form.value);
  }
}

/**
 * Required applies to all controls, so the enabled empty one starts out invalid, while disabled
 * ones are exempt from validation.
 */
function newControl(...validators: (typeof Validators.required)[]): FormControl<Dayjs | null> {
  return new FormControl<Dayjs | null>(null, [Validators.required, ...validators]);
}
