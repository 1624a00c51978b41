/*
 * Edits a single vessel activity: its measurements and the list of its metiers. The constructor
 * takes the form group from the validator service, hands it to the base class and lets a
 * FormArrayHelper manage the metiers inside that same group, so the helper and metiersForm work on
 * one array. Each setValue first fits the number of metier controls to the activity and then lets
 * the base class fill them in, with one empty control left where there is no metier.
 */
import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormArray, FormControl } from '@angular/forms';
import { addIcons } from 'ionicons';
import { locate } from 'ionicons/icons';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { isNotEmptyArray } from '@core/functions';
import { ReferentialRef, ReferentialUtils } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { METIER_DEFAULT_FILTER, MetierRefService } from '@referential/services/metier-ref.service';
import { SharedModule } from '@shared/shared.module';
import { VesselActivity } from '../model/vessel-activity';
import { VesselActivityValidatorService } from './vessel-activity-validator.service';

/** What one vessel did on one day: only what must be measured has a field, the rest stays as it is. */
@Component({
  selector: 'app-vessel-activity-form',
  templateUrl: './vessel-activity.form.html',
  imports: [PmfmFormField, SharedModule],
})
export class VesselActivityForm extends MeasurementValuesForm<VesselActivity> implements OnInit {
  @Input({ transform: booleanAttribute }) showError = true;

  @Input({ transform: booleanAttribute })
  set readOnly(readOnly: boolean) {
    // Input setters run after the constructor, so a true value here undoes the enable() made
    // there.
    if (readOnly) this.disable();
    else this.enable();
  }

  metierFocusIndex = -1;
  readonly mobile = this.settings.mobile;
  readonly metierFilter = METIER_DEFAULT_FILTER;
  readonly metiersHelper: FormArrayHelper<ReferentialRef>;

  constructor() {
    const validator = inject(VesselActivityValidatorService);
    super(validator.getFormGroup(), {
      mapPmfms: (pmfms) => pmfms.filter(({ required }) => required),
    });
    this.acquisitionLevel = AcquisitionLevelCodes.LANDING;
    this.metiersHelper = new FormArrayHelper<ReferentialRef>(
      this.metiersForm,
      (metier) => validator.getMetierFormControl(metier),
      ReferentialUtils.equals,
      ReferentialUtils.isEmpty,
    );
    this.metiersHelper.resize(1);
    this.enable();
    const metier = this.registerAutocompleteField('metier', {
      service: inject(MetierRefService),
      mobile: this.mobile,
    });
    metier.columnSizes = metier.attributes.map((name) => (name === 'label' ? 3 : undefined));
    addIcons({ locate });
  }

  get metiersForm(): FormArray<FormControl<ReferentialRef | null>> {
    return this.form.controls['metiers'] as FormArray;
  }

  override setValue(
    activity: VesselActivity | null | undefined,
    options?: FormUpdateOptions,
  ): void {
    // The controls must exist before the values arrive: three metiers need three controls, while a
    // null activity or an empty list gives max(1, 0) = 1.
    this.metiersHelper.resize(Math.max(1, activity?.metiers.length ?? 0));
    super.setValue(activity, options);
    // The control that is kept may still hold a metier of the former activity, so it is emptied,
    // without telling listeners.
    if (!isNotEmptyArray(activity?.metiers)) this.metiersForm.reset([null], { emitEvent: false });
  }

  addMetier(): void {
    this.metiersHelper.add();
    // With one metier before, the size is now 2 and the index becomes 1; on mobile it is left as
    // it is.
    if (!this.mobile) this.metierFocusIndex = this.metiersHelper.size() - 1;
  }

  removeMetier(index: number): void {
    this.metiersHelper.removeAt(index);
  }
}
