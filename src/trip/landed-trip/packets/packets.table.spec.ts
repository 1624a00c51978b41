import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { EntitySource } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { OperationGroup } from '@trip/model/operation-group';
import { Packet } from '@trip/model/packet';
import { readPacketSales } from '@trip/model/packet-sales';
import { PacketFilter } from '@trip/model/packet-utils';
import { PacketsTable } from './packets.table';

const [TRAWL, NET] = [1, 2].map((rankOrderOnPeriod) =>
  OperationGroup.fromObject({ rankOrderOnPeriod, metier: { id: 7, label: 'M' } }),
);
const [HAKE, SOLE] = [1, 2].map((id) => ({ id, label: `SPECIES ${id}` }));
const AUCTION = { id: 1, name: 'Auction' };

describe('The table of packets', () => {
  let fixture: ComponentFixture<PacketsTable>;
  let table: PacketsTable;
  /** What the next dialog gives back. */
  let answer: object | undefined;

  beforeEach(() => {
    const modal = { present: async () => undefined, onDidDismiss: async () => ({ data: answer }) };
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: { create: async () => modal } },
        { provide: AlertController, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
            isOnFieldMode: () => false,
          },
        },
      ],
    });
    fixture = TestBed.createComponent(PacketsTable);
    table = fixture.componentInstance;
    fixture.componentRef.setInput('$parents', of([TRAWL, NET]));
    fixture.componentRef.setInput('parentAttributes', ['metier.label']);
  });

  const show = async (...packets: object[]) => {
    table.value = packets.map((packet) => Packet.fromObject(packet as EntitySource<Packet>));
    await fixture.whenStable();
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(packets.length));
  };
  const compose = async (packet: object) => {
    answer = packet;
    await table.onCompositionClick(new Event('click'), table.dataSource!.rows.at(-1)!);
  };
  const composition = [{ taxonGroup: HAKE, ratio1: 90 }];

  it('takes new packets behind all others, once their dialog has said what they hold', async () => {
    await show(
      { parent: TRAWL, rankOrder: 1, number: 1, weight: 1, composition },
      { parent: NET, rankOrder: 2, number: 2, weight: 2, composition },
    );
    fixture.componentRef.setInput('parentFilter', new PacketFilter(TRAWL));
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(1));
    for (const number of [3, 4]) {
      table.addRow();
      await fixture.whenStable();
      expect(table.editedRow!.validator!.value).toMatchObject({ parent: TRAWL, rankOrder: number });
      expect(table.confirmEditCreate()).toBe(false);
      await compose({ number, weight: number, composition });
      expect(table.confirmEditCreate()).toBe(true);
    }
    table.confirmBeforeDelete = false;
    await vi.waitFor(() => expect(table.loading).toBe(false));
    table.selection.select(table.dataSource!.rows[1]);
    await table.deleteSelection();
    await table.save();
    expect(table.value!.map(({ number }) => number).sort()).toEqual([1, 2, 4]);
  });

  it('has no change when its dialog was only looked at', async () => {
    await show({ parent: TRAWL, rankOrder: 1, number: 1, weight: 1, composition });
    const [row] = table.dataSource!.rows;
    const [line] = composition;
    await compose({ ...table.dataSource!.toEntity(row), composition: [{ ...line, weight: 0.9 }] });
    expect(table.dirty).toBe(false);
    await compose({ number: 2 });
    expect(table.dirty).toBe(true);
  });

  it('keeps the money of sales when the packets hold other species', async () => {
    const { SALE_RANK_ORDER: rank, TOTAL_PRICE: price } = PmfmIds;
    const sold = { saleType: AUCTION, subgroupCount: 4, weight: 8 };
    const packet = { parent: TRAWL, rankOrder: 1, number: 10, weight: 20, composition };
    const part = { ...sold, taxonGroup: HAKE, measurementValues: { [rank]: '1', [price]: '100' } };
    await show({ ...packet, saleProducts: [part] });
    await compose({
      number: 8,
      weight: 24,
      composition: [
        { taxonGroup: SOLE, ratio1: 30 },
        { taxonGroup: HAKE, ratio1: 60 },
      ],
    });
    await table.save();
    const [{ saleProducts }] = table.value!;
    expect(saleProducts.map(({ measurementValues }) => measurementValues[price])).toEqual([
      33.33, 66.67,
    ]);
    expect(readPacketSales(table.value![0])).toMatchObject([{ subgroupCount: 4, totalPrice: 100 }]);

    // Two counts for one sale: nobody knows which is right.
    const other = { ...part, taxonGroup: SOLE, subgroupCount: 5 };
    await show({ ...packet, saleProducts: [part, other] });
    await compose({ number: 9 });
    expect(table.error).toContain('different packet count');
    await table.save();
    expect(table.value).toMatchObject([{ number: 9, saleProducts: [part, other] }]);
  });
});
