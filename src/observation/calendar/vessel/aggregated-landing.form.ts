import {
  afterNextRender,
  booleanAttribute,
  Component,
  inject,
  Injector,
  input,
  OnInit,
  output,
  signal,
  viewChildren,
} from '@angular/core';
import { FormControl } from '@angular/forms';
import { AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { Dayjs } from 'dayjs';
import { addIcons } from 'ionicons';
import { boat } from 'ionicons/icons';
import { AppFormUtils } from '@core/form/app-form-utils';
import { isNil } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { getMaxRankOrder } from '@data/model/rank-order';
import { askToLeaveTrips } from '@observation/landings/ask-to-leave-trips';
import { focusLastRow } from '@shared/forms/focus-last-row';
import { SharedModule } from '@shared/shared.module';
import { VesselActivityForm } from '../activity/vessel-activity.form';
import { AggregatedLanding } from '../model/aggregated-landing';
import { instantOf, isOnDay } from '../model/calendar-days';
import { VesselActivity } from '../model/vessel-activity';

const DAY_PATTERN = 'dddd L';

/** What one vessel did, a day at a time: a card for each activity of the day that is shown. */
@Component({
  selector: 'app-aggregated-landings-form',
  templateUrl: './aggregated-landing.form.html',
  styleUrl: './aggregated-landing.form.scss',
  imports: [SharedModule, VesselActivityForm],
})
export class AggregatedLandingForm implements OnInit {
  readonly data = input.required<AggregatedLanding>();
  readonly dates = input<Dayjs[]>([]);
  readonly initialDate = input<Dayjs>();
  readonly programLabel = input<string | null>();
  readonly acquisitionLevel = input<string>(AcquisitionLevelCodes.LANDING);
  readonly disabled = input(false, { transform: booleanAttribute });

  readonly onOpenTrip = output<{ activity: VesselActivity }>();

  /** Its days only: the field would show another one as the first, and the activities of none. */
  readonly date = new FormControl<Dayjs | null>(null);
  /** Of the day that is shown, a card each. */
  protected readonly activities = signal<readonly VesselActivity[]>([]);
  protected readonly error = signal<string | null>(null);
  private readonly cards = viewChildren(VesselActivityForm);
  private readonly dateFormat = inject(DateFormatPipe);
  private readonly alertCtrl = inject(AlertController);
  private readonly translate = inject(TranslateService);
  private readonly injector = inject(Injector);
  /** Of the days before, and what was added or removed. */
  private readonly changed = signal(false);
  private others: VesselActivity[] = [];
  private activeDate?: Dayjs;
  private readonly added = new WeakSet<VesselActivity>();

  protected readonly displayDate = (date: unknown) =>
    this.dateFormat.format(date as Dayjs, DAY_PATTERN);
  protected readonly compareDate = (a: unknown, b: unknown) =>
    !isNil(a) && !isNil(b) && (a as Dayjs).isSame(b as Dayjs);

  constructor() {
    addIcons({ boat });
  }

  get dirty(): boolean {
    return this.changed() || this.cards().some((card) => card.dirty);
  }

  ngOnInit(): void {
    const dates = this.dates();
    const initial = dates.find((date) => this.compareDate(date, this.initialDate())) ?? dates[0];
    this.others = [...this.data().vesselActivities];
    this.date.valueChanges.subscribe((date) => void this.showAtDate(date));
    this.date.setValue(initial ?? null);
  }

  /** With all that was typed; nothing while a card of the day is wrong, which is then shown. */
  async getValue(): Promise<AggregatedLanding | undefined> {
    if (!(await this.checkCards())) return undefined;
    const value = this.data().clone();
    value.vesselActivities = [...this.others, ...this.readCards()];
    return value;
  }

  /** A day with something wrong is not left. */
  async showAtDate(date: Dayjs | null): Promise<void> {
    if (!date || this.compareDate(date, this.activeDate)) return;
    if (this.activeDate) {
      const canLeave = await this.checkCards();
      // The user has gone on to another day, or back, while the checks ran.
      if (date !== this.date.value) return;
      if (!canLeave) {
        this.date.setValue(this.activeDate, { emitEvent: false });
        return;
      }
      this.changed.set(this.dirty);
      this.others = [...this.others, ...this.readCards()];
    }
    this.activeDate = date;
    this.activities.set(this.others.filter((activity) => isOnDay(activity, date)));
    this.others = this.others.filter((activity) => !isOnDay(activity, date));
  }

  addActivity(): void {
    // Until the cards are those of the day above them, a new one would belong to the day before.
    if (this.disabled() || !this.compareDate(this.date.value, this.activeDate)) return;
    // What the cards hold stays in them: each is bound to its own activity.
    const activity = this.newActivity();
    this.added.add(activity);
    this.activities.update((activities) => [...activities, activity]);
    this.changed.set(true);
    afterNextRender(() => void this.enterLastCard(), { injector: this.injector });
  }

  newActivity(): VesselActivity {
    const activity = new VesselActivity();
    activity.date = this.activeDate && instantOf(this.activeDate);
    activity.rankOrder = getMaxRankOrder([...this.activities()]) + 1;
    return activity;
  }

  async removeActivity(removed: VesselActivity): Promise<void> {
    const landed = { tripId: removed.tripId, vesselSnapshot: this.data().vesselSnapshot };
    if ((await askToLeaveTrips([landed], this.alertCtrl, this.translate)) === false) return;
    this.activities.update((activities) => activities.filter((activity) => activity !== removed));
    this.changed.set(true);
  }

  openTrip(activity: VesselActivity): void {
    const { observedLocationId, tripId } = activity;
    if (isNil(observedLocationId) || isNil(tripId)) {
      console.warn(
        `Something is missing to open trip: observedLocationId ${observedLocationId}, tripId ${tripId}`,
      );
      return;
    }
    this.onOpenTrip.emit({ activity });
  }

  /** Its first field is a measure. On a phone, the keyboard would cover the others. */
  private async enterLastCard(): Promise<void> {
    const card = this.cards().at(-1);
    if (!card || card.mobile) return;
    await card.ready();
    focusLastRow(this.injector, 'app-vessel-activity-form', 'input');
  }

  /** The activities themselves where nothing was typed: their form may not be complete yet. */
  private readCards(): VesselActivity[] {
    return this.activities().map((activity) => {
      // Those of the day before stay until the page is drawn again.
      const card = this.cards().find(({ data }) => data === activity);
      return card?.dirty ? card.value : activity;
    });
  }

  private async checkCards(): Promise<boolean> {
    if (this.disabled()) return true;
    await Promise.all(this.cards().map((card) => AppFormUtils.waitWhilePending(card)));
    // What was recorded before may lack something. That is no reason to keep those who only look at it.
    const wrong = this.cards().filter(
      (card) => card.invalid && (card.dirty || this.added.has(card.data!)),
    );
    wrong.forEach((card) => card.markAsTouched({ emitEvent: true }));
    this.error.set(wrong.length ? 'COMMON.FORM.HAS_ERROR' : null);
    return wrong.length === 0;
  }
}
