/*
 * Tests the strategy form through its rendered elements, with the modal and the reference services
 * replaced by stubs. Before each test, a fresh form gets the same strategy and is awaited until
 * its table has loaded. The tests then select items, press their buttons or set another value, and
 * compare the ids of the rows shown, the limits named in the cells, or the value that the form
 * returns. The table follows a selection with a delay, so they wait for the expected state.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { ENVIRONMENT } from '@core/config/environment';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Program } from '@referential/model/program';
import { Strategy } from '@referential/model/strategy';
import { PmfmService } from '@referential/services/pmfm.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { StrategyForm } from './strategy.form';

const OTB = { id: 7, label: 'OTB', name: 'Trawls' };
const GTR = { id: 9, label: 'GTR', name: 'Nets' };
/**
 * One row for each case: limited to gear 7, limited to none, and limited to gear 9.
 */
const strategy = Strategy.fromObject({
  id: 1,
  gears: [OTB, GTR],
  pmfms: [
    { id: 1, acquisitionLevel: 'TRIP', rankOrder: 1, pmfm: { id: 1 }, gearIds: [7] },
    { id: 2, acquisitionLevel: 'TRIP', rankOrder: 2, pmfm: { id: 2 } },
    { id: 3, acquisitionLevel: 'OLD', rankOrder: 3, pmfm: { id: 3 }, gearIds: [9] },
  ],
});

describe('The form of what a strategy consists of', () => {
  const create = vi.fn();
  // Knows GTR alone, and returns it only if its id is asked for. The name of OTB must therefore
  // come from the gears of the strategy.
  const loadAll = async (...[, , , , filter]: Parameters<ReferentialRefService['loadAll']>) => ({
    data: [GTR].filter(({ id }) => filter?.includedIds?.includes(id)),
  });
  const loadAllTaxonNames = vi.fn();
  let fixture: ComponentFixture<StrategyForm>;
  let form: StrategyForm;

  // Panels are found by position: 1 holds the gears, 3 the scientific names.
  const panel = (index: number): HTMLElement =>
    fixture.nativeElement.querySelectorAll('app-filter-list')[index];
  const item = (text: string) =>
    [...fixture.nativeElement.querySelectorAll('ion-item')].find((element: HTMLElement) =>
      element.textContent!.includes(text),
    ) as HTMLElement;
  // Toggles: a second click on the same item takes it out of the selection.
  const choose = (text: string) => item(text).querySelector('button')!.click();
  // Titles can be matched by parts of their translation keys, because no translations are
  // provided.
  const button = (element: HTMLElement, title: RegExp) =>
    [...element.querySelectorAll('ion-button')].find(({ title: text }) =>
      title.test(text),
    ) as HTMLElement;
  const shownIds = () => form.pmfmsTable.dataSource!.rows.map(({ currentData }) => currentData.id);

  // Gives one entry per cell, in row order. Without a .limits element the optional chain stops
  // early, and the entry is undefined.
  const limits = () =>
    Array.from(
      fixture.nativeElement.querySelectorAll('td.quantity'),
      (cell) => (cell as Element).querySelector('.limits')?.textContent!.trim().split('LIMITS ')[1],
    );

  // The modal's answer has to be set before the click, which leads to the call of create.
  async function add(index: number, chosen: object): Promise<void> {
    create.mockResolvedValue({
      present: () => undefined,
      onDidDismiss: async () => ({ data: [chosen] }),
    });
    button(panel(index), /BTN_ADD/).click();
    await vi.waitFor(() => expect(create).toHaveBeenCalled());
    await fixture.whenStable();
  }

  beforeEach(async () => {
    // The mocks are shared by all tests. Calls left from an earlier one would satisfy the wait in
    // add too early.
    create.mockReset();
    loadAllTaxonNames.mockReset();
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: ModalController, useValue: { create } },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: (_: string, attributes: string[]) => attributes,
          },
        },
        { provide: PmfmService, useValue: {} },
        {
          provide: ReferentialRefService,
          useValue: { loadAll, loadAllTaxonNames },
        },
      ],
    });
    fixture = TestBed.createComponent(StrategyForm);
    form = fixture.componentInstance;
    fixture.componentRef.setInput('program', Program.fromObject({ gearClassification: { id: 3 } }));
    await fixture.whenStable();
    // A clone, so that the constant stays unchanged for later tests and comparisons.
    form.setValue(strategy.clone());
    // Nothing can be added to a list that is disabled.
    form.children.forEach((child) => child.enable());
    await fixture.whenStable();
    await vi.waitFor(() => expect(form.pmfmsTable.loading).toBe(false));
  });

  it('filters by what is selected, and by nothing that has gone', async () => {
    choose('OTB');
    await vi.waitFor(() => expect(shownIds()).toEqual([1]));
    // Deleting a selected item must also end its filter, or rows would stay hidden with no visible
    // reason.
    button(item('OTB'), /BTN_DELETE/).click();
    await vi.waitFor(() => expect(shownIds()).toEqual([1, 2, 3]));

    choose('GTR');
    await vi.waitFor(() => expect(shownIds()).toEqual([3]));
    form.setValue(strategy.clone());
    await vi.waitFor(() => expect(shownIds()).toEqual([1, 2, 3]));
    expect(form.pmfmsTable.filter).toMatchObject({ gearIds: undefined });
  });

  it('limits the selected rows to a gear, which they name, also those that are filtered away then', async () => {
    const { pmfmsTable } = form;
    pmfmsTable.selection.select(...pmfmsTable.dataSource!.rows.slice(0, 2));
    await fixture.whenStable();
    expect(limits()).toEqual(['Trawls', undefined, 'Nets']);
    // Rows 1 and 2 are selected: [7] becomes [7, 9], and no gears become [9]. Row 3 isn't selected
    // and keeps its [9].
    button(item('GTR'), /APPLY/).click();
    await fixture.whenStable();
    expect(limits()).toEqual(['Trawls, Nets', 'Nets', 'Nets']);
    button(item('OTB'), /REMOVE/).click();
    choose('OTB');
    // After the removal no row has gear 7, so the filter hides all three. The value below still
    // has to contain them.
    await vi.waitFor(() => expect(shownIds()).toEqual([]));
    const { pmfms } = await form.getValue();
    expect(pmfms!.map(({ gearIds }) => gearIds)).toEqual([[9], [9], [9]]);
    expect(pmfms![2]).toEqual(strategy.pmfms![2]);
  });

  it('names a gear that the strategy no longer lists', async () => {
    form.setValue(Strategy.fromObject({ ...strategy.asObject(), gears: [OTB] }));
    // GTR is missing from the list here, so "Nets" can only come from the names loaded for the
    // limits.
    await vi.waitFor(() => expect(limits()).toEqual(['Trawls', undefined, 'Nets']));
  });

  it("offers the gears of the program's classification", async () => {
    await add(1, { id: 8, label: 'FPO' });
    // Level 3 is the gear classification of the program set before each test.
    expect(create.mock.lastCall![0].componentProps.filter).toEqual({
      entityName: 'Gear',
      levelId: 3,
    });
    expect((await form.getValue()).gears).toMatchObject([OTB, GTR, { id: 8 }]);
  });

  it('asks what is added next for all gears, unless one is chosen', async () => {
    choose('OTB');
    await vi.waitFor(() => expect(shownIds()).toEqual([1]));
    // This ends the selection, and the gear added next isn't selected either. All rows return, and
    // a new row starts without a gear.
    choose('OTB');
    await add(1, { id: 8, label: 'FPO' });
    await vi.waitFor(() => expect(shownIds()).toEqual([1, 2, 3]));
    const { currentData } = await form.pmfmsTable.addRowToTable();
    expect(currentData.gearIds).toEqual([]);
  });

  it('adds a scientific name with the taxon that it stands for, or not at all', async () => {
    loadAllTaxonNames.mockResolvedValue({ data: [{ id: 4 }, { id: 5, referenceTaxonId: 50 }] });
    await add(3, { id: 5, name: 'Solea solea' });
    // Id 6 isn't in the answer, so this one fails. It comes second to show that the name added
    // before it stays.
    await add(3, { id: 6, name: 'Solea' });
    await vi.waitFor(() => expect(panel(3).textContent).toContain('LOAD_REFERENTIAL_ERROR'));
    expect((await form.getValue()).taxonNames).toMatchObject([
      { priorityLevel: 1, taxonName: { id: 5, referenceTaxonId: 50 } },
    ]);
  });
});
