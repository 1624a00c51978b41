/*
 * Connects the form of a product to the general entity editor, which loads, saves and deletes
 * through the small adapter at the end. After each load or save, the page has the form read the
 * columns of the product's sheets and rebuilds the link that leads back to its data. It also
 * decides who may edit, holds back a save while offline, and opens the map on the first stratum.
 */
import { Component, inject, ViewChild } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { addIcons } from 'ionicons';
import { earth } from 'ionicons/icons';
import { EMPTY } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { FormUpdateOptions } from '@core/form/child-form';
import { escapeHtmlParameters, isNil } from '@core/functions';
import { EntitySource, ReferentialUtils } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EditorDataService } from '@core/services/data-service';
import { AggregationType } from '@extraction/model/aggregation-type';
import { AggregationService } from '@extraction/services/aggregation.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { AppEntityEditor } from '@shared/editor/entity-editor';
import { ValidatorService } from '@shared/table/validator.service';
import { AggregationTypeValidatorService } from './aggregation-type-validator.service';
import { AggregationTypeForm } from './aggregation-type.form';

/** Edits a product, and leads to its map. */
@Component({
  selector: 'app-aggregation-type-page',
  templateUrl: './aggregation-type.page.html',
  imports: [AggregationTypeForm, EDITOR_IMPORTS],
  providers: [{ provide: ValidatorService, useExisting: AggregationTypeValidatorService }],
  host: { class: 'ion-page' },
})
export class AggregationTypePage extends AppEntityEditor<AggregationType> {
  @ViewChild('typeForm', { static: true }) readonly typeForm!: AggregationTypeForm;

  /** Once the product is gone: the page before may show its data. */
  protected backHref?: string;
  private readonly account = inject(AccountService);
  private readonly network = inject(NetworkService);

  constructor() {
    super(AggregationType, toEditorService(inject(AggregationService)), {
      pathIdAttribute: 'aggregationTypeId',
    });
    // The icon is looked up by name, so addIcons has to register it.
    this.historyIcon = { icon: 'earth' };
    addIcons({ earth });
  }

  get form(): FormGroup {
    return this.typeForm.form;
  }

  /** Products live on the server only. */
  override async save(event?: Event): Promise<boolean> {
    // Only changes are held back: they stay in the form with a message, and the caller gets false.
    // Without changes, the base class decides.
    if (this.dirty && this.network.offline) {
      this.setError({ message: 'ERROR.NETWORK_REQUIRED' });
      return false;
    }
    return super.save(event);
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    // Must follow super.enable: enabling an Angular group enables the controls inside it, the
    // label included.
    if (!this.isNewData) this.form.controls['label'].disable(options);
  }

  /** Shows the first layer, once the changes are saved or given up. */
  async openMap(): Promise<void> {
    if (!(await this.saveIfDirtyAndConfirm())) return;
    // Read after the wait, since a save can have replaced the data. With the strata CT and OP, the
    // map opens on CT; without a stratum there is nothing to show, and the page stays.
    const { category, label, stratum } = this.data ?? {};
    if (!stratum?.length) return;
    const queryParams = { category, label, sheet: stratum[0].sheetName };
    await this.openPage(['/extraction/map'], { queryParams });
  }

  /**
   * An administrator may edit any product. A supervisor may fill in a new one, but once it has an
   * identifier needs the right to write for its recorder department, like everyone else. A saved
   * product without such a department is thus left to administrators.
   */
  canUserWrite(type: AggregationType): boolean {
    const { recorderDepartment } = type;
    return (
      this.account.isAdmin() ||
      (isNil(type.id) && this.account.isSupervisor()) ||
      (ReferentialUtils.isNotEmpty(recorderDepartment) &&
        this.account.canUserWriteDataForDepartment(recorderDepartment))
    );
  }

  protected registerForms(): void {
    this.addChildForm(this.typeForm);
  }

  protected setValue(type: AggregationType): void {
    void this.typeForm.setValue(type.asObject() as unknown as AggregationType);
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<AggregationType>> {
    const type = await super.getJsonValueToSave();
    // A product that left the map would keep its layers: the form doesn't show them any more.
    return this.typeForm.isSpatial ? type : { ...type, stratum: [] };
  }

  protected override async onEntityLoaded(type: AggregationType): Promise<void> {
    await this.typeForm.updateLists(type);
    this.showWayBack(type);
  }

  protected override async onEntitySaved(type: AggregationType): Promise<void> {
    // A new product gets its label during the save, so the link back has to be built again, and
    // its sheets may differ from those read before.
    await this.onEntityLoaded(type);
  }

  protected override async onEntityDeleted(): Promise<void> {
    this.defaultBackHref = '/extraction/data';
    this.backHref = this.defaultBackHref;
  }

  protected async computeTitle(type: AggregationType): Promise<string> {
    if (isNil(type.id)) return this.translate.instant('EXTRACTION.AGGREGATION.NEW.TITLE');
    const { name } = type;
    return this.translate.instant(
      'EXTRACTION.AGGREGATION.EDIT.TITLE',
      escapeHtmlParameters({ name }),
    );
  }

  protected override computePageUrl(id: number | 'new'): unknown[] {
    return ['/extraction/aggregation', id];
  }

  private showWayBack({ label }: AggregationType): void {
    // URLSearchParams encodes the label, so that A&B becomes A%26B and doesn't start another
    // parameter.
    const query = new URLSearchParams({ category: 'PRODUCT', label: label ?? '' });
    this.defaultBackHref = `/extraction/data?${query}`;
  }
}

/**
 * Fits the service to what the editor calls. Deleting goes through deleteAll, which skips a
 * product without an identifier where delete would throw. EMPTY completes at once without a value,
 * so the editor hears of no changes made elsewhere.
 */
function toEditorService(products: AggregationService): EditorDataService<AggregationType> {
  return {
    load: (id, options) => products.load(id, options) as Promise<AggregationType>,
    save: (type) => products.save(type),
    delete: (type) => products.deleteAll([type]),
    listenChanges: () => EMPTY,
  };
}
