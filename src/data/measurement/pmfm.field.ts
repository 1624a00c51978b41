import {
  booleanAttribute,
  Component,
  computed,
  forwardRef,
  input,
  output,
  viewChild,
} from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { LatLongFormat } from '@core/config/environment';
import { FormFieldDefinition, FormFieldType } from '@core/form/form-field-definition';
import { fieldAccessor, fieldValidator } from '@shared/fields/field.base';
import { AppFormField } from '@shared/fields/form-field';
import { SharedModule } from '@shared/shared.module';
import { PmfmFieldBase } from './pmfm-field.base';
import { PmfmKind, pmfmKind } from '@referential/model/pmfm-kind';
import { PmfmQvFormField } from './pmfm-qv.field';

const FORM_FIELD_KINDS: readonly (PmfmKind | undefined)[] = [
  'integer',
  'double',
  'string',
  'boolean',
  'date',
  'dateTime',
] satisfies FormFieldType[];

/** The field of one measured value, whatever its PMFM measures. */
@Component({
  selector: 'app-pmfm-field',
  imports: [PmfmQvFormField, SharedModule],
  providers: [
    fieldAccessor(forwardRef(() => PmfmFormField)),
    fieldValidator(forwardRef(() => PmfmFormField)),
  ],
  host: { '[hidden]': 'hidden()' },
  templateUrl: './pmfm.field.html',
  styleUrl: '../../shared/fields/fields.scss',
})
export class PmfmFormField extends PmfmFieldBase {
  /** Nothing is shown, and the value stays in the form. */
  readonly hidden = input(false, { transform: booleanAttribute });
  /** For a release of Enter that the editor doesn't let pass by itself. */
  readonly onKeyupEnter = output<Event>({ alias: 'keyup.enter' });

  protected readonly kind = computed(() => pmfmKind(this.quantity()));
  /** What the general field needs to know, when it is the one to draw. */
  protected readonly definition = computed(() => this.define());
  private readonly formField = viewChild(AppFormField);

  /** The user may change it while the field stands. */
  protected get latLongFormat(): LatLongFormat {
    return this.injector.get(AccountService).latLongFormat;
  }

  override focus(): void {
    const formField = this.formField();
    if (formField) formField.focus();
    else super.focus();
  }

  private define(): FormFieldDefinition | undefined {
    const kind = this.kind();
    if (!FORM_FIELD_KINDS.includes(kind)) return undefined;
    const { id, minValue, maxValue, maximumNumberDecimals } = this.quantity();
    return {
      key: String(id),
      label: '',
      type: kind as FormFieldType,
      minValue,
      maxValue,
      maximumNumberDecimals,
    };
  }
}
