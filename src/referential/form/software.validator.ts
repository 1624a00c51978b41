import { Injectable } from '@angular/core';
import { FormArray, FormGroup, Validators } from '@angular/forms';
import { Software } from '@core/config/software';
import { EntityUtils, KeyValue, PropertyMap } from '@core/model';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

const LABEL_MAX_LENGTH = 50;
const NAME_MAX_LENGTH = 100;

/** Builds the form group of a program that works with the server, with one row for each of its options. */
@Injectable({ providedIn: 'root' })
export class SoftwareValidatorService extends AppValidatorService<Software> {
  override getFormGroupConfig(data?: Software | null): FormGroupConfig {
    const { required, maxLength } = Validators;
    return {
      id: [data?.id ?? null],
      label: [data?.label || null, [required, maxLength(LABEL_MAX_LENGTH)]],
      name: [data?.name || null, [required, maxLength(NAME_MAX_LENGTH)]],
      updateDate: [data?.updateDate ?? null],
      creationDate: [data?.creationDate ?? null],
      statusId: [data?.statusId ?? null, required],
      properties: this.getPropertiesArray(data?.properties),
    };
  }

  getPropertiesArray(properties?: PropertyMap | null): FormArray<FormGroup> {
    const options = EntityUtils.getMapAsArray(properties);
    return this.formBuilder.array(options.map((option) => this.getPropertyFormGroup(option)));
  }

  /** Keys come from a list, and values may have any length. */
  getPropertyFormGroup(option?: KeyValue | null): FormGroup {
    return this.formBuilder.group({
      key: [option?.key || null, Validators.required],
      value: [option?.value ?? null, Validators.required],
    });
  }
}
