import { Component, inject, Input, OnInit, signal, viewChild } from '@angular/core';
import { AlertController, ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { Dayjs } from 'dayjs';
import { addIcons } from 'ionicons';
import { add } from 'ionicons/icons';
import { escapeHtmlParameters } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { referentialToString } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedModule } from '@shared/shared.module';
import { AggregatedLanding } from '../model/aggregated-landing';
import { VesselActivity } from '../model/vessel-activity';
import { AggregatedLandingForm } from './aggregated-landing.form';

/** How the modal was closed. Without it, nothing has changed. */
export interface AggregatedLandingModalResult {
  /** The vessel with its activities as they are now, unless they stay as they were. */
  aggregatedLanding?: AggregatedLanding;
  /** Before the trip opens. */
  saveOnDismiss: boolean;
  /** Its trip is to be opened. */
  tripToOpen?: VesselActivity;
}

/** Edits what one vessel did on the days of a calendar. */
@Component({
  selector: 'app-aggregated-landing-modal',
  templateUrl: './aggregated-landing.modal.html',
  imports: [AggregatedLandingForm, SharedModule],
})
export class AggregatedLandingModal implements OnInit {
  @Input({ required: true }) data!: AggregatedLanding;
  @Input() dates: Dayjs[] = [];
  @Input() initialDate?: Dayjs;
  @Input() programLabel?: string | null;
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.LANDING;
  @Input() disabled = false;

  protected readonly loading = signal(false);
  protected title = '';
  private readonly form = viewChild.required(AggregatedLandingForm);
  private readonly modalCtrl = inject(ModalController);
  private readonly alertCtrl = inject(AlertController);
  private readonly translate = inject(TranslateService);

  constructor() {
    addIcons({ add });
  }

  get dirty(): boolean {
    return !this.disabled && this.form().dirty;
  }

  ngOnInit(): void {
    const vessel = referentialToString(this.data.vesselSnapshot, ['exteriorMarking', 'name']);
    this.title = this.translate.instant(
      'AGGREGATED_LANDING.TITLE',
      escapeHtmlParameters({ vessel }),
    );
  }

  addActivity(): void {
    this.form().addActivity();
  }

  async onSave(_event?: Event): Promise<void> {
    if (!this.disabled) await this.closeWithValue({ saveOnDismiss: false });
  }

  /** A week of typing is not dropped without a question. */
  async cancel(event?: Event): Promise<void> {
    const save = await this.askToSave(event);
    if (save) await this.onSave();
    else if (save === false) await this.modalCtrl.dismiss();
  }

  async openTrip({ activity }: { activity: VesselActivity }): Promise<void> {
    const save = await this.askToSave();
    if (save) await this.closeWithValue({ saveOnDismiss: true, tripToOpen: activity });
    else if (save === false) await this.close({ saveOnDismiss: false, tripToOpen: activity });
  }

  /** False: there is nothing to save, or the user gives it up. Nothing: the modal stays open. */
  private async askToSave(event?: Event): Promise<boolean | undefined> {
    if (!this.dirty) return false;
    return Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate, event);
  }

  private async closeWithValue(result: AggregatedLandingModalResult): Promise<void> {
    if (this.loading()) return;
    this.loading.set(true);
    try {
      const aggregatedLanding = await this.form().getValue();
      if (aggregatedLanding) await this.close({ ...result, aggregatedLanding });
    } finally {
      this.loading.set(false);
    }
  }

  private async close(result: AggregatedLandingModalResult): Promise<void> {
    await this.modalCtrl.dismiss(result);
  }
}
