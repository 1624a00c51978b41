/*
 * Edits one sale in a form that can be optional, can hide its vessel and can show one date instead
 * of two. The constructor builds the controls, and ngOnInit adapts their rules to the inputs,
 * which aren't known before. A page reads `valid` and `empty` together: an optional sale passes
 * while it is empty and holds no error. Values that come in are completed by choicesOf before the
 * base form takes them.
 */
import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { addIcons } from 'ionicons';
import { boat, card, location } from 'ionicons/icons';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNotNilOrBlank } from '@core/functions';
import { EntitySource, ReferentialUtils } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { registerVesselField } from '@referential/form/vessel-field';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { choicesOf, Sale } from '@trip/model/sale';
import { SaleValidatorService } from '@trip/validators/sale-validator.service';

/** Where, when and how a catch was sold. A sale that isn't required is valid while nothing is filled in. */
@Component({
  selector: 'form-sale',
  templateUrl: './sale.form.html',
  imports: [SharedModule],
  host: { '[class.hidden]': '!shown' },
})
export class SaleForm extends AppForm<EntitySource<Sale>> implements OnInit {
  @Input() shown = true;
  @Input({ transform: booleanAttribute }) required = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input({ transform: booleanAttribute }) showVessel = true;
  /** False: one date, beside the place. */
  @Input({ transform: booleanAttribute }) showEndDateTime = true;
  @Input({ transform: booleanAttribute }) showComment = true;

  private readonly validators = inject(SaleValidatorService);
  private readonly referentials = inject(ReferentialRefService);
  private readonly vessels = inject(VesselSnapshotService);

  constructor() {
    // Injected here a second time, because the field `validators` is set only after super has
    // returned.
    super(inject(SaleValidatorService).getFormGroup());
    addIcons({ boat, card, location });
  }

  override get empty(): boolean {
    const { saleLocation, startDateTime, endDateTime, saleType, comments } =
      this.form.getRawValue();
    // The vessel doesn't count: a sale that has nothing but a vessel is still empty.
    return (
      [saleLocation, saleType].every(ReferentialUtils.isEmpty) &&
      ![startDateTime, endDateTime, comments].some(isNotNilOrBlank)
    );
  }

  /** A text that names nothing, or half a date, is no sale, but the user has meant one. */
  override get valid(): boolean {
    return super.valid || (!this.required && this.empty && !this.invalid);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.validators.updateFormGroup(this.form, { required: this.required });
    if (this.showVessel) {
      const portAttributes = this.settings.getFieldDisplayAttributes('location');
      registerVesselField(this, this.vessels, portAttributes);
    } else {
      // A vessel that isn't shown couldn't be corrected by the user, so it must not hold the form
      // back. Clearing the validators leaves the old status in place until the control is
      // validated again, and that is done without an event, as no value has changed.
      this.form.controls['vesselSnapshot'].clearValidators();
      this.form.controls['vesselSnapshot'].updateValueAndValidity({ emitEvent: false });
    }
    this.registerAutocompleteField('location', {
      service: this.referentials,
      filter: { entityName: 'Location', levelId: LocationLevelIds.PORT },
    });
    this.registerAutocompleteField('saleType', {
      service: this.referentials,
      attributes: ['name'],
      filter: { entityName: 'SaleType' },
    });
  }

  override setValue(
    sale: EntitySource<Sale> | null | undefined,
    options?: FormUpdateOptions,
  ): void | Promise<void> {
    // The result of choicesOf comes last in the copy, so it wins over fields of the same name in
    // the sale. The sale itself isn't changed, and null or undefined goes on as it is.
    return super.setValue(sale && { ...sale, ...choicesOf(sale) }, options);
  }
}
