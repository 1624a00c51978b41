/*
 * Runs a minimal subclass of the service against a fake connection, to check what the base class
 * adds. The subclass has list queries only, so loading by id has to take the way through the list.
 * Each test starts with an established connection and an empty request log, then compares results
 * with the variables that were sent.
 */
import { provideHttpClient } from '@angular/common/http';
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { FakeConnection } from '@core/network/connection-fixture';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { Program } from '@referential/model/program';
import { BaseReferentialService } from './base-referential.service';

/**
 * The alias `data` is the field that the fake answer fills.
 */
const loadAll = gql`
  query Programs($offset: Int, $size: Int, $sortBy: String, $filter: ProgramFilterVOInput!) {
    data: programs(offset: $offset, size: $size, sortBy: $sortBy, filter: $filter) {
      id
      label
    }
  }
`;

@Injectable({ providedIn: 'root' })
class ProgramService extends BaseReferentialService<Program> {
  constructor() {
    // No `load` query is given, which is what sends load() to the list. The same document serves
    // with and without total.
    super(Program, { queries: { loadAll, loadAllWithTotal: loadAll } });
  }
}

describe('BaseReferentialService', () => {
  let connection: FakeConnection;
  let service: ProgramService;

  beforeEach(async () => {
    connection = new FakeConnection();
    // Records exist for ids below 9. A filter without id gets record 1, so a suggestion finds one
    // record.
    connection.answer = ({ variables }) => {
      const { id = 1 } = variables['filter'] as { id?: number };
      return { data: id < 9 ? [{ id, label: 'P', __typename: 'ProgramVO' }] : [] };
    };
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        connection.providers(),
        { provide: PlatformService, useValue: { ready: async () => undefined } },
      ],
    });
    service = TestBed.inject(ProgramService);
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
    // Emptied in place, because the connection keeps this array; requests from the start don't
    // count in the tests.
    connection.requests.length = 0;
  });

  it('finds one record through its list when there is no other query', async () => {
    // Id 5 comes back as an entity, and the empty list for id 9 becomes undefined.
    expect(await service.load(5)).toBeInstanceOf(Program);
    expect(await service.load(9)).toBeUndefined();
    expect(connection.requests[0].variables).toMatchObject({ size: 1, filter: { id: 5 } });
  });

  it.each([
    ['ab', { size: 10, filter: { searchText: 'ab' } }],
    ['*', { size: 30 }],
    ['', { size: 30 }],
  ])('suggests for "%s" what the server finds', async (value, variables) => {
    // No order is passed along, so the search attribute 'name' becomes the order. A text asks for
    // 10 records, a star or nothing for 30.
    expect((await service.suggest(value, { searchAttribute: 'name' })).data).toHaveLength(1);
    expect(connection.requests).toMatchObject([{ variables: { sortBy: 'name', ...variables } }]);
  });

  it('suggests a chosen record alone', async () => {
    const chosen = Program.fromObject({ id: 3 });
    // A value that is already a record is its own answer, so no request goes out.
    expect(await service.suggest(chosen)).toEqual({ data: [chosen] });
    expect(connection.requests).toEqual([]);
  });

  it('takes records for the same by identifier or label', () => {
    // The same id is enough despite different labels, a shared label is enough when one id is
    // missing, and two empty labels prove nothing.
    expect(service.equals({ id: 1, label: 'A' }, { id: 1, label: 'B' })).toBe(true);
    expect(service.equals({ label: 'A' }, { id: 1, label: 'A' })).toBe(true);
    expect(service.equals({ label: '' }, { label: '' })).toBe(false);
  });
});
