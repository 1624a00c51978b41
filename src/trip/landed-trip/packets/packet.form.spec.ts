import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { EntitySource } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Packet } from '@trip/model/packet';
import { PacketForm } from './packet.form';

const [HAKE, SOLE] = [1, 2].map((id) => ({ id, label: `SPECIES ${id}` }));

describe('The form of packets', () => {
  let form: PacketForm;

  async function open(packet: object): Promise<void> {
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: Platform, useValue: { is: () => false } },
        { provide: PlatformService, useValue: {} },
        { provide: ProgramRefService, useValue: { suggestTaxonGroups: async () => [] } },
        {
          provide: LocalSettingsService,
          useValue: {
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
            isOnFieldMode: () => false,
          },
        },
      ],
    });
    const fixture = TestBed.createComponent(PacketForm);
    form = fixture.componentInstance;
    form.value = Packet.fromObject(packet as EntitySource<Packet>);
    form.enable();
    await fixture.whenStable();
  }

  const type = (values: Record<string, number | null>) => {
    for (const [name, value] of Object.entries(values)) form.form.controls[name].setValue(value);
  };
  const species = (position: number) => form.compositionsFormArray.at(position).controls;

  it('weighs all packets and their species by those that were weighed', async () => {
    await open({});
    expect(form.form.controls['weight'].value).toBeNull();
    type({ number: 3, sampledWeight1: 2.33, sampledWeight2: 2.34 });
    expect(form.form.controls['weight'].value).toBe(7.02);
    species(0)['taxonGroup'].setValue(HAKE);
    species(0)['ratio1'].setValue(50);
    form.addComposition();
    species(1)['taxonGroup'].setValue(SOLE);
    species(1)['ratio1'].setValue(50);
    species(1)['ratio2'].setValue(100);
    expect([species(0)['weight'].value, species(1)['weight'].value]).toEqual([1.76, 5.27]);
    // No effort: the table asks for it.
    expect(form.valid).toBe(true);
    expect(form.value.composition).toMatchObject([
      { rankOrder: 1, ratio1: 50, ratio2: 0, ratio3: null },
      { rankOrder: 2, ratio1: 50, ratio2: 100, ratio3: null },
    ]);

    species(0)['ratio2'].setValue(1);
    expect(form.form.controls['sampledRatio2'].errors).toMatchObject({ max: { actual: 101 } });
    species(0)['ratio2'].setValue(null);
    species(1)['taxonGroup'].setValue(HAKE);
    expect([species(0)['taxonGroup'].errors, form.valid]).toEqual([{ uniqueEntity: true }, false]);
  });

  it('keeps a stored weight until a packet is weighed', async () => {
    const composition = [{ taxonGroup: HAKE, ratio1: 100 }];
    await open({ number: 20, weight: 200, composition });
    type({ number: 19 });
    expect(form.value).toMatchObject({ number: 19, weight: 200 });
    type({ sampledWeight3: 10 });
    expect(form.value.weight).toBe(190);

    TestBed.resetTestingModule();
    await open({ number: 20, weight: 199, sampledWeight1: 10, composition });
    expect(form.value.weight).toBe(199);
    type({ sampledWeight1: null });
    expect(form.value.weight).toBe(0);
  });

  it('weighs the species as before once a packet was not weighed after all', async () => {
    await open({ number: 10 });
    type({ sampledWeight1: 10, sampledWeight2: 10, sampledWeight3: 10 });
    species(0)['taxonGroup'].setValue(HAKE);
    species(0)['ratio1'].setValue(50);
    species(0)['ratio2'].setValue(50);
    form.value = Packet.fromObject(form.value as EntitySource<Packet>);
    type({ sampledWeight3: null });
    expect(species(0)['weight'].value).toBe(50);
  });
});
