/*
 * Lists the records in this device's trash and lets the user read one, restore one or empty the
 * whole trash. The list follows a stream of the trash service, so this class never changes it
 * itself. Restoring and emptying both run through one guard, which shares the busy and error
 * signals. Reading only fills the signal of the opened record and works outside that guard.
 */
import { Component, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { AlertController } from '@ionic/angular/alert-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { catchError, of } from 'rxjs';
import { changeCaseToUnderscore, DateValue, messageOf } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { Toasts } from '@core/messages/toasts';
import { PlainObject, referentialToString } from '@core/model';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { FieldText, RecordTexts } from '@data/quality/record-texts';
import { DeviceTrash, TrashedRecord } from '@data/services/device-trash';
import { SharedModule } from '@shared/shared.module';

/** What was deleted or given up on this device: to be read, and to be taken out again. */
@Component({
  selector: 'app-device-trash-modal',
  templateUrl: './device-trash.modal.html',
  styleUrl: './device-trash.modal.scss',
  host: { class: 'ion-page' },
  imports: [SharedModule],
})
export class DeviceTrashModal {
  private readonly trash = inject(DeviceTrash);
  private readonly texts = inject(RecordTexts);
  private readonly dates = inject(DateFormatPipe);
  private readonly translate = inject(TranslateService);
  private readonly alertCtrl = inject(AlertController);
  private readonly modalCtrl = inject(ModalController);
  private readonly toasts = inject(ToastController);

  protected readonly error = signal<string | null>(null);
  protected readonly busy = signal(false);
  /**
   * Undefined until the stream first emits. The subscription starts right here, so the error
   * signal has to be declared above. After a failure the empty list replaces the stream, and
   * nothing more arrives while this modal lives.
   */
  protected readonly records = toSignal(
    this.trash.watch().pipe(
      catchError((error) => {
        this.error.set(messageOf(error));
        return of([]);
      }),
    ),
  );
  /** The record that is being read, and what it says. */
  protected readonly opened = signal<{ record: TrashedRecord; fields: FieldText[] } | undefined>(
    undefined,
  );

  protected typeOf({ __typename }: PlainObject): string {
    // TripVO becomes Trip, and with that the key TRASH.TYPE.TRIP.
    const name = String(__typename).replace(/VO$/, '');
    return this.translate.instant(
      `TRASH.TYPE.${changeCaseToUnderscore<never>(name as never)}`.toUpperCase(),
    );
  }

  protected dateOf(record: PlainObject): DateValue {
    const { departureDateTime, startDateTime, dateTime } = record;
    // Undefined when the record has none of the three dates.
    return (departureDateTime ?? startDateTime ?? dateTime) as DateValue;
  }

  /** Operations have that of their trip. */
  protected vesselOf({ record, note }: TrashedRecord): string {
    // An empty text must also lead on to the parent, hence no `??` between the two.
    return this.texts.vesselOf(record) || this.texts.vesselOf(note.parent ?? {});
  }

  protected placeOf({ location, departureLocation }: PlainObject): string {
    return referentialToString(location ?? departureLocation, ['name']);
  }

  protected parentOf({ note: { parent } }: TrashedRecord): string | undefined {
    if (!parent) return undefined;
    const date = this.dates.transform(this.dateOf(parent), { time: true });
    // Parts that are empty drop out, so no separator is left dangling.
    return [this.typeOf(parent), this.placeOf(parent), date].filter(Boolean).join(' · ');
  }

  protected async read(record: TrashedRecord): Promise<void> {
    // Reading the open record again closes it. Records are compared by identity, not by content.
    if (this.opened()?.record === record) return this.opened.set(undefined);
    const fields = await this.texts.describe(record.record, record.note.parent);
    // Set in one go after the texts have arrived; until then the record opened before stays on
    // screen.
    this.opened.set({ record, fields });
  }

  protected async restore(record: TrashedRecord): Promise<void> {
    await this.act(async () => {
      await this.trash.restore(record);
      // Reached only when the restore succeeded; a failure goes straight to the handler in act().
      this.tell('TRASH.RESTORED');
    });
  }

  protected async empty(): Promise<void> {
    // Asked before act(), so nothing counts as busy while the question is open.
    if (!(await Alerts.askActionConfirmation(this.alertCtrl, this.translate, true))) return;
    await this.act(() => this.trash.empty());
  }

  protected async close(): Promise<void> {
    await this.modalCtrl.dismiss();
  }

  /** One at a time: a second tap would restore a record twice. */
  private async act(action: () => Promise<void>): Promise<void> {
    if (this.busy()) return;
    // No await stands between the check and this line, so two quick taps can't both get through.
    this.busy.set(true);
    this.error.set(null);
    try {
      await action();
    } catch (error) {
      console.error('[trash]', error);
      this.error.set(messageOf(error));
    } finally {
      // Also after a failure, or each later action would be ignored.
      this.busy.set(false);
    }
  }

  private tell(message: string): void {
    void Toasts.show(this.toasts, this.translate, { type: 'info', message });
  }
}
