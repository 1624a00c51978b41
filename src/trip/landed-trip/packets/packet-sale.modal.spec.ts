import { ComponentFixture, TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { EntitySource } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { Packet } from '@trip/model/packet';
import { PacketSaleForm } from './packet-sale.form';
import { PacketSaleModal } from './packet-sale.modal';

const { SALE_RANK_ORDER: RANK, TOTAL_PRICE: PRICE } = PmfmIds;
const [HAKE, SOLE] = [1, 2].map((id) => ({ id }));
const AUCTION = { id: 1, name: 'Auction' };
const SOLD = { saleType: AUCTION, subgroupCount: 4, weight: 4 };
const PARTS = [
  { ...SOLD, id: 6, taxonGroup: HAKE, measurementValues: { [RANK]: '1', [PRICE]: '50.01' } },
  { ...SOLD, id: 7, taxonGroup: SOLE, measurementValues: { [RANK]: '1', [PRICE]: '50' } },
];

describe('The sales of packets', () => {
  const dismiss = vi.fn();
  let fixture: ComponentFixture<PacketSaleModal>;
  let modal: PacketSaleModal;
  let form: PacketSaleForm;

  async function open(saleProducts: object[]): Promise<void> {
    dismiss.mockReset();
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ModalController, useValue: { dismiss } },
        { provide: PlatformService, useValue: {} },
        { provide: ReferentialRefService, useValue: { suggest: async () => [AUCTION] } },
        {
          provide: LocalSettingsService,
          useValue: {
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
            isOnFieldMode: () => false,
          },
        },
      ],
    });
    fixture = TestBed.createComponent(PacketSaleModal);
    modal = fixture.componentInstance;
    modal.packetSalePmfms = [DenormalizedPmfmStrategy.fromObject({ id: PRICE })];
    const composition = [HAKE, SOLE].map((taxonGroup) => ({ taxonGroup, ratio1: 50 }));
    const packet = { number: 10, weight: 20, composition, saleProducts };
    modal.packet = Packet.fromObject(packet as EntitySource<Packet>);
    await fixture.whenStable();
    form = modal['edited']();
  }

  it('are one line each, and are stored by species to the cent', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    await open(PARTS);
    expect(form.saleFormArray.value).toMatchObject([{ weight: 8, totalPrice: 100.01 }]);
    form.addSale();
    const { saleType, subgroupCount, totalPrice } = form.saleFormArray.at(1).controls;
    saleType.setValue(AUCTION);
    totalPrice.setValue(0);
    subgroupCount.setValue(7);
    expect(subgroupCount.errors).toEqual({ sumMaxValue: true });
    await modal.onSave();
    expect(dismiss).not.toHaveBeenCalled();
    subgroupCount.setValue(6);
    await modal.onSave();
    const [[{ saleProducts }]] = dismiss.mock.calls;
    expect(saleProducts).toHaveLength(4);
    expect(saleProducts.map(({ id }: Packet) => id)).toEqual([6, 7, undefined, undefined]);
    expect(
      saleProducts.map(({ measurementValues }: (typeof PARTS)[0]) =>
        Number(measurementValues[PRICE]),
      ),
    ).toEqual([50.01, 50, 0, 0]);
  });

  it('can be validated on a phone, too, while something is missing: only so it is said', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    await open([]);
    fixture.nativeElement.querySelector('ion-icon[name="checkmark"]').click();
    await fixture.whenStable();
    expect(fixture.nativeElement.querySelector('mat-error')?.textContent).toContain('REQUIRED');
  });

  it('can only be looked at when nobody knows which belong together', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await open([PARTS[0], { ...PARTS[1], subgroupCount: 5 }]);
    expect(form.error).toContain('different packet count');
    await modal.onSave();
    expect([modal.enabled, dismiss.mock.calls.length]).toEqual([false, 0]);
  });
});
