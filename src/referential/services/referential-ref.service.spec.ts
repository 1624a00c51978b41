/*
 * Runs the service against a fake connection that answers from in-memory tables, with the real
 * storage and network services injected around it. Each test starts from freshly built tables and
 * a settled connection, then changes the tables, the answer or the network state to set its case.
 * What the service sent is read back from connection.requests, which shows whether a result came
 * from the server or from the device.
 */
import { provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { BehaviorSubject, firstValueFrom, skip } from 'rxjs';
import {
  GRAPHQL_TYPE_POLICIES,
  REFERENTIAL_GRAPHQL_TYPE_POLICIES,
} from '@core/config/graphql-type-policies';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { FakeConnection, FakeRequest } from '@core/network/connection-fixture';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { TAB_LOCKS } from '@core/storage/tab-lock';
import { LocationLevelIds } from '@core/model/model-constants';
import { ReferentialErrorCodes } from '@core/services/referential-error-codes';
import { ReferentialFilterInput } from '@core/model/referential-filter';
import { ReferentialRefService } from './referential-ref.service';

interface Row {
  id: number;
  label: string;
  name: string;
  levelId?: number;
  taxonGroupIds?: number[];
}

/**
 * The fields that a fake record must answer, even if with null, because the queries select more
 * than a Row holds.
 */
const FIELDS =
  'name description comments updateDate creationDate statusId validityStatusId levelId rankOrder referenceTaxonId isReferent taxonGroupIds';

describe('ReferentialRefService', () => {
  let connection: FakeConnection;
  let service: ReferentialRefService;
  let network: NetworkService;
  let tables: Record<string, Row[]>;

  /** A server that sorts by identifier and knows no filter but the join. */
  function answer({ operationName, variables }: FakeRequest): unknown {
    // This query has neither a table nor pages, so it is answered before the variables are read.
    if (operationName === 'LastUpdateDate') return { lastUpdateDate: '2024-01-01T00:00:00Z' };
    // Taxon name queries send no entityName, hence the default.
    const { entityName = 'TaxonName', offset, size, filter } = variables as Record<string, string>;
    const { searchJoin } = (filter ?? {}) as unknown as ReferentialFilterInput;
    // A joined search has a table of its own: Metier with the join TaxonGroup reads
    // tables['MetierTaxonGroup'].
    const rows = tables[`${entityName}${searchJoin ?? ''}`];
    // A table that is not set up answers with an error, which is how a test makes an import fail.
    if (!rows) return { code: 500, message: `No ${entityName}` };
    const __typename = operationName === 'TaxonNames' ? 'TaxonNameVO' : 'ReferentialVO';
    const empty = Object.fromEntries(FIELDS.split(' ').map((field) => [field, null]));
    // Later spreads win: nulls first, then the status, then what the row itself gives.
    const data = rows
      .slice(Number(offset), Number(offset) + Number(size))
      .map((row) => ({ ...empty, statusId: 1, ...row, entityName, __typename }));
    // The count is that of the whole table, not of the page, and goes just to operations that ask
    // for it.
    return { data, ...(operationName.endsWith('WithTotal') ? { total: rows.length } : {}) };
  }

  // Identifiers run from 1 to count without gaps, so the expected ones can be worked out from the
  // row function.
  const many = (count: number, row: (id: number) => Omit<Row, 'id'>) =>
    Array.from({ length: count }, (_, index) => ({ id: index + 1, ...row(index + 1) }));

  const requestsOf = (entityName: string) =>
    connection.requests.filter(({ variables }) => variables['entityName'] === entityName);

  // The answer and the tables must be in place before the network starts, and the connection must
  // settle before a test runs, or its start could mix with the requests that a test counts.
  beforeEach(async () => {
    connection = new FakeConnection();
    connection.answer = answer;
    tables = Object.fromEntries(
      'Gear Metier TaxonGroup Department QualityFlag SaleType VesselType DistanceToCoastGradient'
        .split(' ')
        .map((name) => [name, [{ id: 1, label: name, name }]]),
    );
    tables['MetierTaxonGroup'] = [{ id: 1, label: 'DEF', name: 'Demersal fish' }];
    // With 2500 rows the import needs several pages. Rows 7 and 8 stand out by name and by level,
    // so that a search for either has one possible result.
    tables['Location'] = many(2500, (id) => ({
      label: `L${id}`,
      name: id === 7 ? 'Saint-Malo' : `Harbour ${id}`,
      levelId: id === 8 ? LocationLevelIds.COUNTRY : LocationLevelIds.PORT,
    }));
    // The remainder puts two species in each group: 7 and 1007 both fall in group 7.
    tables['TaxonName'] = many(2000, (id) => ({
      label: `T${id}`,
      name: `Species ${id}`,
      taxonGroupIds: [id % 1000],
    }));
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        connection.providers(),
        { provide: GRAPHQL_TYPE_POLICIES, useValue: REFERENTIAL_GRAPHQL_TYPE_POLICIES },
        { provide: TAB_LOCKS, useValue: null },
      ],
    });
    service = TestBed.inject(ReferentialRefService);
    network = TestBed.inject(NetworkService);
    await network.start();
    await TestBed.inject(ConnectionSequence).settled();
  });

  /** The labels that a field offers. */
  async function suggest(value: string, entityName = 'Location', filter = {}): Promise<unknown[]> {
    const { data } = await service.suggest(value, { entityName, ...filter });
    return data.map(({ label }) => label);
  }

  it('imports whole tables, from which forms are served without the network', async () => {
    // Starts at 10 to show that the import adds to the progress. With 11 tables, 120 is cut into
    // 12 shares of 10; the 11 used add 110, which gives 120.
    const progression = new BehaviorSubject(10);
    await service.executeImport(progression, { maxProgression: 120 });
    expect(progression.value).toBeCloseTo(120);
    // The count is asked with the first page alone.
    expect(requestsOf('Location').map(({ operationName }) => operationName)).toEqual([
      'ReferentialsWithTotal',
      'Referentials',
      'Referentials',
    ]);

    await network.setForceOffline(true);
    // Emptied here so that the last check of this test proves that no read below reached the
    // server.
    connection.requests.length = 0;
    // A page of one still tells the total of the whole table.
    expect(await service.loadAll(0, 1, null, null, { entityName: 'Location' })).toMatchObject({
      total: 2500,
    });
    expect(await suggest('saint')).toEqual(['L7']);
    // Eleven labels match, L249 and L2490 to L2499, so the ten returned show the limit of the
    // page.
    expect(await suggest('L249', 'Location', { searchAttributes: ['label', 'name'] })).toHaveLength(
      10,
    );
    expect(await suggest('*', 'Location', { levelId: LocationLevelIds.COUNTRY })).toEqual(['L8']);
    expect(await suggest('', 'Metier')).toEqual(['Metier']);
    const joined = { entityName: 'Metier', searchJoin: 'TaxonGroup' };
    // The joined records lie in their own table on the device, and a search for plain Metier
    // doesn't return them.
    expect((await service.suggest('dem', joined)).data).toMatchObject([
      { label: 'DEF', entityName: 'MetierTaxonGroup' },
    ]);
    expect(await service.loadById(7, 'Location')).toMatchObject({ name: 'Saint-Malo' });
    // A table that was never imported gives no record rather than an error.
    expect(await service.loadById(7, 'Program')).toBeUndefined();

    expect((await service.suggestTaxonNames('species 1999')).data).toMatchObject([{ id: 1999 }]);
    const ofGroup = await service.loadAllTaxonNames(0, 10, 'id', 'asc', { taxonGroupId: 7 });
    expect(ofGroup.data.map(({ id }) => id)).toEqual([7, 1007]);
    expect(connection.requests).toEqual([]);
  }, 20_000);

  it('ends an import at the first failure and keeps what it has', async () => {
    // This table is fourth in the import order: Location, Gear and Metier are stored before it,
    // and TaxonGroup would come next.
    delete tables['MetierTaxonGroup'];
    const entities = TestBed.inject(EntitiesStorage);
    await entities.saveAll([{ id: 99 }], { entityName: 'TaxonGroupVO' });
    await expect(service.executeImport(new BehaviorSubject(0))).rejects.toMatchObject({
      code: ReferentialErrorCodes.LOAD_REFERENTIAL_ERROR,
    });
    expect((await entities.loadAll('MetierVO')).total).toBe(1);
    // The old record survives because the import ended before its table was asked for.
    expect((await entities.loadAll('TaxonGroupVO')).data).toEqual([{ id: 99 }]);
    expect(requestsOf('TaxonGroup')).toEqual([]);
  });

  it('without the network, follows the records on the device, and asks the server only when told to', async () => {
    await network.setForceOffline(true);
    const filter = { entityName: 'Gear' };
    // Subscribes before the save. The first emission, the table while still empty, is skipped, so
    // the promise waits for the change.
    const next = firstValueFrom(service.watchAll(0, 10, null, null, filter).pipe(skip(1)));
    await vi.waitFor(async () =>
      expect((await service.loadAll(0, 10, null, null, filter)).total).toBe(0),
    );
    await TestBed.inject(EntitiesStorage).saveAll([{ id: 5, label: 'OTB' }], {
      entityName: 'GearVO',
    });
    expect(await next).toMatchObject({ data: [{ id: 5, label: 'OTB' }], total: 1 });
    // The server's row comes back, not the OTB saved on the device: the policy outweighs the
    // forced offline state.
    const online = service.loadAll(0, 10, null, null, filter, { fetchPolicy: 'network-only' });
    expect((await online).data).toMatchObject([{ label: 'Gear' }]);
  });

  it('groups records by level, and asks nothing for a group without levels', async () => {
    const levelLabels = { AGE: ['AGE'], SEX: ['SEX', 'GENDER'], WEIGHT: [] };
    const groups = await service.loadAllGroupByLevels({ entityName: 'Gear' }, { levelLabels });
    // The fake server ignores levels, so both groups get the same row; the requests checked next
    // show that the levels were sent.
    expect(groups).toMatchObject({ AGE: [{ id: 1 }], SEX: [{ id: 1 }], WEIGHT: [] });
    expect(requestsOf('Gear').map(({ variables }) => variables['filter'])).toMatchObject([
      { levelLabels: ['AGE'] },
      { levelLabels: ['SEX', 'GENDER'] },
    ]);
    // Neither kind of levels is given, which is refused just as both together would be.
    await expect(service.loadAllGroupByLevels({ entityName: 'Gear' }, {})).rejects.toThrow(
      'one (and only one) required',
    );
  });

  it('tells when reference data last changed, or nothing when the server fails', async () => {
    expect((await service.lastUpdateDate())?.toISOString()).toBe('2024-01-01T00:00:00.000Z');
    connection.answer = () => ({ code: 500, message: 'Down' });
    expect(await service.lastUpdateDate()).toBeUndefined();
  });

  it('needs to know the table', async () => {
    const code = ReferentialErrorCodes.LOAD_REFERENTIAL_ERROR;
    await expect(service.loadAll(0, 10)).rejects.toMatchObject({ code });
    // The call itself throws here, while loadAll, being async, rejects its promise.
    expect(() => service.watchAll(0, 10)).toThrow(expect.objectContaining({ code }));
  });
});
