/*
 * Lets the user pick vessels on one of three tabs: landings, the register, or the form of a new
 * vessel. `selectedTabIndex` decides which source counts, so a selection left behind on another
 * tab is ignored. `close` takes the selected rows as snapshots or saves the form first, and
 * dismisses the modal only with at least one vessel. The form gets its default status on init, and
 * the landings are requested once the view stands.
 */
import { SelectionModel } from '@angular/cdk/collections';
import {
  AfterViewInit,
  booleanAttribute,
  Component,
  DestroyRef,
  inject,
  Input,
  OnInit,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { Dayjs } from 'dayjs';
import { addIcons } from 'ionicons';
import { add, search, time } from 'ionicons/icons';
import { map } from 'rxjs';
import { isNotNil } from '@core/functions';
import { StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { LandingFilter } from '@trip/model/landing-filter';
import { NewVesselService } from '@vessel/form/new-vessel.service';
import { VesselForm } from '@vessel/form/vessel.form';
import { VesselsTable } from '@vessel/list/vessels.table';
import { VesselFilter } from '@vessel/model/vessel-filter';
import { LandingsTable } from './landings.table';
import { VesselSearchForm } from './vessel-search.form';

const TABS = { landings: 0, vessels: 1, newVessel: 2 };

/** Asks for the vessel of a new landing. Its result is a list of `VesselSnapshot`, or nothing when the user cancels. */
@Component({
  selector: 'app-select-vessel-modal',
  templateUrl: './select-vessel.modal.html',
  imports: [
    LandingsTable,
    SharedModule,
    TabLabelComponent,
    VesselForm,
    VesselSearchForm,
    VesselsTable,
  ],
})
export class SelectVesselModal extends EditModal implements OnInit, AfterViewInit {
  /** Chooses the recent landings whose vessels are offered first. */
  @Input() landingFilter: LandingFilter = {};
  /** Chooses the vessels of the register that can be found. */
  @Input() vesselFilter: VesselFilter = {};
  /** The date of the visit: a new vessel is known from then on. */
  @Input() visitDate?: Dayjs;
  @Input({ transform: booleanAttribute }) allowMultiple = false;
  @Input({ transform: booleanAttribute }) allowAddNewVessel = true;
  @Input({ transform: booleanAttribute }) showVesselTypeColumn = false;

  selectedTabIndex = TABS.landings;
  readonly landingsTable = viewChild.required(LandingsTable);
  /**
   * Can be undefined, so its readers treat a missing table as idle and without selection.
   */
  readonly vesselsTable = viewChild(VesselsTable);
  protected readonly edited = viewChild.required(VesselForm);

  /** The register is on the server. */
  protected readonly offline: () => boolean;
  /** A phone's keyboard would hide the list. */
  protected readonly showsFilter = !inject(PlatformService).mobile;
  private readonly newVessels = inject(NewVesselService);
  private readonly destroyRef = inject(DestroyRef);

  constructor() {
    super();
    const network = inject(NetworkService);
    // The event only triggers a new look at `network.offline`; before the first one, the initial
    // value holds.
    this.offline = toSignal(network.onNetworkStatusChanges.pipe(map(() => network.offline)), {
      initialValue: network.offline,
    });
    addIcons({ add, search, time });
  }

  get isNewVessel(): boolean {
    return this.selectedTabIndex === TABS.newVessel;
  }

  protected get isBusy(): boolean {
    if (this.isNewVessel) return this.loading();
    const isOnLandings = this.selectedTabIndex === TABS.landings;
    return (isOnLandings ? this.landingsTable() : this.vesselsTable())?.loading ?? false;
  }

  /**
   * On the form's tab this is true even while the form is incomplete: saving is what brings its
   * errors up.
   */
  get canValidate(): boolean {
    return this.isNewVessel || this.hasSelection();
  }

  ngOnInit(): void {
    // A required query throws when it finds nothing, and on init it finds no child inside a
    // conditional block. The form therefore has to stand in the template unconditionally.
    const form = this.edited();
    form.enable();
    // Unless the configuration says otherwise, it stays provisional until someone has checked it.
    form.defaultStatus = StatusIds.TEMPORARY;
    // Decided once, on opening: offline, the provisional status stays and can't be changed, and
    // the configured one is not asked for.
    if (this.offline()) {
      form.canEditStatus = false;
      return;
    }
    this.newVessels.defaultStatus$
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((status) => (form.defaultStatus = status));
  }

  ngAfterViewInit(): void {
    // `LandingsTable` does not load by itself, so it stays empty until a filter is set that emits.
    void this.landingsTable().setFilter(this.landingFilter, { emitEvent: true });
  }

  hasSelection(): boolean {
    // Where one vessel is wanted, two selected rows count as no valid choice, just like none.
    const { length } = this.selectedVessels;
    return this.allowMultiple ? length > 0 : length === 1;
  }

  /** A single vessel is chosen by one tap. */
  async selectRow<R>(selection: SelectionModel<R>, row: R): Promise<void> {
    // Clearing first replaces an earlier choice; `close` then reads the selection again, so it has
    // to belong to the table of the current tab.
    if (!this.allowMultiple) selection.clear();
    selection.select(row);
    if (!this.allowMultiple) await this.close();
  }

  /** False: the modal stays open. */
  async close(_event?: Event): Promise<boolean> {
    const vessels = this.isNewVessel ? await this.createVessels() : this.selectedVessels;
    return vessels.length > 0 && this.closeWith(vessels);
  }

  protected closeWith(vessels: VesselSnapshot[]): Promise<boolean> {
    return this.modalCtrl.dismiss(vessels);
  }

  private get selectedVessels(): VesselSnapshot[] {
    const vessels =
      this.selectedTabIndex === TABS.landings
        ? this.landingsTable().selection.selected.map(({ currentData }) =>
            VesselSnapshot.fromObject(currentData.vesselSnapshot),
          )
        : this.vesselsTable()?.selection.selected.map(({ currentData }) =>
            VesselSnapshot.fromVessel(currentData),
          );
    // Landings or vessels that give no snapshot are dropped, and a missing table gives an empty
    // list.
    return vessels?.filter(isNotNil) ?? [];
  }

  /** None when the form has told what is wrong. */
  private async createVessels(): Promise<VesselSnapshot[]> {
    this.loading.set(true);
    try {
      // When nothing was saved, the empty list makes `close` return false, and the user can
      // correct the form.
      const vessel = VesselSnapshot.fromVessel(await this.newVessels.save(this.edited()));
      return vessel ? [vessel] : [];
    } finally {
      // Also after a save that throws, or `isBusy` would stay true on this tab.
      this.loading.set(false);
    }
  }
}
