/*
 * Tests the table of landings against stubbed services, with two landings below one observed
 * location. Each test gets its table from open, which sets up the module, renders the table, gives
 * it a parent and waits until the rows have come. The mocks and the network state are shared by
 * the tests: the mocks are reset before each one, while a test that changes the network has to set
 * it back.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController, ToastController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Outbox } from '@data/services/outbox';
import { WaitingRecords } from '@data/quality/waiting-records';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { LandingService } from '@trip/services/landing.service';
import { LandingsTable } from './landings.table';

describe('LandingsTable', () => {
  // Mandatory, so a test can make a row invalid by emptying this value.
  const WEIGHT = DenormalizedPmfmStrategy.fromObject({
    id: 5,
    type: 'double',
    name: 'Weight',
    isMandatory: true,
  });
  const OBSERVER = { id: 3, lastName: 'Tregear' };
  // What is passed as more comes last and so overrides the common values. The weight is there from
  // the start, so that a row is not invalid for lack of it.
  const landing = (id: number, more: object) =>
    Landing.fromObject({
      id,
      program: { id: 1, label: 'LANDED' },
      vesselSnapshot: { id: 9 },
      measurementValues: { 5: '12' },
      ...more,
    } as unknown as EntitySource<Landing>);
  // The table gets this very object, so a test can cut the network by changing it.
  const network = { online: true, offline: false };
  const loadAllOfVessel = vi.fn();
  const deleteAll = vi.fn();
  const saveAll = vi.fn();
  const createAlert = vi.fn();

  async function open({ pageSize = 20 } = {}) {
    // The two differ where it matters: the first has a trip and no number, the second has numbers
    // and observers but no trip.
    const data = [
      landing(1, { tripId: 30 }),
      landing(2, { rankOrder: 7, rankOrderOnVessel: 2, observers: [OBSERVER] }),
    ];
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AccountService, useValue: {} },
        { provide: AlertController, useValue: { create: createAlert } },
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: ModalController, useValue: {} },
        { provide: NetworkService, useValue: network },
        { provide: Outbox, useValue: {} },
        { provide: PlatformService, useValue: { mobile: false } },
        { provide: ProgramRefService, useValue: { loadProgramPmfms: async () => [WEIGHT] } },
        { provide: ToastController, useValue: {} },
        { provide: WaitingRecords, useValue: { ofType: () => () => new Map() } },
        {
          provide: LandingService,
          useValue: { watchAll: () => of({ data, total: 2 }), loadAllOfVessel, deleteAll, saveAll },
        },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            getFieldDisplayAttributes: () => ['name'],
            isOnFieldMode: () => false,
          },
        },
      ],
    });
    const fixture = TestBed.createComponent(LandingsTable);
    const table = fixture.componentInstance;
    // Set before the first detectChanges, so that the table already finds these values when it
    // initializes.
    table.detailEditor = 'trip';
    table.programLabel = 'LANDED';
    table.defaultPageSize = pageSize;
    fixture.detectChanges();
    table.setParent(ObservedLocation.fromObject({ id: 4 } as EntitySource<ObservedLocation>));
    // Two waits, because rows being there doesn't yet mean that loading has ended.
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(2));
    await vi.waitFor(() => expect(table.loading).toBe(false));
    return table;
  }

  beforeEach(() => {
    // The reset also takes away implementations, so each test must give the mocks its own, and the
    // console is silenced only afterwards.
    vi.resetAllMocks();
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  it('saves the stored number and the observers of a landing, and shows its place in the list', async () => {
    const table = await open();
    const saved: unknown[] = [];
    // Notes the numbers at the moment of the call, because the table may show other numbers in the
    // same landings later on.
    saveAll.mockImplementation(async (landings: Landing[]) => {
      saved.push(...landings.map(({ rankOrder, observers }) => [rankOrder, observers?.[0].id]));
      return landings;
    });
    const [, second] = table.dataSource!.rows;
    expect(second.currentData.observers).toMatchObject([OBSERVER]);
    table.clickRow(undefined, second);
    const weight = second.validator!.get('measurementValues.5')!;
    weight.setValue(13);
    weight.markAsDirty();
    await table.save();
    // Only the edited row is saved, with its stored number 7, although the list shows it in second
    // place.
    expect(saved).toEqual([[7, OBSERVER.id]]);
    expect(table.dataSource!.rows.map(({ currentData }) => currentData.rankOrder)).toEqual([1, 2]);
  });

  it('leads to the trip of a landing, or to a new one, once the edited row can be closed', async () => {
    const table = await open();
    const opened = vi.fn();
    table.onOpenRow.subscribe(({ id }) => opened(id));
    table.onNewTrip.subscribe(({ row }) => opened(`new for ${row.currentData.id}`));
    const [first, second] = table.dataSource!.rows;
    table.clickRow(undefined, second);
    const weight = second.validator!.get('measurementValues.5')!;
    // Without its mandatory weight the edited row is invalid and can't be closed, so the way to
    // the other row's trip stays barred.
    weight.setValue(null);
    expect(table.confirmAndEditTrip(undefined, first)).toBe(false);
    expect(opened).not.toHaveBeenCalled();
    weight.setValue(13);
    table.confirmAndEditTrip(undefined, first);
    table.confirmAndEditTrip(undefined, second);
    // The first landing leads to its trip 30, not to its own id 1. The second has no trip and asks
    // for a new one.
    expect(opened.mock.calls).toEqual([[30], ['new for 2']]);
  });

  it('numbers the landings of a vessel beyond its page, and without network by what it lists', async () => {
    const table = await open();
    const vessel = VesselSnapshot.fromObject({ id: 9 });
    loadAllOfVessel.mockResolvedValueOnce(
      [7, 3, undefined].map((rankOrderOnVessel) => landing(8, { rankOrderOnVessel })),
    );
    // The result is the next number to give, one above the highest: 7, 3 and a landing without a
    // number lead to 8.
    expect(await table.getMaxRankOrderOnVessel(vessel)).toBe(8);
    expect(loadAllOfVessel).toHaveBeenCalledWith({ observedLocationId: 4, vesselId: 9 });
    network.online = false;
    // As the load is made to fail, the 3 can only come from the listed rows, where the highest
    // number of this vessel is 2.
    loadAllOfVessel.mockRejectedValueOnce(new Error('No network'));
    expect(await table.getMaxRankOrderOnVessel(vessel)).toBe(3);
    network.online = true;
  });

  it('has nothing to save after a deletion', async () => {
    const table = await open();
    // Without this, the table would ask first, and the alert has no answer in this test. The row
    // chosen has no trip, so that question doesn't come up either.
    table.confirmBeforeDelete = false;
    table.selection.select(table.dataSource!.rows[1]);
    await table.deleteSelection();
    expect(deleteAll).toHaveBeenCalledWith([expect.objectContaining({ id: 2 })], expect.anything());
    expect(table.dirty).toBe(false);
  });

  it('says before a landing is deleted that its trip stays', async () => {
    const table = await open();
    const questions: string[] = [];
    // Each alert is answered with cancel, so neither row may be deleted. No translations are
    // loaded, so the message that arrives is the key itself.
    createAlert.mockImplementation(async ({ message }: { message: string }) => {
      questions.push(message);
      return { present: async () => undefined, onDidDismiss: async () => ({ role: 'cancel' }) };
    });
    for (const row of table.dataSource!.rows) expect(await table.canDeleteRows([row])).toBe(false);
    // The landing with a trip gets the question about trips; the other one gets the usual
    // question.
    expect(questions).toEqual(['LANDING.CONFIRM_DELETE_WITHOUT_TRIP', 'CONFIRM.ACTION_IMMEDIATE']);
  });

  it('gives up unsaved rows when its parent is shown anew', async () => {
    const table = await open();
    const [row] = table.dataSource!.rows;
    table.clickRow(undefined, row);
    row.validator!.get('measurementValues.5')!.setValue(99);
    row.validator!.markAsDirty();
    // The same parent by its id, yet a new object: the rows are read again all the same.
    table.setParent(ObservedLocation.fromObject({ id: 4 } as EntitySource<ObservedLocation>));
    // Another row object in first place shows that the new rows have arrived; only then does it
    // mean something that nothing was saved.
    await vi.waitFor(() => expect(table.dataSource!.rows[0]).not.toBe(row));
    expect(saveAll).not.toHaveBeenCalled();
    expect(table.dirty).toBe(false);
  });

  it('offers no second page for what stands on the first one anyway', async () => {
    const table = await open({ pageSize: 1 });
    // The stub delivers both landings whatever the page size is, so both stand on the first page.
    // With a page size of 1, a length of 1 leaves no next page, while the total still says 2.
    await vi.waitFor(() => expect(table.paginator!.length).toBe(1));
    expect(table.totalRowCount).toBe(2);
    await table.setFilter({ programLabel: 'LANDED', groupByVessel: true });
    await vi.waitFor(() => expect(table.paginator!.length).toBe(0));
  });
});
