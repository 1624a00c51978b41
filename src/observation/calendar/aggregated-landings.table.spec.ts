/*
 * Tests the calendar table together with the real service and row logic, while the GraphQL calls,
 * the network state, the modal and the sending services are replaced by mocks. A typical test
 * opens the table with one vessel, gives back an edited copy through the mocked modal and then
 * saves; what query answers at that moment plays the part of colleagues who saved meanwhile. The
 * result is read from the variables of the last mutation and from the rows shown. The mocks are
 * shared by the tests, so beforeEach prepares them again.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController, ToastController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { firstValueFrom, of, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ObservedLocation } from '@trip/model/observed-location';
import { LandingCourier } from '@trip/services/landing-courier.service';
import { VesselService } from '@vessel/services/vessel.service';
import { AggregatedLandingsTable } from './aggregated-landings.table';
import { VesselActivity } from './model/vessel-activity';

/** The clocks change on its last day. */
const MONDAY = dayjs('2026-03-23');

describe('The calendar of a port', () => {
  // Days are counted from Monday, so 0 is the 23rd and 2 the 25th. The rank is 1 for each activity
  // made here, even for two on the same day.
  const activity = (day: number, comments: string, landingId?: number) => ({
    date: MONDAY.add(day, 'day').toISOString(),
    rankOrder: 1,
    comments,
    landingId,
  });
  const vessel = (id: number, ...vesselActivities: object[]) => ({
    vesselSnapshot: { id, exteriorMarking: `GV ${id}` },
    vesselActivities,
  });
  const network = {
    online: true,
    offline: false,
    onNetworkStatusChanges: of(),
    tryOnline: vi.fn(),
  };
  const query = vi.fn();
  const mutate = vi.fn(async (_request: { variables: Record<string, unknown> }) => ({}));
  const onDidDismiss = vi.fn();
  const readParent = vi.fn();
  const sendVesselOf = vi.fn(async (_row: { vesselSnapshot?: VesselSnapshot | null }) => undefined);
  const sent = () => mutate.mock.lastCall![0].variables['aggregatedLandings'];

  async function open() {
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AccountService, useValue: { isAdmin: () => false, isUser: () => true } },
        { provide: AlertController, useValue: {} },
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: GraphqlService, useValue: { query, mutate } },
        {
          provide: ModalController,
          useValue: { create: async () => ({ present: async () => undefined, onDidDismiss }) },
        },
        { provide: NetworkService, useValue: network },
        { provide: ProgramRefService, useValue: { loadProgramPmfms: async () => [] } },
        { provide: ToastController, useValue: {} },
        { provide: VesselService, useValue: { sendVesselOf } },
        { provide: LandingCourier, useValue: { readParent } },
        { provide: LocalSettingsService, useValue: { getPageSettings: () => undefined } },
      ],
    });
    const fixture = TestBed.createComponent(AggregatedLandingsTable);
    const table = fixture.componentInstance;
    // The number of days goes in before setParent, which takes the limits of the filter from the
    // days.
    fixture.componentRef.setInput('nbDays', 7);
    fixture.componentRef.setInput('program', 'CALENDAR');
    fixture.detectChanges();
    const startDateTime = MONDAY.hour(8).toISOString();
    table.setParent(
      ObservedLocation.fromObject({ id: 4, startDateTime } as EntitySource<ObservedLocation>),
    );
    // The first load is still running after setParent; without this wait the tests would find no
    // rows.
    await vi.waitFor(() => expect(table.loading).toBe(false));
    return table;
  }
  const shown = (table: AggregatedLandingsTable) =>
    table.dataSource!.rows.map(({ currentData }) => currentData.vesselSnapshot?.id);

  beforeEach(() => {
    // This forgets the calls but keeps implementations, so the default answer of query has to be
    // given again below.
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    network.online = true;
    network.offline = false;
    query.mockResolvedValue({
      aggregatedLandings: [vessel(1, activity(0, 'a'), activity(2, 'b'))],
    });
  });

  it('begins and ends with its days, also when the clocks change', async () => {
    await open();
    // The seventh day, the 29th, has 23 hours in much of Europe. Its end must be found by the
    // calendar, since adding 7 times 24 hours to the start would land an hour late.
    expect(query.mock.lastCall![0].variables.filter).toMatchObject({
      startDate: MONDAY.toISOString(),
      endDate: dayjs('2026-03-29').endOf('day').toISOString(),
    });
  });

  it('saves the days changed here, and leaves all others as colleagues have saved them', async () => {
    const table = await open();
    const [row] = table.dataSource!.rows;
    // The row keeps its own data: the table finds the changes by comparing it with the edited
    // copy.
    const edited = row.currentData.clone();
    edited.vesselActivities[0].comments = 'mine';
    onDidDismiss.mockResolvedValue({ data: { aggregatedLanding: edited } });
    await table.openModal(undefined, row, MONDAY);
    // Set after the edit, so the save meets another comment on the 25th and a vessel this table
    // has not loaded.
    query.mockResolvedValue({
      aggregatedLandings: [
        vessel(1, activity(0, 'a'), activity(2, 'theirs')),
        vessel(2, activity(1, 'c')),
      ],
    });
    await table.save();
    // The changed activity of Monday is expected at the end, after 'theirs', and no longer in its
    // old position. Vessel 2 is sent as well, because the server would delete it if it were left
    // out.
    expect(sent()).toMatchObject([
      { vesselSnapshot: { id: 1 }, vesselActivities: [activity(2, 'theirs'), activity(0, 'mine')] },
      { vesselSnapshot: { id: 2 }, vesselActivities: [activity(1, 'c')] },
    ]);
    await vi.waitFor(() => expect(shown(table)).toEqual([1, 2]));
  });

  /** Opens the first vessel on Monday, and gives back other comments, or a new activity. */
  async function type(table: AggregatedLandingsTable, comments: string, isNew = false) {
    const [row] = table.dataSource!.rows;
    const edited = row.currentData.clone();
    // A new activity goes to the end and has no landingId; at(-1) finds it there below. Otherwise
    // the first activity is changed.
    if (isNew) edited.vesselActivities.push(VesselActivity.fromObject(activity(0, '') as never));
    edited.vesselActivities.at(isNew ? -1 : 0)!.comments = comments;
    onDidDismiss.mockResolvedValue({ data: { aggregatedLanding: edited } });
    await table.openModal(undefined, row, MONDAY);
  }
  const colleagueSaves = (...activities: object[]) =>
    query.mockResolvedValue({ aggregatedLandings: [vessel(1, ...activities)] });

  it('keeps what a colleague has entered for the same vessel and day', async () => {
    const table = await open();
    await type(table, 'mine', true);
    // The third one is on Monday too, like the one just typed, but it has a landing of its own.
    colleagueSaves(activity(0, 'a'), activity(2, 'b'), activity(0, 'theirs', 77));
    await table.save();
    // On Monday both 'a' and 'theirs' have rank 1, so 'mine' moves on from 1 to 2; 'b' on
    // Wednesday is not affected.
    const numbers = { a: 1, b: 1, theirs: 1, mine: 2 };
    expect(sent()).toMatchObject([
      {
        vesselActivities: Object.entries(numbers).map(([comments, rankOrder]) => ({
          comments,
          rankOrder,
        })),
      },
    ]);
  });

  it.each([
    ['corrected', [activity(0, 'theirs', 70)], ['theirs', 'mine']],
    ['deleted', [], ['mine']],
  ])('tells that a colleague has %s the same activity, before it is saved', async (...row) => {
    const [, theirs, shownAfter] = row;
    colleagueSaves(activity(0, 'a', 70));
    const table = await open();
    await type(table, 'mine');
    // Landing 70 was loaded and edited here; now it comes back with another comment or not at all.
    colleagueSaves(...theirs);
    await expect(table.save()).rejects.toMatchObject({ messageParams: { vessels: 'GV 1' } });
    expect(mutate).not.toHaveBeenCalled();
    const comments = () =>
      table.dataSource!.rows[0].currentData.vesselActivities.map((each) => each.comments);
    expect(comments()).toEqual(shownAfter);
    // Now that the conflict has been shown, the second save meets the same answer and goes
    // through.
    await table.save();
    expect(sent()).toMatchObject([
      { vesselActivities: shownAfter.map((text) => ({ comments: text })) },
    ]);
  });

  it.each(['mine', 'mine, corrected'])(
    'saves a new activity once when the answer to its first save got lost: %s',
    async (comments) => {
      const table = await open();
      await type(table, 'mine', true);
      // This plays a server that has stored the activity although the client sees an error; the
      // query below then answers with it as landing 78.
      mutate.mockRejectedValueOnce(new Error('LOST'));
      await expect(table.save()).rejects.toBeDefined();
      await vi.waitFor(() => expect(table.loading).toBe(false));
      const stored = [activity(0, 'a'), activity(2, 'b')];
      const arrived = { ...activity(0, 'mine', 78), observedLocationId: 4, rankOrder: 2 };
      colleagueSaves(...stored, arrived);
      const edited = table.dataSource!.rows[0].currentData.clone();
      edited.vesselActivities.at(-1)!.comments = comments;
      onDidDismiss.mockResolvedValue({ data: { aggregatedLanding: edited } });
      await table.openModal(undefined, table.dataSource!.rows[0], MONDAY);
      await table.save();
      // One activity with landing 78 is expected, with the comments typed last, and no second one
      // beside it.
      expect(sent()).toMatchObject([{ vesselActivities: [...stored, { ...arrived, comments }] }]);
    },
  );

  it('takes what was typed in a window while it is read again', async () => {
    const table = await open();
    const answer = new Subject<object>();
    const [row] = table.dataSource!.rows;
    const edited = row.currentData.clone();
    edited.vesselActivities[0].comments = 'mine';
    onDidDismiss.mockImplementation(async () => {
      // firstValueFrom subscribes at once, so the answer is not missed, although a Subject does
      // not replay it.
      query.mockReturnValue(firstValueFrom(answer));
      table.cancel();
      // The answer comes after the window has given back its data, so the table must wait for the
      // rows before it takes the edit.
      setTimeout(() =>
        answer.next({ aggregatedLandings: [vessel(1, activity(0, 'a'), activity(2, 'b'))] }),
      );
      return { data: { aggregatedLanding: edited } };
    });
    await table.openModal(undefined, row, MONDAY);
    const shown = table.dataSource!.rows[0].currentData.vesselActivities;
    expect(shown).toMatchObject([{ comments: 'b' }, { comments: 'mine' }]);
  });

  it('gives each new vessel a row of its own, and keeps it while its days are filled in', async () => {
    const table = await open();
    for (const id of [8, 9]) await table.addAggregatedRow(VesselSnapshot.fromObject({ id })!);
    // Row 0 is vessel 1, so this is vessel 8; vessel 9 stays without activities.
    const edited = table.dataSource!.rows[1].currentData.clone();
    edited.vesselActivities = [VesselActivity.fromObject(activity(3, 'new') as never)];
    onDidDismiss.mockResolvedValue({ data: { aggregatedLanding: edited } });
    await table.openModal(undefined, table.dataSource!.rows[1], MONDAY);
    await table.save();
    expect(sent()).toMatchObject([
      { vesselActivities: [{}, {}] },
      { vesselSnapshot: { id: 8 }, vesselActivities: [activity(3, 'new')] },
      { vesselSnapshot: { id: 9 }, vesselActivities: [] },
    ]);
    // The query still answers with vessel 1 alone: vessel 8 had activities and follows the server,
    // while the idle vessel 9 is kept.
    await vi.waitFor(() => expect(shown(table)).toEqual([1, 9]));
    // A failed read shows no rows, but vessel 9 must survive it and come back with the next good
    // one.
    query.mockRejectedValueOnce({ code: 260, message: 'LOST' });
    table.cancel();
    await vi.waitFor(() => expect(shown(table)).toEqual([]));
    table.cancel();
    await vi.waitFor(() => expect(shown(table)).toEqual([1, 9]));
  });

  it('is compared and saved where its visit is by now', async () => {
    const table = await open();
    await type(table, 'mine');
    readParent.mockResolvedValueOnce({ location: { id: 15 } });
    // Forgets the load made by open(), so the first call below is the one made by the save.
    query.mockClear();
    await table.save();
    const variables = { filter: { observedLocationId: 4, locationId: 15 } };
    expect(query.mock.calls[0][0]).toMatchObject({ variables });
    expect(mutate.mock.lastCall![0]).toMatchObject({ variables });
  });

  it('sends a vessel that was made on the device before what it did', async () => {
    const table = await open();
    await table.addAggregatedRow(VesselSnapshot.fromObject({ id: -1 })!);
    sendVesselOf.mockImplementation(async ({ vesselSnapshot }) => {
      // The id changes in the row's own snapshot, so the rows must be turned into records after
      // this has run.
      if (vesselSnapshot!.id === -1) vesselSnapshot!.id = 8;
      return undefined;
    });
    await table.save();
    expect(sent()).toMatchObject([{ vesselSnapshot: { id: 1 } }, { vesselSnapshot: { id: 8 } }]);
  });

  it.each([
    ['that could not be read', () => query.mockRejectedValue({ code: 260, message: 'LOST' })],
    ['without network', () => Object.assign(network, { online: false, offline: true })],
  ])('is not saved %s', async (_, fail) => {
    fail();
    const table = await open();
    expect(table.canAdd).toBe(false);
    await table.addAggregatedRow(VesselSnapshot.fromObject({ id: 8 })!);
    await expect(table.save()).rejects.toBeDefined();
    expect(table.error).toBeTruthy();
    expect(mutate).not.toHaveBeenCalled();
  });
});
