/*
 * Writes two trips of one vessel to an Apollo cache with the trip policies and expects to read
 * them back unchanged.
 */
import { InMemoryCache, gql } from '@apollo/client/core';
import { TRIP_GRAPHQL_TYPE_POLICIES } from './trip-config';

const TRIPS = gql`
  query Trips {
    trips {
      id
      vesselSnapshot {
        id
        name
      }
    }
  }
`;

describe('The cache of trips', () => {
  it('keeps the name that a vessel had at the time of each trip', () => {
    const trip = (id: number, name: string) => ({
      id,
      vesselSnapshot: { id: 7, name, __typename: 'VesselSnapshotVO' },
      __typename: 'TripVO',
    });
    // Both snapshots have the identifier 7: stored under a key of type and id, the second would
    // replace the first, and both trips would read 'New name'.
    const data = { trips: [trip(1, 'Old name'), trip(2, 'New name')] };
    const cache = new InMemoryCache({ typePolicies: TRIP_GRAPHQL_TYPE_POLICIES });
    cache.writeQuery({ query: TRIPS, data });
    expect(cache.readQuery({ query: TRIPS })).toEqual(data);
  });
});
