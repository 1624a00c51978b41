/*
 * Joins the trip form and the measurements form to the common data editor, and adapts both to the
 * usage mode and to the program. A saved trip that comes in passes on the label of its program;
 * the program then arrives in setProgram and decides which lists are shown and what has to be
 * measured. Before saving or leaving, the usage mode is computed again from the data, since a
 * completion may have changed it. Subclasses supply the number of tabs and the measurement rules.
 */
import { Directive, inject, ViewChild } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { ENVIRONMENT } from '@core/config/environment';
import { isNil, isNotEmptyArray, isNotNil } from '@core/functions';
import { escapeMessageParams } from '@core/messages/message-params';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { DataServiceOptions } from '@core/services/data-service';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EditorAction } from '@data/editor/data-options.component';
import { AppRootDataEditor } from '@data/editor/root-data-editor';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { Program } from '@referential/model/program';
import { Trip } from '@trip/model/trip';
import { TripService } from '@trip/services/trip.service';
import { TripForm } from './trip.form';

/** Base of the pages that edit a trip, whether it is recorded at sea or told at its landing. */
@Directive()
export abstract class TripEditor extends AppRootDataEditor<Trip> {
  /**
   * Static, so both forms are there before the first change detection. The template must therefore
   * not put them inside a condition.
   */
  @ViewChild('tripForm', { static: true }) readonly tripForm!: TripForm;
  @ViewChild('measurementsForm', { static: true }) readonly measurementsForm!: MeasurementsForm;

  readonly acquisitionLevel = AcquisitionLevelCodes.TRIP;

  protected override readonly validatedMessage: string = 'TRIP.ERROR.VALIDATED';
  protected readonly network = inject(NetworkService);
  protected readonly trips = inject(TripService);

  constructor(tabCount: number) {
    super(Trip, inject(TripService), {
      pathIdAttribute: 'tripId',
      tabCount,
      autoOpenNextTab: !inject(LocalSettingsService).mobile,
      i18nPrefix: 'TRIP.',
    });
    this.historyIcon = { icon: 'boat' };
    this.debug = !inject(ENVIRONMENT).production;
  }

  get form(): FormGroup {
    return this.tripForm.form;
  }

  /** Says what has to be filled in, and shows it. */
  override get usageMode(): UsageMode | undefined {
    // Repeated because of the setter below: a class that overrides only the setter would leave the
    // property without a getter.
    return super.usageMode;
  }
  override set usageMode(usageMode: UsageMode | undefined) {
    super.usageMode = usageMode;
    // Without a mode the trip form keeps the one it has, but the measurement rules are still
    // brought up to date.
    if (usageMode) this.tripForm.usageMode = usageMode;
    this.updateMeasurementRules();
  }

  /** What an early completion has asked for may still be unknown at sea. */
  override save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    // Must come before the base class checks the form. A trip at sea without a return, switched to
    // 'DESK' by a completion, would otherwise be refused here.
    this.restoreUsageMode();
    return super.save(event, options);
  }

  override confirmLeave(): Promise<boolean> {
    this.restoreUsageMode();
    return super.confirmLeave();
  }

  /** Says what has to be measured at sea and what at a desk. */
  protected abstract updateMeasurementRules(): void;

  protected override setProgram(program: Program | undefined): void {
    // As long as no program is known, the lists stay as setValue has left them.
    if (!program) return;
    if (this.debug) console.debug(`[trip] Program ${program.label}`, program.properties);
    this.tripForm.showObservers = this.isOn('TRIP_OBSERVERS_ENABLE');
    this.tripForm.showMetiers = this.isOn('TRIP_METIERS_ENABLE');
    this.updateMeasurementRules();
    this.startListenProgramRemoteChanges(program);
    this.markForCheck();
  }

  protected setValue(trip: Trip): void {
    const programLabel = trip.program?.label;
    // A trip without an id gives no label from here.
    if (isNotNil(trip.id)) {
      // Until its program says what it asks for, a trip shows what it has.
      if (this.program?.label !== programLabel) {
        this.tripForm.showObservers = isNotEmptyArray(trip.observers);
        this.tripForm.showMetiers = isNotEmptyArray(trip.metiers);
      }
      this.$programLabel.next(programLabel);
    }
    // Comes after the two switches, because the form adapts the number of rows only for lists that
    // it shows.
    this.tripForm.value = trip;
    this.measurementsForm.value = trip.measurements;
  }

  protected async computeTitle(trip: Trip): Promise<string> {
    if (isNil(trip.id)) return this.translate.instant('TRIP.NEW.TITLE');
    // The marking goes before the name, and an empty marking falls back to the name too. A trip
    // without a vessel leaves both undefined.
    const { exteriorMarking, name } = trip.vesselSnapshot ?? {};
    const departureDateTime = this.dateFormat.dayOf(trip.departureDateTime);
    return this.translate.instant(
      'TRIP.EDIT.TITLE',
      escapeMessageParams({ vessel: exteriorMarking || name, departureDateTime }),
    );
  }

  /** For developers: the page goes on with the trip of the server. */
  protected async copyLocally(): Promise<void> {
    if (isNotNil(this.data?.id)) await this.trips.copyLocallyById(this.data.id);
  }

  protected get developerActions(): EditorAction[] {
    if (!this.debug) return [];
    const actions: EditorAction[] = [];
    // Ids of the device are negative, so this is offered only for a trip that the server has.
    if (this.data?.id && this.data.id > 0) {
      actions.push({ text: 'Save locally (#developer)', run: () => this.copyLocally() });
    }
    if (this.network.online) {
      actions.push({ text: 'SETTINGS.OFFLINE_MODE', run: () => this.devToggleOfflineMode() });
    }
    return actions;
  }

  private async devToggleOfflineMode(): Promise<void> {
    // Online now means forced offline next, and the other way round.
    await this.network.setForceOffline(this.network.online);
  }

  private restoreUsageMode(): void {
    // Without data there is nothing to compute the mode from, and during a load or a save the
    // rules must not change under it.
    if (this.data && !this.loading && !this.saving) {
      this.usageMode = this.computeUsageMode(this.data);
    }
  }
}
