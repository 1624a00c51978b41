/*
 * Edits a single sample in the form group of the validator service, on top of the generic form for
 * measured values. The inputs say which fields are shown, and the base asks `isAsked` which
 * measures fit the sample. The form hands itself over as the context of the taxon suggestions, so
 * a search reads the program and the commercial species of that moment. On init it registers both
 * autocomplete fields and follows the commercial species.
 */
import { booleanAttribute, Component, inject, Input, OnInit, viewChild } from '@angular/core';
import { addIcons } from 'ionicons';
import { pricetag } from 'ionicons/icons';
import { selectOnClick } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { UsageMode } from '@core/settings/local-settings';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmQvFormField } from '@data/measurement/pmfm-qv.field';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { SharedModule } from '@shared/shared.module';
import { Sample } from '@trip/model/sample';
import { SampleValidatorService } from '@trip/validators/sample-validator.service';
import { SampledTaxaContext, sampledTaxaFields } from './sampled-taxa-fields';

/** One sample: what it is taken from, and what is measured on it. */
@Component({
  selector: 'app-sample-form',
  templateUrl: './sample.form.html',
  imports: [PmfmFormField, PmfmQvFormField, SharedModule],
})
export class SampleForm
  extends MeasurementValuesForm<Sample>
  implements OnInit, SampledTaxaContext
{
  @Input() i18nPrefix = 'TRIP.SAMPLE.TABLE.';
  @Input({ transform: booleanAttribute }) mobile = this.settings.mobile;
  @Input() usageMode?: UsageMode;
  @Input({ transform: booleanAttribute }) showLabel = true;
  @Input({ transform: booleanAttribute }) showSampleDate = true;
  @Input({ transform: booleanAttribute }) showTaxonGroup = true;
  @Input({ transform: booleanAttribute }) showTaxonName = true;
  @Input({ transform: booleanAttribute }) canEditTaxonName = true;
  @Input({ transform: booleanAttribute }) showComment = true;
  @Input({ transform: booleanAttribute }) showError = true;
  /** Of each qualitative value on a phone; the others wait behind a toggle. */
  @Input() maxVisibleButtons?: number;

  protected focusFieldName?: 'label' | 'taxonGroup' | 'taxonName';
  protected readonly selectInputContent = selectOnClick;
  private readonly taxonNameField = viewChild<MatAutocompleteField>('taxonNameField');
  /**
   * Injects a service, so it has to be made in an initializer or the constructor. It only keeps
   * `this` and reads the getters when a search runs, so the inputs may come later.
   */
  private readonly taxaFields = sampledTaxaFields(this);

  constructor() {
    super(inject(SampleValidatorService).getFormGroup());
    this.acquisitionLevel = AcquisitionLevelCodes.SAMPLE;
    this.enable();
    addIcons({ pricetag });
  }

  get showsTaxonGroup(): boolean {
    return this.showTaxonGroup;
  }
  get taxonGroup(): Sample['taxonGroup'] {
    return this.form.controls['taxonGroup'].value;
  }

  protected get shownFields(): DenormalizedPmfmStrategy[] {
    return this.askedPmfms.filter(({ hidden }) => !hidden);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { mobile } = this;
    // Done on init because `mobile` is an input, whose bound value isn't there yet in the
    // constructor.
    this.registerAutocompleteField('taxonGroup', { ...this.taxaFields.taxonGroup, mobile });
    this.registerAutocompleteField('taxonName', { ...this.taxaFields.taxonName, mobile });
    if (!mobile) this.focusFieldName = this.findFirstField();
    // A phone lists all names of the group.
    this.follow(this.form.controls['taxonGroup'].valueChanges, () => {
      if (mobile && this.showTaxonGroup) this.taxonNameField()?.reloadItems();
    });
  }

  /**
   * A measure limited to commercial species 3 is left out for a sample of species 4, and comes
   * back once the sample is given species 3.
   */
  protected override isAsked(pmfm: DenormalizedPmfmStrategy, sample: Sample): boolean {
    return isMeasuredOn(pmfm, sample);
  }

  /**
   * The first one shown, in the order label, commercial species, scientific name; undefined when
   * all three are hidden.
   */
  private findFirstField() {
    if (this.showLabel) return 'label';
    if (this.showTaxonGroup) return 'taxonGroup';
    return this.showTaxonName ? 'taxonName' : undefined;
  }
}
