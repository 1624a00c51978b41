/*
 * Exercises RootDataSynchroService through a minimal subclass, with a real EntitiesStorage on top
 * of a FakeStorage and plain objects in place of the network, account and referential services.
 * The spies are made once for the suite and reset before each test, so that call counts start at
 * zero. The import tests read from these spies how often the jobs ran and which date was noted.
 * The tests of stored records use negative numbers, which the service looks up on the device, and
 * then read back what the storage holds.
 */
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';
import { BehaviorSubject, lastValueFrom, toArray } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { sleep } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import { Department, EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { LOCAL_STORAGE_TYPE_POLICIES } from '@core/storage/entity-store-policy';
import { FakeStorage } from '@core/storage/fake-storage';
import { StorageService } from '@core/storage/storage.service';
import { TAB_LOCKS } from '@core/storage/tab-lock';
import { RootDataEntity } from '@data/model/root-data-entity';
import { PersonService } from '@referential/services/person.service';
import { PmfmService } from '@referential/services/pmfm.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { isRootDataSynchroService, RootDataSynchroService } from './root-data-synchro.service';

class Haul extends RootDataEntity {
  override __typename?: string = 'HaulVO';
  catches?: string[];

  override fromObject(source: EntitySource<Haul>): void {
    super.fromObject(source);
    // The array is shared with the source, not copied.
    this.catches = source.catches as string[];
  }
}

@Injectable({ providedIn: 'root' })
class HaulService extends RootDataSynchroService<Haul> {
  protected readonly featureName = 'haul';

  constructor() {
    // No queries are needed, since what the tests do stays on the device; GraphqlService is an
    // empty object here.
    super(Haul, { queries: {} });
  }

  /**
   * The base class leaves this abstract. It also has to be a function for isRootDataSynchroService
   * to accept the service.
   */
  async synchronize(haul: Haul): Promise<Haul> {
    return haul;
  }
}

const OFFICE = Department.fromObject({ id: 7 });

describe('A service of records made on the device', () => {
  const executeImport = vi.fn();
  const markOfflineFeatureAsSync = vi.fn();
  const lastUpdateDate = vi.fn();
  let service: HaulService;
  let entities: EntitiesStorage;

  beforeEach(async () => {
    // A failing import logs its error through console.error; the spy keeps the expected one out of
    // the test output.
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    markOfflineFeatureAsSync.mockReset();
    lastUpdateDate.mockReset().mockResolvedValue(dayjs('2026-01-01'));
    // Reports a progress of 3 where it is given a subject, then ends a little later, so that an
    // import is still running when a second caller asks for it.
    executeImport.mockReset().mockImplementation(async (progression?: BehaviorSubject<number>) => {
      progression?.next(3);
      await sleep(1);
    });
    // One spy serves all five imported services, so its call count is the number of import jobs
    // that were started.
    const imports = { useValue: { executeImport } };
    TestBed.configureTestingModule({
      providers: [
        { provide: StorageService, useValue: new FakeStorage() },
        { provide: TAB_LOCKS, useValue: null },
        { provide: ENVIRONMENT, useValue: { production: true } },
        {
          provide: LOCAL_STORAGE_TYPE_POLICIES,
          useValue: { HaulVO: { mode: 'by-id', lightFieldsExcludes: ['catches'] } },
        },
        { provide: GraphqlService, useValue: {} },
        { provide: AccountService, useValue: { account: { department: OFFICE } } },
        { provide: PlatformService, useValue: { ready: async () => undefined } },
        { provide: NetworkService, useValue: { online: true, clearCache: async () => undefined } },
        {
          provide: LocalSettingsService,
          useValue: { hasOfflineFeature: () => false, markOfflineFeatureAsSync },
        },
        { provide: ReferentialRefService, useValue: { executeImport, lastUpdateDate } },
        { provide: PersonService, ...imports },
        { provide: VesselSnapshotService, ...imports },
        { provide: ProgramRefService, ...imports },
        { provide: PmfmService, ...imports },
      ],
    });
    service = TestBed.inject(HaulService);
    entities = TestBed.inject(EntitiesStorage);
    await entities.start();
  });

  const record = (id: number) => ({ id, __typename: 'HaulVO', catches: ['cod'] });
  // With fullLoad the rows also have the fields that the policy excludes from lists, here the
  // catches.
  const listed = async (trash?: boolean) =>
    (await entities.loadAll<Haul>(trash ? 'Trash#HaulVO' : 'HaulVO', {}, { fullLoad: true })).data;

  it('imports once for all who ask, up to the maximum, and dates it as the server did at its start', async () => {
    // The first job moves the server's date forward. The service asks for that date before any job
    // runs, so it must still note the first of January.
    executeImport.mockImplementationOnce(async () => {
      lastUpdateDate.mockResolvedValue(dayjs('2026-01-02'));
    });
    const running = service.executeImport({ maxProgression: 50 });
    const steps = lastValueFrom(running.pipe(toArray()));
    // The second caller gets the running import with its maximum of 50, although it asked for
    // none.
    expect(service.executeImport()).toBe(running);
    // Five imports, persisting and clearing the cache make seven jobs with a share of trunc(50 /
    // 7) = 7 each. They reach 49 at most, and the closing step adds the 50.
    expect((await steps).at(-1)).toBe(50);
    expect(executeImport).toHaveBeenCalledTimes(5);
    const [[name, date]] = markOfflineFeatureAsSync.mock.calls;
    expect(name).toBe('haul');
    expect(date.format('YYYY-MM-DD')).toBe('2026-01-01');
    // The end of an import clears the shared one, so the next call creates another.
    expect(service.executeImport()).not.toBe(running);
  });

  it('does not pass for ready when a part of the import has failed', async () => {
    const error = { code: 5, message: 'ERROR.UNKNOWN_NETWORK_ERROR' };
    executeImport.mockRejectedValue(error);
    await expect(lastValueFrom(service.executeImport())).rejects.toBe(error);
    // The jobs run one after the other, so the first failure keeps the remaining four from
    // starting, and also the closing step that notes the date.
    expect(executeImport).toHaveBeenCalledTimes(1);
    expect(markOfflineFeatureAsSync).not.toHaveBeenCalled();
    executeImport.mockResolvedValue(undefined);
    await lastValueFrom(service.executeImport());
    expect(markOfflineFeatureAsSync).toHaveBeenCalled();
  });

  it('completes and trashes whole records, whatever their list rows lack', async () => {
    await entities.saveAll([record(-1), record(-2)], { entityName: 'HaulVO' });
    await entities.persist();
    const { data: rows } = await entities.loadAll<Haul>('HaulVO');
    // Proves that the rows really lack the catches; otherwise the checks below would pass even if
    // the service saved the rows themselves.
    expect(rows[0].catches).toBeFalsy();
    await service.terminate(Haul.prototype.clone.call(Object.assign(new Haul(), rows[0])) as Haul);
    // The first row was made ready to be sent and the other goes to the trash, so each list below
    // must hold exactly one record.
    await service.deleteAll(rows.map((row) => Object.assign(new Haul(), row)).slice(1));
    expect(await listed()).toMatchObject([
      { catches: ['cod'], synchronizationStatus: 'READY_TO_SYNC' },
    ]);
    // The date is set as an ISO string at the moment of deletion; the record had none before.
    expect(await listed(true)).toMatchObject([
      { catches: ['cod'], updateDate: expect.any(String) },
    ]);
  });

  it('gives the department of the user to the children of a record that has none', () => {
    const parent = new Haul();
    const [own, missing] = [
      Object.assign(new Haul(), { recorderDepartment: { id: 2 } }),
      new Haul(),
    ];
    // The parent has no department to hand down. The child with department 2 keeps it, and the
    // other gets 7 from the account.
    service.fillRecorderDepartment([own, missing], parent.recorderDepartment);
    expect([own, missing].map((child) => child.recorderDepartment?.id)).toEqual([2, 7]);
  });

  it('has offline data as soon as one record is on the device', async () => {
    // The settings deny having the feature throughout, so the answer depends on the count of
    // stored records alone.
    expect(await service.hasOfflineData()).toBe(false);
    await entities.save(record(-1));
    expect(await service.hasOfflineData()).toBe(true);
    // A negative number is looked up on the device only, and a missing record is an error there,
    // not undefined.
    await expect(service.load(-3)).rejects.toMatchObject({ code: 200 });
    expect(isRootDataSynchroService(service)).toBe(true);
  });
});
