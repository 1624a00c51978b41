import { inject, Injectable } from '@angular/core';
import { filter, map } from 'rxjs';
import { ConfigService } from '@core/config/config.service';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { AppFormUtils } from '@core/form/app-form-utils';
import { isNotNilOrBlank, messageOf } from '@core/functions';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { VesselForm } from './vessel.form';

/** For modals with a form in which a vessel is created. */
@Injectable({ providedIn: 'root' })
export class NewVesselService {
  /** The status that the configuration gives to new vessels. */
  readonly defaultStatus$ = inject(ConfigService).config.pipe(
    map(({ properties }) => properties[CoreConfigOptions.VESSEL_DEFAULT_STATUS.key]),
    filter(isNotNilOrBlank),
    map(Number),
  );

  private readonly vessels = inject(VesselService);

  /** Nothing when the vessel is invalid or refused: the form then says why. A saved one leaves the form disabled. */
  async save(form: VesselForm): Promise<Vessel | undefined> {
    console.debug('[vessel] Saving new vessel...');
    if (form.disabled) return undefined;
    form.error = null;
    await AppFormUtils.waitWhilePending(form);
    if (!form.valid) {
      form.showErrors();
      AppFormUtils.logFormErrors(form.form, '[vessel] ');
      return undefined;
    }
    const vessel = Vessel.fromObject({ ...form.value });
    form.disable();
    try {
      return await this.vessels.save(vessel);
    } catch (error) {
      form.error = messageOf(error);
      form.enable();
      return undefined;
    }
  }
}
