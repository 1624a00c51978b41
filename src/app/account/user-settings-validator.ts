import { Injectable } from '@angular/core';
import { Validators } from '@angular/forms';
import { UserSettings } from '@core/account/account';
import { EntitySource } from '@core/model';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

/** The form of the preferences that the server keeps for a user. What it doesn't edit is left out of it. */
@Injectable({ providedIn: 'root' })
export class UserSettingsValidatorService extends AppValidatorService<EntitySource<UserSettings>> {
  override getFormGroupConfig(settings?: EntitySource<UserSettings> | null): FormGroupConfig {
    return {
      locale: [settings?.locale ?? null, Validators.required],
      latLongFormat: [settings?.latLongFormat ?? null, Validators.required],
    };
  }
}
