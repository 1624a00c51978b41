import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormGroup, ValidationErrors } from '@angular/forms';
import { Platform } from '@ionic/angular';
import { Observable } from 'rxjs';
import { SuggestFn } from '@core/form/autocomplete-field-config';
import { isNotNil, messageOf } from '@core/functions';
import { EntitySource, EntityUtils, ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { Metier } from '@referential/model/metier';
import {
  METIER_DEFAULT_FILTER,
  MetierFilter,
  MetierRefService,
} from '@referential/services/metier-ref.service';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { OperationGroup } from '@trip/model/operation-group';
import { PhysicalGear } from '@trip/model/physical-gear';
import { ConfirmOutsideDirective } from '../confirm-outside.directive';
import { OperationGroupValidatorService } from './operation-group-validator.service';

type Row = TableElement<OperationGroup>;

/** What the columns are sorted by that follow from the metier. */
const SORT_PATHS: Record<string, string> = {
  physicalGear: 'physicalGear.gear.label',
  targetSpecies: 'metier.taxonGroup.label',
};

/** The effort of a landed trip: a row for each metier, which brings its gear and target species along. */
@Component({
  selector: 'app-operation-group-table',
  templateUrl: './operation-group.table.html',
  imports: [ConfirmOutsideDirective, PmfmColumnComponent, TABLE_IMPORTS],
})
export class OperationGroupTable
  extends InMemoryMeasurementsTable<OperationGroup>
  implements OnInit
{
  /** Those of the trip. */
  @Input() $metiers?: Observable<ReferentialRef[] | null | undefined>;
  /** Where the program doesn't ask for those of the trip, an effort can have any. */
  @Input({ transform: booleanAttribute }) anyMetier = false;

  protected readonly newRowId = NEW_ROW_ID;
  protected readonly suggestMetiers: SuggestFn<Metier, MetierFilter> = (value, filter) =>
    this.metiers.suggest(value, { ...METIER_DEFAULT_FILTER, ...filter });
  protected gearAttributes!: string[];
  private lastNumber = 0;
  private readonly metiers = inject(MetierRefService);

  constructor() {
    const mobile = inject(Platform).is('mobile');
    super(
      OperationGroup,
      new InMemoryEntitiesService(OperationGroup, {
        onSort: (groups, sortBy, direction) =>
          EntityUtils.sort(
            groups,
            !sortBy || sortBy === 'id' ? 'rankOrderOnPeriod' : sortBy,
            direction,
          ),
      }),
      inject(OperationGroupValidatorService),
      {
        reservedStartColumns: ['metier', 'physicalGear', 'targetSpecies'],
        reservedEndColumns: mobile ? [] : ['comments'],
        // There is no room for them on a phone; their values stay.
        mapPmfms: (pmfms) => (mobile ? [] : pmfms),
      },
    );
    this.i18nColumnPrefix = 'TRIP.OPERATION.LIST.';
    this.inlineEdition = true;
    this.confirmBeforeDelete = true;
    this.acquisitionLevel = AcquisitionLevelCodes.OPERATION;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // On a phone, codes leave room for the target species.
    const gearAttributes = this.settings.getFieldDisplayAttributes('gear');
    this.gearAttributes = this.mobile ? gearAttributes.slice(0, 1) : gearAttributes;
    const attributes = this.settings.getFieldDisplayAttributes('metier');
    this.registerAutocompleteField('metier', {
      items: this.$metiers as Observable<ReferentialRef[]>,
      attributes,
      columnSizes: attributes.map((path) => (path === 'label' ? 3 : undefined)),
      showAllOnFocus: true,
      class: 'min-width-large',
    });
    this.follow(this.onStartEditingRow, (row) => this.followMetier(row));
    this.follow(
      this.onConfirmEditCreateRow,
      () => (this.lastNumber = this.getNextRankOrderOnPeriod() - 1),
    );
  }

  override setValue(groups: OperationGroup[] | null | undefined): void {
    this.lastNumber = 0;
    super.setValue(groups);
  }

  override get sortActive(): string | undefined {
    const column = super.sortActive;
    return column && (SORT_PATHS[column] ?? column);
  }

  override async onNewEntity(group: OperationGroup): Promise<void> {
    await super.onNewEntity(group);
    group.rankOrderOnPeriod ??= this.getNextRankOrderOnPeriod();
  }

  /** Not that of an effort that is gone: what was caught may still name it. */
  getNextRankOrderOnPeriod(): number {
    const ofRows = this.dataSource!.rows.map((row) => this.fieldOf(row, 'rankOrderOnPeriod'));
    const ofValue = (this.value ?? []).map(({ rankOrderOnPeriod }) => rankOrderOnPeriod);
    return Math.max(this.lastNumber, ...[...ofRows, ...ofValue].filter(isNotNil)) + 1;
  }

  /** `row.currentData` would build the value of the whole form again for each cell. */
  protected fieldOf<K extends keyof OperationGroup>({ validator }: Row, field: K) {
    return validator?.controls[field]?.value as OperationGroup[K];
  }

  /** A row can't be confirmed before it has the gear of the metier that was chosen last. */
  private followMetier({ validator }: Row): void {
    if (!validator) return;
    const { metier, physicalGear } = validator.controls;
    let settled: Metier | undefined = physicalGear.value ? metier.value : undefined;
    metier.setAsyncValidators(async (): Promise<ValidationErrors | null> => {
      const { id, taxonGroup } = metier.value;
      if (id === settled?.id) {
        // Chosen again, it comes from the list of the trip, which has its name alone.
        if (settled?.taxonGroup && !taxonGroup) metier.setValue(settled);
        return null;
      }
      try {
        const loaded = await this.metiers.load(id);
        if (!loaded?.gear) throw new Error('ERROR.LOAD_DATA_ERROR');
        if (metier.value?.id !== id) return null;
        settled = loaded;
        this.takeGear(validator, loaded);
        return null;
      } catch (error) {
        return { msg: this.translate.instant(messageOf(error)) };
      } finally {
        this.markForCheck();
      }
    });
  }

  private takeGear({ controls }: FormGroup, metier: Metier): void {
    const { physicalGear, rankOrderOnPeriod } = controls;
    if (physicalGear.value?.gear?.id !== metier.gear!.id) {
      const gear = { gear: metier.gear, rankOrder: rankOrderOnPeriod.value };
      physicalGear.setValue(PhysicalGear.fromObject(gear as EntitySource<PhysicalGear>));
    }
    controls['metier'].setValue(metier);
  }
}
