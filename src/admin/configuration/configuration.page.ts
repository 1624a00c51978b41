/*
 * Edits the one configuration and keeps its partners in two places that must agree: the signal for
 * display, and the text of an option in the form. setValue fills both from the loaded data,
 * removePartnerAt takes a partner out of both, and getJsonValueToSave adds the signal's list to
 * what the base class gives. Removing a partner only marks the page as changed; the saving is left
 * to the base class.
 */
import { Component, inject, signal } from '@angular/core';
import { addIcons } from 'ionicons';
import { informationCircle, notifications, statsChart } from 'ionicons/icons';
import { UserEventsTable } from '@admin/user-events/user-events.table';
import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions, EXTRA_CONFIG_OPTIONS } from '@core/config/core-config-options';
import { isNil, isString } from '@core/functions';
import { Department, EntitySource } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import { AbstractSoftwarePage } from '@referential/form/abstract-software.page';
import { ReferentialForm } from '@referential/form/referential.form';
import { SoftwareValidatorService } from '@referential/form/software.validator';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { ConfigurationDataService } from './configuration-data.service';
import { withoutPartner } from './partners-option';
import { ServerCacheComponent } from './server-cache.component';

/** Edits the options by which the whole installation runs, and shows what users and the server report. */
@Component({
  selector: 'app-configuration-page',
  templateUrl: './configuration.page.html',
  styleUrl: './configuration.page.scss',
  imports: [EDITOR_IMPORTS, ReferentialForm, ServerCacheComponent, UserEventsTable],
  host: { class: 'ion-page' },
})
export class ConfigurationPage extends AbstractSoftwarePage<Configuration> {
  /** Those whose logos the home page shows. */
  readonly partners = signal<Department[]>([]);

  constructor() {
    super(
      Configuration,
      inject(ConfigurationDataService),
      inject(SoftwareValidatorService),
      inject(EXTRA_CONFIG_OPTIONS, { optional: true }),
      { tabCount: 3, autoUpdateRoute: false, autoOpenNextTab: false },
    );
    addIcons({ informationCircle, notifications, statsChart });
  }

  get config(): Configuration | null {
    return this.data;
  }

  /** The page's address has no number. */
  override load(id?: number | null, options?: DataServiceOptions): Promise<void> {
    // The data service ignores the number, so a missing one can go on as 0.
    return super.load(id ?? 0, options);
  }

  /** Takes a partner off the home page, once the configuration is saved. */
  removePartnerAt(index: number): void {
    const partner = this.partners()[index];
    if (!partner) return;
    const { key } = CoreConfigOptions.HOME_PARTNERS_DEPARTMENTS;
    // Without such a row this is -1, which finds no option either, and the removal ends with the
    // error below.
    const row = this.optionsForm.fieldForms.findIndex(({ controls }) => controls.key.value === key);
    const option = this.optionsForm.fieldForms[row]?.controls.value;
    // For partner 7, '["department:7","department:70"]' gives '["department:70"]', and
    // '["department:7"]' gives null. Undefined means that the text doesn't name the partner: then
    // neither the form nor the signal may change, or they would disagree.
    const others = isString(option?.value) ? withoutPartner(option.value, partner.id) : undefined;
    if (others === undefined) {
      this.setError('CONFIGURATION.ERROR.PARTNER_NOT_IN_OPTION');
      void this.scrollToTop();
      return;
    }
    // Null means that this was the last partner: the whole option goes, instead of staying as an
    // empty list.
    if (others === null) this.removePropertyAt(row);
    else option.setValue(others);
    this.partners.update((partners) => partners.filter((other) => other !== partner));
    this.error = null;
    this.markAsDirty();
  }

  protected override setValue(data: Configuration): void {
    // Comes before super.setValue, so that the base class already gets the list as a text. It
    // changes the properties of the given data in place.
    writePartnersAsText(data);
    this.partners.set(data.partners ?? []);
    super.setValue(data);
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<Configuration>> {
    return { ...(await super.getJsonValueToSave()), partners: this.partners() };
  }

  /** The menu leads here: the home page doesn't. */
  protected override async addToPageHistory(): Promise<void> {}
}

/** Servers may keep the list itself, which the field for texts would garble. */
function writePartnersAsText({ properties }: Configuration): void {
  const { key } = CoreConfigOptions.HOME_PARTNERS_DEPARTMENTS;
  const value: unknown = properties[key];
  // A list such as [{ id: 7 }] becomes '[{"id":7}]', which withoutPartner can read. A text stays
  // as it is, since it would otherwise be quoted a second time.
  if (!isNil(value) && !isString(value)) properties[key] = JSON.stringify(value);
}
