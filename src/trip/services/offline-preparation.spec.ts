import {
  HttpErrorResponse,
  provideHttpClient,
  withInterceptors,
  withXhr,
} from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { firstValueFrom, lastValueFrom, throwError } from 'rxjs';
import { GRAPHQL_TYPE_POLICIES } from '@core/config/graphql-type-policies';
import { TRIP_GRAPHQL_TYPE_POLICIES } from '@core/config/trip-config';
import { SortDirection } from '@core/functions';
import { EntitySource, Referential, ReferentialUtils, StatusIds } from '@core/model';
import { LocationLevelIds, ParameterLabelGroups, PmfmIds } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from '@data/services/outbox';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { ProgramProperties } from '@referential/model/program-options';
import { PeerFixture } from '@referential/services/peer-fixture';
import { PmfmService } from '@referential/services/pmfm.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ProgramService } from '@referential/services/program.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { ReferentialService } from '@referential/services/referential.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation, OperationSource } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { LandingService } from './landing.service';
import { OperationService } from './operation.service';
import {
  ObservedLocationImportOptions,
  ObservedLocationService,
} from './observed-location.service';
import { TripService } from './trip.service';

describe('Preparing a device for the sea', () => {
  let peer: PeerFixture;
  /** Says which requests get no answer. */
  let isLost: (request: number, body: string) => boolean;
  let requests: number;

  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  async function start(username = 'user@example.org'): Promise<void> {
    isLost = () => false;
    requests = 0;
    await peer.open(username, new FakeStorage(), [
      { provide: GRAPHQL_TYPE_POLICIES, useValue: TRIP_GRAPHQL_TYPE_POLICIES },
      provideHttpClient(
        withXhr(),
        withInterceptors([
          (request, next) =>
            isLost(++requests, JSON.stringify(request.body))
              ? throwError(() => new HttpErrorResponse({ url: request.url, status: 0 }))
              : next(request),
        ]),
      ),
    ]);
    await TestBed.inject(EntitiesStorage).start();
    const markOfflineFeatureAsSync = vi.fn();
    Object.assign(TestBed.inject(LocalSettingsService), {
      getOfflineFeature: vi.fn(),
      hasOfflineFeature: () => markOfflineFeatureAsSync.mock.calls.length > 0,
      markOfflineFeatureAsSync,
      saveOfflineFeature: vi.fn(),
    });
  }

  const prepareTrips = () => lastValueFrom(TestBed.inject(TripService).executeImport());
  const prepareObservations = (options?: ObservedLocationImportOptions) =>
    lastValueFrom(TestBed.inject(ObservedLocationService).executeImport(options));

  async function sail(): Promise<void> {
    await TestBed.inject(NetworkService).setForceOffline(true);
    isLost = () => true;
  }

  beforeEach(() => start(), 60_000);

  it('leaves it the trips that were opened before', async () => {
    const trips = TestBed.inject(TripService);
    await trips.load(5);
    await prepareTrips();
    await sail();
    expect(await trips.load(5).catch(({ message }) => message)).toMatchObject({ id: 5 });
  }, 60_000);

  it('ends though every tenth answer is lost', async () => {
    isLost = (request) => request % 10 === 0;
    await expect(prepareObservations()).resolves.toBe(100);
  }, 60_000);

  it('keeps the groups of parameters, whatever is prepared last', async () => {
    await prepareObservations();
    await prepareTrips();
    await sail();
    const groups = TestBed.inject(PmfmService).loadIdsGroupByParameterLabels(ParameterLabelGroups);
    expect((await groups)['AGE']).toEqual([PmfmIds.AGE]);
  }, 60_000);

  it('knows the groups of parameters though their first answer is lost', async () => {
    isLost = vi.fn(() => false).mockReturnValueOnce(true);
    const groups = TestBed.inject(PmfmService).loadIdsGroupByParameterLabels(ParameterLabelGroups);
    expect((await groups)['AGE']).toEqual([PmfmIds.AGE]);
  }, 60_000);

  it('takes the vessels away that are no longer in use, and leaves those of the device', async () => {
    await start('admin@example.org');
    const vessels = TestBed.inject(VesselService);
    const newVessel = (name: string) =>
      Vessel.fromObject({
        statusId: StatusIds.ENABLE,
        vesselType: { id: 1 },
        features: {
          name: `Nordet ${name}`,
          exteriorMarking: name,
          startDate: '2026-01-01T00:00:00Z',
          basePortLocation: { id: 17 },
        },
        registration: { registrationCode: name, startDate: '2026-01-01T00:00:00Z' },
      } as EntitySource<Vessel>);
    const doubled = await vessels.save(newVessel('bis'));
    const scrapped = await vessels.save(newVessel('old'));
    await prepareTrips();
    await TestBed.inject(NetworkService).setForceOffline(true);
    await vessels.save(newVessel('new'));
    await TestBed.inject(NetworkService).setForceOffline(false);

    await vessels.deleteAll([doubled]);
    const stored = (await vessels.load(scrapped.id!))!;
    stored.statusId = StatusIds.DISABLE;
    await vessels.save(stored);
    isLost = (_request, body) => {
      if (!body.includes('VesselSnapshots')) return false;
      // One that was sent before the answer is there.
      const sent = { id: 7777, name: 'Nordet sent', vesselStatusId: StatusIds.TEMPORARY };
      void TestBed.inject(EntitiesStorage).save(sent, { entityName: VesselSnapshot.TYPENAME });
      return false;
    };
    await prepareTrips();
    await sail();
    const { data } = await TestBed.inject(VesselSnapshotService).suggest('Nordet');
    expect(data.map(({ name }) => name).sort()).toEqual(['Nordet', 'Nordet new', 'Nordet sent']);
  }, 60_000);

  it('leaves a program that is no longer in use to the records that name it, and offers it no more', async () => {
    await start('admin@example.org');
    await prepareTrips();
    const programs = TestBed.inject(ProgramService);
    const { data } = await programs.loadAll(0, 1, 'id', 'asc', { label: 'LOGBOOK' });
    const logbook = (await programs.load(data[0].id!))!;
    logbook.statusId = StatusIds.DISABLE;
    await programs.save(logbook);
    await prepareTrips();
    await sail();
    const read = await TestBed.inject(ProgramRefService).loadByLabel('LOGBOOK');
    expect(read?.strategies).toHaveLength(1);
    const offered = await TestBed.inject(ReferentialRefService).suggest('*', {
      entityName: 'Program',
    });
    const labels = offered.data.map(({ label }) => label);
    expect(labels).toContain('LANDED');
    expect(labels).not.toContain('LOGBOOK');
  }, 60_000);

  it('opens a new landing of a vessel that was seen before, and is no longer in use', async () => {
    await start('admin@example.org');
    const filter = { programLabel: 'AUCTION', startDate: '2025-01-01' };
    await prepareObservations({ filter });
    const { data } = await TestBed.inject(VesselSnapshotService).loadAll(0, 1, null, null, {
      searchText: 'An Avel Mor',
    });
    const vessels = TestBed.inject(VesselService);
    const vessel = (await vessels.load(data[0].id!))!;
    vessel.statusId = StatusIds.DISABLE;
    await vessels.save(vessel);
    await prepareObservations({ filter });
    await sail();
    const shown = TestBed.inject(VesselSnapshotService).load(vessel.id!, {
      fetchPolicy: 'cache-first',
    });
    await expect(shown).resolves.toMatchObject({ name: 'An Avel Mor' });
  }, 60_000);

  it('lists hauls and landings that have left, also when the device has sent many others since', async () => {
    const trips = TestBed.inject(TripService);
    const operations = TestBed.inject(OperationService);
    const visits = TestBed.inject(ObservedLocationService);
    const landings = TestBed.inject(LandingService);
    await TestBed.inject(NetworkService).setForceOffline(true);
    const startDateTime = '2026-04-01T06:00:00Z';
    const trip = await trips.save(
      Trip.fromObject({
        program: { id: 1, label: 'SEA-OBS' },
        vesselSnapshot: { id: 1 },
        departureDateTime: '2026-04-01T04:00:00Z',
        returnDateTime: '2026-04-02T04:00:00Z',
        departureLocation: { id: 17 },
        returnLocation: { id: 17 },
        gears: [{ rankOrder: 1, gear: { id: 6 } }],
      } as EntitySource<Trip>),
    );
    const haul = { tripId: trip.id, startDateTime, physicalGear: trip.gears![0] };
    await operations.save(Operation.fromObject(haul as unknown as OperationSource));
    const program = { id: 3, label: 'AUCTION' };
    const visit = await visits.save(
      ObservedLocation.fromObject({
        program,
        location: { id: 17 },
        startDateTime,
        observers: [{ id: 2 }],
      } as EntitySource<ObservedLocation>),
    );
    const landing = { program, vesselSnapshot: { id: 1 }, location: { id: 17 } };
    await landings.save(
      Landing.fromObject({
        ...landing,
        dateTime: startDateTime,
        observedLocationId: visit.id,
      } as EntitySource<Landing>),
    );
    await TestBed.inject(NetworkService).setForceOffline(false);
    const { id: tripId } = await trips.synchronize(trip);
    const { id: observedLocationId } = await visits.synchronize(visit);
    const others = Array.from({ length: 201 }, (_, i) => ({
      id: 9000 + i,
      updateDate: '2099-01-01',
    }));
    for (const type of [Operation.TYPENAME, Landing.TYPENAME]) {
      await TestBed.inject(Outbox).keepAnswers(type, others);
      await TestBed.inject(Outbox).keepAnswers(type, others);
    }
    await sail();
    const hauls = await firstValueFrom(operations.watchAllByTrip({ tripId }));
    expect(hauls.data).toHaveLength(1);
    const listed = await firstValueFrom(
      landings.watchAllByObservedLocation({ observedLocationId }),
    );
    expect(listed.data).toHaveLength(1);
    await expect(operations.load(hauls.data[0].id!)).rejects.toMatchObject({
      message: 'ERROR.NOT_ON_DEVICE',
    });
    await expect(landings.load(listed.data[0].id!)).rejects.toMatchObject({
      message: 'ERROR.NOT_ON_DEVICE',
    });
  }, 60_000);

  it('lists the landings of a visit in every order, though it was read in one', async () => {
    const landings = TestBed.inject(LandingService);
    const listed = async (offset: number, ...sort: [string, SortDirection]) => {
      const list = landings.watchAll(offset, 20, ...sort, { observedLocationId: 1 });
      const { data, total } = await firstValueFrom(list);
      return { names: data.map(({ vesselSnapshot }) => vesselSnapshot!.exteriorMarking), total };
    };
    const first = await listed(0, 'id', 'asc');
    const second = await listed(20, 'id', 'asc');
    const all = [...first.names, ...second.names];
    expect(all).toHaveLength(25);
    await sail();
    const turned = all.toReversed();
    expect(await listed(0, 'id', 'desc')).toEqual({ names: turned.slice(0, 20), total: 25 });
    expect((await listed(20, 'id', 'desc')).names).toEqual(turned.slice(20));
    expect((await listed(0, 'vessel', 'asc')).names).toEqual(all.toSorted().slice(0, 20));
  }, 60_000);

  it('asks the browser to keep what is on the device, each time: it refuses pages that are new to it', async () => {
    const persist = vi.fn(async () => false);
    Object.defineProperty(navigator, 'storage', { configurable: true, value: { persist } });
    await prepareTrips();
    await prepareObservations();
    expect(persist).toHaveBeenCalledTimes(2);
  }, 60_000);

  it('brings the distances to the coast', async () => {
    const distances = async () => {
      const filter = { entityName: 'DistanceToCoastGradient' };
      const { data } = await TestBed.inject(ReferentialRefService).suggest('*', filter);
      return data.map(({ label }) => label);
    };
    const online = await distances();
    await prepareTrips();
    await sail();
    expect(await distances()).toEqual(online);
  }, 60_000);

  const newPlace = async (label: string) => {
    const save = (entityName: string, levelId?: number) => {
      const source = { label, name: label, statusId: StatusIds.ENABLE, entityName, levelId };
      const record = ReferentialUtils.fromObject(source as EntitySource<Referential>);
      return TestBed.inject(ReferentialService).save(record);
    };
    const { id: levelId } = await save('LocationLevel');
    await save('Location', levelId);
    return levelId!;
  };
  const levelsOption = ProgramProperties.OBSERVED_LOCATION_LOCATION_LEVEL_IDS;
  async function letVisitsBeginAt(...levelIds: number[]): Promise<void> {
    const programs = TestBed.inject(ProgramService);
    const { data } = await programs.loadAll(0, 1, 'id', 'asc', { label: 'PORT-VISITS' });
    const program = (await programs.load(data[0].id!))!;
    program.properties[levelsOption.key] = levelIds.join();
    await programs.save(program);
  }
  const placesAt = async (levelIds: number[]) => {
    const filter = { entityName: 'Location', levelIds };
    return (await TestBed.inject(ReferentialRefService).suggest('*', filter)).data;
  };

  it('brings the places of the levels that a program has chosen for its visits', async () => {
    await start('admin@example.org');
    const levelId = await newPlace('QUAY');
    await letVisitsBeginAt(LocationLevelIds.PORT, levelId);
    await prepareObservations();
    await sail();
    expect(await placesAt([levelId])).toMatchObject([{ label: 'QUAY' }]);
    expect((await placesAt([LocationLevelIds.PORT])).length).toBeGreaterThan(1);
  }, 60_000);

  it.each(['query Persons', 'place of the new level'])(
    'leaves a place for visits when the next preparation ends at: %s',
    async (end) => {
      await start('admin@example.org');
      await letVisitsBeginAt(await newPlace(`BEFORE ${end}`));
      await prepareObservations();
      const levelId = await newPlace(`NEXT ${end}`);
      await letVisitsBeginAt(levelId);
      const lost = end.startsWith('query') ? end : `"levelIds":[${levelId}]`;
      isLost = (_request, body) => body.includes(lost);
      await expect(prepareObservations()).rejects.toBeDefined();
      await sail();
      const program = await TestBed.inject(ProgramRefService).loadByLabel('PORT-VISITS');
      expect(await placesAt(program!.getPropertyAsNumbers(levelsOption)!)).toHaveLength(1);
    },
    60_000,
  );

  it('brings no vessels observed in one program into the lists of another', async () => {
    const filter = { programLabel: 'AUCTION', startDate: '2025-01-01' };
    await prepareObservations({ filter });
    await sail();
    const observed = async (programLabel: string) => {
      const { data } = await firstValueFrom(
        TestBed.inject(LandingService).watchAll(0, 100, 'dateTime', 'desc', {
          programLabel,
          synchronizationStatus: 'SYNC',
          groupByVessel: true,
        }),
      );
      return data.map(({ vesselSnapshot }) => vesselSnapshot!.name);
    };
    expect(await observed('AUCTION')).toEqual(['An Avel Mor']);
    expect(await observed('PORT-VISITS')).toEqual([]);
  }, 60_000);
});
