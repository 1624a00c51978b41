import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController, Platform } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { EntitySource } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Metier } from '@referential/model/metier';
import { MetierRefService } from '@referential/services/metier-ref.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { OperationGroup } from '@trip/model/operation-group';
import { OperationGroupTable } from './operation-group.table';

const metierOf = (id: number, gearId: number) =>
  Metier.fromObject({ id, label: `M${id}`, gear: { id: gearId }, taxonGroup: { id: 9 } });
const TRAWL = metierOf(1, 5);
const OTHER_TRAWL = metierOf(2, 5);
const NET = metierOf(3, 6);
/** As the trip has it, without its gear. */
const light = ({ id, label }: Metier) => Metier.fromObject({ id, label });

describe('The table of efforts', () => {
  let fixture: ComponentFixture<OperationGroupTable>;
  let table: OperationGroupTable;
  let load: (id: number) => Promise<Metier | null>;
  let offered: Metier[];

  async function open(...groups: EntitySource<OperationGroup>[]): Promise<void> {
    fixture = TestBed.createComponent(OperationGroupTable);
    table = fixture.componentInstance;
    fixture.componentRef.setInput('programLabel', 'LANDED');
    fixture.componentRef.setInput('$metiers', of(offered.map(light)));
    table.value = groups.map((group) => OperationGroup.fromObject(group));
    await fixture.whenStable();
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(groups.length));
    await table.ready();
  }

  async function addRow() {
    table.addRow();
    await fixture.whenStable();
    return table.editedRow!.validator!.controls;
  }

  beforeEach(() => {
    offered = [TRAWL, OTHER_TRAWL, NET];
    load = async (id) => [TRAWL, OTHER_TRAWL, NET].find((metier) => metier.id === id)!;
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: {} },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: () => ['label', 'name'],
            isOnFieldMode: () => false,
          },
        },
        {
          provide: MetierRefService,
          useValue: {
            load: (id: number) => load(id),
            suggest: async () => [TRAWL, OTHER_TRAWL, NET],
          },
        },
        {
          provide: ProgramRefService,
          useValue: {
            loadProgramPmfms: async () => [
              DenormalizedPmfmStrategy.fromObject({ id: 50, type: 'double' }),
            ],
          },
        },
      ],
    });
  });

  it('takes the gear of the metier that was chosen last, and keeps one that it shares', async () => {
    await open({ rankOrderOnPeriod: 5 });
    const { metier, physicalGear, rankOrderOnPeriod } = await addRow();
    expect(rankOrderOnPeriod.value).toBe(6);

    const answers: (() => void)[] = [];
    const answer = load;
    load = (id) => new Promise((resolve) => answers.push(() => resolve(answer(id))));
    metier.setValue(light(NET));
    metier.setValue(light(TRAWL));
    expect(table.confirmEditCreate()).toBe(false);
    answers.reverse().forEach((resolve) => resolve());
    await vi.waitFor(() => expect(table.editedRow).toBeUndefined());
    const row = table.dataSource!.rows[1];
    expect(table.toEntity(row)).toMatchObject({
      metier: { id: 1, taxonGroup: { id: 9 } },
      physicalGear: { gear: { id: 5 }, rankOrder: 6 },
    });

    load = answer;
    table.onEditRow(undefined, row);
    await fixture.whenStable();
    const gear = physicalGear.value;
    row.validator!.controls['metier'].setValue(light(OTHER_TRAWL));
    await vi.waitFor(() => expect(row.validator!.valid).toBe(true));
    expect(physicalGear.value).toBe(gear);

    row.validator!.controls['metier'].setValue(light(OTHER_TRAWL));
    expect(row.validator!.controls['metier'].value).toMatchObject(OTHER_TRAWL);
  });

  it('adds no effort behind the last one, though its only metier is taken when that field is left', async () => {
    offered = [TRAWL];
    await open();
    const { metier } = await addRow();
    metier.setValue(light(TRAWL));
    await vi.waitFor(() => expect(metier.valid).toBe(true));
    table.confirmAndAddRow();
    await fixture.whenStable();
    const field: HTMLInputElement = fixture.nativeElement.querySelector(
      'mat-autocomplete-field input',
    );
    field.focus();
    await vi.waitFor(() => expect(document.querySelector('mat-option')).not.toBeNull());
    field.blur();
    await vi.waitFor(() =>
      expect(table.editedRow!.validator!.value.metier).toMatchObject({ id: 1 }),
    );
    await table.save();
    expect(table.value).toHaveLength(1);
  });

  it.each([false, true])('offers any metier, and not those of the trip alone: %s', async (any) => {
    offered = [TRAWL];
    await open();
    fixture.componentRef.setInput('anyMetier', any);
    await addRow();
    fixture.nativeElement.querySelector('mat-autocomplete-field input').focus();
    const options = () =>
      [...document.querySelectorAll('mat-option')].map(({ textContent }) => textContent);
    await vi.waitFor(() => expect(options()).toHaveLength(any ? 3 : 1));
  });

  it('says why a gear could not be loaded, and does not take the row', async () => {
    await open();
    const { metier } = await addRow();
    load = () => Promise.reject(new Error('No network'));
    metier.setValue(light(NET));
    await vi.waitFor(() => expect(metier.errors).toEqual({ msg: 'No network' }));
    expect(table.confirmEditCreate()).toBe(false);
  });

  it('keeps on a phone what was measured, though it has no columns for it', async () => {
    vi.spyOn(TestBed.inject(Platform), 'is').mockReturnValue(true);
    const measured = { 50: '12.5' };
    await open({
      rankOrderOnPeriod: 1,
      metier: TRAWL,
      physicalGear: { gear: { id: 5 } },
      measurementValues: measured,
      products: [{ weight: 3 }],
    } as EntitySource<OperationGroup>);
    expect(table.shownPmfms).toEqual([]);
    await vi.waitFor(() => expect(table.clickRow(undefined, table.dataSource!.rows[0])).toBe(true));
    await fixture.whenStable();
    table.editedRow!.validator!.markAsDirty();
    await table.save();
    expect(table.value).toMatchObject([{ measurementValues: measured, products: [{ weight: 3 }] }]);
  });
});
