import { inject, Injectable } from '@angular/core';
import { AbstractControlOptions, FormGroup } from '@angular/forms';
import { isNil } from '@core/functions';
import { DataEntity } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

export interface DataEntityValidatorOptions {
  /** At sea, less has to be filled in. By default as the device is set. */
  isOnFieldMode?: boolean;
}

/** Builds the form group that all collected records have in common. Services of richer records add their controls. */
@Injectable({ providedIn: 'root' })
export class DataEntityValidatorService<
  T extends DataEntity = DataEntity,
  O extends DataEntityValidatorOptions = DataEntityValidatorOptions,
> extends AppValidatorService<T> {
  protected readonly settings = inject(LocalSettingsService, { optional: true });

  override getFormGroup(data?: T | null, options?: O): FormGroup {
    const all = this.fillDefaultOptions(options);
    return this.formBuilder.group(
      this.getFormGroupConfig(data, all),
      this.getFormGroupOptions(data, all),
    );
  }

  override getFormGroupConfig(data?: T | null, _options?: O): FormGroupConfig {
    return {
      id: [isNil(data?.id) ? null : Number(data.id)],
      updateDate: [data?.updateDate ?? null],
      controlDate: [data?.controlDate ?? null],
      qualificationDate: [data?.qualificationDate ?? null],
      qualificationComments: [data?.qualificationComments ?? null],
      recorderDepartment: [data?.recorderDepartment ?? null, SharedValidators.entity],
    };
  }

  /** Checks of the group as a whole. */
  getFormGroupOptions(_data?: T | null, _options?: O): AbstractControlOptions | null {
    return null;
  }

  /** Adapts a group that is in use to other options. */
  updateFormGroup(_form: FormGroup, _options?: O): void {
    console.warn(`${this.constructor.name}.updateFormGroup() is not implemented`);
  }

  protected fillDefaultOptions(options?: O): O {
    return {
      ...options,
      isOnFieldMode: options?.isOnFieldMode ?? this.settings?.isOnFieldMode() ?? false,
    } as O;
  }
}
