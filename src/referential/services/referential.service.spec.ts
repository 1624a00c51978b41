/*
 * Runs the reference record services against a fake connection that answers from a small table
 * held in `rows`. Before each test the table goes back to one row, id 1 with label 'XBR', and the
 * network is started. Saves and deletes change `rows` through `answer`, so a later list or count
 * shows what really reached the server. The tests cover cache updates, pairing of saved records
 * with their answers, refusals without a network or a single table, label checks and joined lists.
 */
import { provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import {
  GRAPHQL_TYPE_POLICIES,
  REFERENTIAL_GRAPHQL_TYPE_POLICIES,
} from '@core/config/graphql-type-policies';
import { EntitySource, Referential } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { FakeConnection, FakeRequest } from '@core/network/connection-fixture';
import { NetworkService } from '@core/network/network.service';
import { ReferentialErrorCodes } from '@core/services/referential-error-codes';
import { ReferentialFilterInput } from '@core/model/referential-filter';
import { ReferentialRefService } from './referential-ref.service';
import { ReferentialService } from './referential.service';

type Row = EntitySource<Referential>;

describe('ReferentialService', () => {
  let connection: FakeConnection;
  let service: ReferentialService;
  let refs: ReferentialRefService;
  let rows: Row[];

  // An undefined `id` stands for a record that the server does not know yet.
  const port = (id: number | undefined, label: string) =>
    Object.assign(new Referential(), { id, label, entityName: 'Location' });

  /** A server with one table. */
  function answer({ operationName, variables }: FakeRequest): unknown {
    const { searchJoin, label } = (variables['filter'] ?? {}) as ReferentialFilterInput;
    switch (operationName) {
      case 'SaveReferentials': {
        // A new row gets 10 plus its position in the whole batch, not a running number: for ids
        // [none, 1, none] the result is 10, 1, 12.
        const saved = (variables['referentials'] as Row[]).map((row, index) => ({
          ...answerRow({ ...row, id: row.id ?? 10 + index }),
          updateDate: '2024-01-01T00:00:00Z',
        }));
        // A saved row replaces the one with its id and moves to the end. The spread copies the
        // rows before `reverse()` turns the answer around in place, so the table keeps the order
        // of the request.
        rows = [...rows.filter(({ id }) => !saved.some((row) => row.id === id)), ...saved];
        // In an order of its own.
        return { saveReferentials: saved.reverse() };
      }
      case 'deleteReferentials':
        rows = rows.filter(({ id }) => !(variables['ids'] as number[]).includes(id!));
        return { deleteReferentials: true };
      // Lists and counts share this answer, since a count reads only `total`. With a join, the
      // label is replaced while the id stays the same, which is what could mix up a cache.
      default: {
        const data = rows
          .filter((row) => !label || row.label === label)
          .map((row) => answerRow(searchJoin ? { ...row, label: `${searchJoin} label` } : row));
        return { data, total: data.length };
      }
    }
  }

  function answerRow(row: Row): Row {
    // Fields that the row lacks are answered as null instead of being left out, because Apollo's
    // cache treats an absent field as missing data.
    const fields =
      'name description comments updateDate creationDate validityStatusId levelId rankOrder';
    const empty = Object.fromEntries(fields.split(' ').map((field) => [field, null]));
    return { ...empty, statusId: 1, ...row, __typename: 'ReferentialVO' } as Row;
  }

  beforeEach(async () => {
    connection = new FakeConnection();
    connection.answer = answer;
    rows = [port(1, 'XBR')];
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        connection.providers(),
        { provide: GRAPHQL_TYPE_POLICIES, useValue: REFERENTIAL_GRAPHQL_TYPE_POLICIES },
      ],
    });
    service = TestBed.inject(ReferentialService);
    refs = TestBed.inject(ReferentialRefService);
    // The connection has to settle before a test begins, or its first request could run while the
    // network is still starting.
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
  });

  const filter = { entityName: 'Location' };

  it('shows what is saved and deleted in open lists and in searches made before', async () => {
    // Each emission is kept as its labels followed by the total, such as 'XBR,1'.
    const seen: string[] = [];
    service
      .watchAll(0, 10, null, null, filter)
      .subscribe(({ data, total }) => seen.push([...data.map((row) => row.label), total].join()));
    const search = async () =>
      (await refs.loadAll(0, 10, null, null, filter)).data.map(({ label }) => label);
    await vi.waitFor(() => expect(seen).toEqual(['XBR,1']));
    expect(await search()).toEqual(['XBR']);

    const [created] = await service.saveAll([port(undefined, 'XLO')]);
    await vi.waitFor(() => expect(seen.at(-1)).toBe('XBR,XLO,2'));
    expect(await search()).toEqual(['XBR', 'XLO']);

    // `created` is the instance passed to `saveAll`, which now has id 10, so this save renames the
    // row and the total stays 2.
    created.label = 'XLR';
    await service.save(created);
    await vi.waitFor(() => expect(seen.at(-1)).toBe('XBR,XLR,2'));

    // The record without an id is left out of the request; only id 1 is deleted.
    await service.deleteAll([port(1, 'XBR'), port(undefined, 'new')]);
    await vi.waitFor(() => expect(seen.at(-1)).toBe('XLR,1'));
    expect(await search()).toEqual(['XLR']);
    // One emission for the first load and one for each of the three changes: a change must not
    // make the list emit twice.
    expect(seen).toHaveLength(4);
  });

  it('gives each saved record its own identifier and date', async () => {
    // The answers arrive as C, B, A. Pairing them by position would give A the id 12 and C the id
    // 10.
    const saved = [port(undefined, 'A'), port(1, 'B'), port(undefined, 'C')];
    await service.saveAll(saved);
    expect(saved.map(({ id }) => id)).toEqual([10, 1, 12]);
    expect(saved[1].updateDate?.toISOString()).toBe('2024-01-01T00:00:00.000Z');
  });

  it('refuses changes while the server cannot be reached, and never sends them later', async () => {
    connection.changeDevice('none');
    const refusal = { code: expect.any(Number), message: 'ERROR.NETWORK_REQUIRED' };
    await expect(service.saveAll([port(1, 'XLO')])).rejects.toEqual(refusal);
    await expect(service.deleteAll([port(1, 'XBR')])).rejects.toEqual(refusal);
    // Once the connection is back and settled, a change that had been queued would show in `rows`.
    connection.changeDevice('wifi');
    await TestBed.inject(ConnectionSequence).settled();
    expect(rows).toMatchObject([{ id: 1, label: 'XBR' }]);
  });

  it('sends nothing that is not of one table', async () => {
    const code = (name: keyof typeof ReferentialErrorCodes) => ({
      code: ReferentialErrorCodes[name],
    });
    const mixed = [port(1, 'A'), Object.assign(port(2, 'B'), { entityName: 'Gear' })];
    const unnamed = Object.assign(port(2, 'B'), { entityName: undefined });
    // Clears what was logged during the setup, so that the empty list at the end speaks for these
    // calls alone.
    connection.requests.length = 0;
    await expect(service.saveAll(mixed)).rejects.toMatchObject(code('SAVE_REFERENTIAL_ERROR'));
    await expect(service.save(unnamed)).rejects.toMatchObject(code('SAVE_REFERENTIAL_ERROR'));
    await expect(service.deleteAll(mixed)).rejects.toMatchObject(code('DELETE_REFERENTIAL_ERROR'));
    await expect(service.existsByLabel('', filter)).rejects.toMatchObject(
      code('LOAD_REFERENTIAL_ERROR'),
    );
    // `watchAll` checks its filter before it creates the observable, so the error is thrown by the
    // call itself and not sent to a subscriber.
    expect(() => service.watchAll(0, 10)).toThrow(
      expect.objectContaining(code('LOAD_REFERENTIAL_ERROR')),
    );
    expect(await service.deleteAll([port(undefined, 'new')])).toBeUndefined();
    expect(connection.requests).toEqual([]);
  });

  it('finds out whether a label is taken', async () => {
    expect(await service.existsByLabel('XBR', filter)).toBe(true);
    expect(await service.existsByLabel('XLO', filter)).toBe(false);
  });

  it('keeps the labels of joined records out of plain lists', async () => {
    await refs.loadAll(0, 10, null, null, filter);
    // The plain list is loaded before and after the joined ones. All of them answer with id 1, so
    // a cached joined answer would turn 'XBR' into 'TaxonGroup label' in the last check.
    const joined = { ...filter, searchJoin: 'TaxonGroup' };
    const expected = { entityName: 'LocationTaxonGroup', label: 'TaxonGroup label' };
    expect((await service.loadAll(0, 10, null, null, joined)).data).toMatchObject([expected]);
    expect((await refs.loadAll(0, 10, null, null, joined)).data).toMatchObject([expected]);
    expect((await refs.loadAll(0, 10, null, null, filter)).data).toMatchObject([{ label: 'XBR' }]);
  });
});
