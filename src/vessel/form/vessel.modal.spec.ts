/*
 * Runs the modal with its real form, validators and saving service, while the vessel service, the
 * configuration, the network and other surroundings are stubs. `open` builds a fresh modal for
 * each case and returns it with the form inside it. The cases cover the default dates and status,
 * a single save, cancelling and a failed save. The `save` and `dismiss` mocks are shared by all
 * cases, so their calls are cleared after each one.
 */
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { ENVIRONMENT } from '@core/config/environment';
import { Alerts } from '@core/messages/alerts';
import { StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { VesselForm } from './vessel.form';
import { VesselModal } from './vessel.modal';

describe('VesselModal', () => {
  // Returns the vessel it was given, so a successful save hands that same object to `dismiss`.
  const save = vi.fn(async (vessel: Vessel) => vessel);
  const dismiss = vi.fn(async () => true);
  const port = { id: 3, label: 'PORT', name: 'Port' };
  // Fills every required control except `statusId`, which has to come from the default status.
  const typed = {
    vesselType: { id: 1, label: 'BOAT' },
    registration: { registrationCode: 'F1', registrationLocation: port, startDate: '2026-01-01' },
    features: {
      exteriorMarking: 'M1',
      name: 'Wave',
      basePortLocation: port,
      startDate: '2026-01-01',
    },
  };

  // `configured` is text, as the service converts the property with `Number`; left out, the
  // configuration names no default status.
  function open(inputs: Partial<VesselModal>, configured?: string, offline = false) {
    const properties = { [CoreConfigOptions.VESSEL_DEFAULT_STATUS.key]: configured };
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: AccountService, useValue: { isAdmin: () => false } },
        { provide: ConfigService, useValue: { config: new BehaviorSubject({ properties }) } },
        { provide: LocalSettingsService, useValue: { getFieldDisplayAttributes: () => ['label'] } },
        { provide: ModalController, useValue: { dismiss } },
        { provide: NetworkService, useValue: { offline } },
        { provide: PlatformService, useValue: { mobile: false } },
        { provide: ReferentialRefService, useValue: { suggest: async () => [] } },
        { provide: VesselService, useValue: { save } },
      ],
    });
    const fixture = TestBed.createComponent(VesselModal);
    // Has to come before the first `detectChanges`, which runs `ngOnInit`, where the modal reads
    // its default status.
    Object.assign(fixture.componentInstance, inputs);
    fixture.detectChanges();
    const { componentInstance } = fixture.debugElement.query(
      (node) => node.componentInstance instanceof VesselForm,
    );
    return { modal: fixture.componentInstance, form: componentInstance as VesselForm, fixture };
  }

  // Clears the recorded calls but keeps the implementations of `save` and `dismiss`.
  afterEach(() => vi.clearAllMocks());

  it('dates a vessel to the day on which it was first seen', () => {
    // Martinique is at UTC-4, so midnight UTC on 5 May is still 20:00 on 4 May there. In a zone at
    // or ahead of UTC the day would not change, and the case would prove nothing.
    vi.stubEnv('TZ', 'America/Martinique');
    const { form } = open({ firstSeen: '2026-05-05T00:00:00.000Z' });
    const startDate = '2026-05-04T00:00:00.000Z';
    expect(form.value).toMatchObject({ features: { startDate }, registration: { startDate } });
    vi.unstubAllEnvs();
  });

  // Each row gives a title, the modal's inputs, the configured status, the expected status and
  // whether it is shown. In the first and last rows '1' is configured but 2 is expected: the host,
  // or the missing network, wins. '0' has to arrive as 0 and not be taken for a missing value.
  it.each([
    [
      'that of its host',
      { defaultStatus: StatusIds.TEMPORARY, canEditStatus: false },
      '1',
      2,
      false,
    ],
    ['that of the configuration, 0 too', {}, '0', 0, true],
    ['none', {}, undefined, null, true],
    ['that of the device, without network', {}, '1', 2, false],
  ])('offers a default status: %s', (name, inputs, configured, status, isShown) => {
    // The title also switches the network off, so rewording the end of the last one changes what
    // it tests.
    const { form } = open(inputs, configured, name.endsWith('without network'));
    expect(form.form.value.statusId).toBe(status);
    expect(form.canEditStatus).toBe(isShown);
  });

  it('saves once, however often it is asked, and closes with the vessel', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { modal, form } = open({ defaultStatus: StatusIds.ENABLE });
    // The required fields are still empty, so the attempt ends at validation and never reaches
    // `save`.
    await modal.onSave();
    expect(save).not.toHaveBeenCalled();
    form.form.patchValue(typed);
    // Both calls start before either has finished. The first sets `loading` before it waits for
    // anything, so the second returns at once.
    await Promise.all([modal.onSave(), modal.onSave()]);
    expect(save).toHaveBeenCalledTimes(1);
    expect(dismiss).toHaveBeenCalledWith(expect.any(Vessel));
    expect(save.mock.calls[0][0]).toMatchObject({ statusId: 1, features: { name: 'Wave' } });
  });

  it('gives up what was typed only if the user agrees', async () => {
    // The first answer is to stay, the second, queued below, to leave.
    const ask = vi.spyOn(Alerts, 'askToDropChanges').mockResolvedValueOnce(false);
    const { modal, form } = open({ defaultStatus: StatusIds.ENABLE });
    form.markAsDirty();
    await modal.cancel();
    expect(dismiss).not.toHaveBeenCalled();
    ask.mockResolvedValueOnce(true);
    await modal.cancel();
    // One call without arguments: the modal closes with no vessel, unlike after a save.
    expect(dismiss.mock.calls).toEqual([[]]);
  });

  it('keeps what was typed when the save fails, and says why', async () => {
    const { modal, form } = open({ defaultStatus: StatusIds.ENABLE });
    form.form.patchValue(typed);
    // Rejects once only; the form is expected to show the `message` of this object.
    save.mockRejectedValueOnce({ code: 1, message: 'VESSEL.ERROR' });
    await modal.onSave();
    expect(dismiss).not.toHaveBeenCalled();
    // The form is disabled while saving, so `enabled` proves that it was opened again for another
    // try.
    expect(form).toMatchObject({ error: 'VESSEL.ERROR', enabled: true });
    expect(form.form.value.features.name).toBe('Wave');
  });
});
