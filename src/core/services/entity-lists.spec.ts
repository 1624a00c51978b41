/*
 * Checks that open lists follow saves and deletions when the entity service runs over a fake
 * connection. The fake server answers from three fixed rows that no mutation changes, so a new or
 * vanished record in a list can come only from the service patching the cache. One list is watched
 * with its total and one without, and both must stay in step.
 */
import { provideHttpClient } from '@angular/common/http';
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { gql } from '@apollo/client/core';
import { EntitySource, Referential } from '@core/model';
import { FakeConnection } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { BaseEntityService } from './base-entity.service';

const queries = {
  loadAll: gql`
    query Trips($offset: Int, $size: Int) {
      data: trips(offset: $offset, size: $size) {
        id
        label
      }
    }
  `,
  loadAllWithTotal: gql`
    query TripsWithTotal($offset: Int, $size: Int) {
      data: trips(offset: $offset, size: $size) {
        id
        label
      }
      total: tripsCount
    }
  `,
};
/**
 * Only the plural forms are given. The deletion does not name its result `data`, which does no
 * harm because the service does not read that result.
 */
const mutations = {
  saveAll: gql`
    mutation SaveTrips($data: [TripVOInput]) {
      data: saveTrips(trips: $data) {
        id
        label
      }
    }
  `,
  deleteAll: gql`
    mutation DeleteTrips($ids: [Int]) {
      deleteTrips(ids: $ids)
    }
  `,
};

@Injectable({ providedIn: 'root' })
class TripService extends BaseEntityService<Referential> {
  constructor() {
    super(Referential, { queries, mutations });
  }
}

describe('Open lists of an entity service', () => {
  let service: TripService;

  const trip = (id: number | undefined, label: string) =>
    Object.assign(new Referential(), { id, label });

  // Returns the array at once and fills it with each emission, as labels followed by the total: 'c
  // d 4'. Without a total, `join` leaves a blank at the end, which `trim` removes.
  function watch(offset: number, withTotal: boolean): string[] {
    const seen: string[] = [];
    service
      .watchAll(offset, 2, null, null, null, { withTotal })
      .subscribe(({ data, total }) =>
        seen.push([...data.map(({ label }) => label), total].join(' ').trim()),
      );
    return seen;
  }

  beforeEach(async () => {
    const connection = new FakeConnection();
    // With an offset of 2 and a size of 2, the page holds 'c' alone.
    const rows = [trip(1, 'a'), trip(2, 'b'), trip(3, 'c')];
    // A record sent without identifier is new and gets 4, the next after the three rows.
    const toAnswer = ({ id, label }: EntitySource<Referential>) => ({
      id: id ?? 4,
      label,
      __typename: 'TripVO',
    });
    connection.answer = ({ operationName, variables }) => {
      const { offset, size, data } = variables as {
        offset: number;
        size: number;
        data: Referential[];
      };
      if (operationName === 'SaveTrips') return { data: data.map(toAnswer) };
      if (operationName === 'DeleteTrips') return { deleteTrips: true };
      return { data: rows.slice(offset, offset + size).map(toAnswer), total: rows.length };
    };
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        connection.providers(),
        { provide: PlatformService, useValue: { ready: async () => undefined, mobile: false } },
      ],
    });
    service = TestBed.inject(TripService);
    // Deletions are refused while offline, so the connection has to be up before the test begins.
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
  });

  it('follow each save and deletion, with their total', async () => {
    const plain = watch(2, false);
    const counted = watch(2, true);
    await vi.waitFor(() => expect([plain, counted]).toEqual([['c'], ['c 3']]));

    // `created` is the entity handed in, now with the identifier 4. Without it the deletion below
    // would send nothing.
    const [created] = await service.saveAll([trip(undefined, 'd')]);
    await vi.waitFor(() => expect([plain.at(-1), counted.at(-1)]).toEqual(['c d', 'c d 4']));
    // A record of another page is no new one.
    await service.saveAll([trip(1, 'renamed')]);
    await service.deleteAll([created]);
    // Had 'renamed' been added to the lists, it would still stand here after the deletion of 4.
    await vi.waitFor(() => expect([plain.at(-1), counted.at(-1)]).toEqual(['c', 'c 3']));
  });
});
