/*
 * Tests the vessel operations through a running peer, the way a client reaches them. One peer and
 * one admin login serve all cases, and a reset before each case lets it change the sample vessels
 * freely. Cases read a vessel in the full shape, alter it and send it back, because a save is
 * compared with the date of the last change.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { startPeer, type RunningPeer } from '../server';
import { TestClient } from '../test-client';

interface Period {
  id: number;
  startDate: string;
  endDate: string | null;
  name: string;
}
interface Vessel {
  id: number;
  updateDate: string;
  comments: string | null;
  features: Period;
  registration: object | null;
}

const VESSEL = `{
  id updateDate comments statusId vesselType { id }
  features { id startDate endDate name exteriorMarking basePortLocation { id } }
  registration { id startDate endDate registrationCode }
}`;
const SAVE = `mutation ($data: [VesselVOInput]!) { data: saveVessels(vessels: $data) ${VESSEL} }`;
const HISTORY = `query ($id: Int!) {
  vesselFeaturesHistory(vesselId: $id, sortBy: "startDate") { id name endDate }
}`;

let peer: RunningPeer;
let admin: TestClient;

beforeAll(async () => {
  peer = await startPeer({ test: true });
  admin = await TestClient.login(peer.url, 'admin@example.org');
});
beforeEach(() => admin.test('reset'));
afterAll(() => peer.close());

const list = (filter: object, sortBy?: string) =>
  admin.read<Vessel[]>(
    `query ($filter: VesselFilterVOInput, $sortBy: String) {
      vessels(filter: $filter, sortBy: $sortBy, size: -1) ${VESSEL}
    }`,
    { filter, sortBy },
  );
const find = async (searchText: string) => (await list({ searchText }))[0];

/**
 * Gives undefined when the request went well. The message of an error is expected to be JSON with
 * a code; any other text makes the parsing throw and the case fail.
 */
async function codeOf(
  client: TestClient,
  query: string,
  variables: Record<string, unknown>,
): Promise<number> {
  const { errors } = await client.send(query, variables);
  return errors && JSON.parse(errors[0].message).code;
}

it('closes a period and adds the next in one message', async () => {
  const vessel = await find('Penn Sardin');
  const closed = { ...vessel.features, endDate: '2021-02-28T23:59:59.000Z' };
  // Without a number the period is taken as a new one, while the closed one keeps its number and
  // is replaced.
  const declared = {
    ...vessel.features,
    id: undefined,
    name: 'Penn Gwenn',
    startDate: '2021-03-01T00:00:00.000Z',
  };
  // Both records carry the same updateDate. The second passes only because saveVessels goes on
  // with the date that the first save gave.
  const data = [closed, declared].map((features) => ({ ...vessel, features }));
  const answer = await admin.read<Vessel[]>(SAVE, { data });
  expect(answer.map(({ features }) => features.name)).toEqual(['Penn Sardin', 'Penn Gwenn']);
  const expected = answer.map(({ features: { id, name, endDate } }) => ({ id, name, endDate }));
  expect(await admin.read(HISTORY, { id: vessel.id })).toEqual(expected);
  // Sent once more, the first record is already older than what is stored.
  expect(await codeOf(admin, SAVE, { data })).toBe(521);

  // A correction changes the present period alone.
  const features = { ...answer[1].features, name: 'Penn Ruz' };
  await admin.read(SAVE, { data: [{ ...answer[1], features }] });
  const history = await admin.read<Period[]>(HISTORY, { id: vessel.id });
  expect(history.map(({ name }) => name)).toEqual(['Penn Sardin', 'Penn Ruz']);
});

it('gives the periods of the day that is asked for', async () => {
  const { id } = await find('Ster Vraz');
  // The day lies in an earlier period, so the name is the one borne then, not the present one.
  const [then] = await list({ vesselId: id, date: '2017-06-01T00:00:00.000Z' });
  expect(then.features.name).toBe('Men Du');
});

it('sorts by what is shown of a reference', async () => {
  const vessels = await list({}, 'features.basePortLocation');
  const names = vessels.map(({ features }) => features.name);
  expect([names[0], names.at(-1)]).toEqual(['Noordster', 'Saint Ciarán']);
  // A vessel without a registration has nothing to sort by and comes first.
  const registered = await list({}, 'registration.registrationCode');
  expect(registered[0].registration).toBeNull();
});

it('takes a new vessel from an observer, who may not delete it', async () => {
  const user = await TestClient.login(peer.url, 'user@example.org');
  const features = { name: 'Morskoul', startDate: '2026-01-01T00:00:00.000Z' };
  const [created] = await user.read<Vessel[]>(SAVE, { data: [{ statusId: 2, features }] });
  expect(await find('Morskoul')).toMatchObject({ id: created.id, registration: null });
  const remove = 'mutation ($ids: [Int]!) { deleteVessels(ids: $ids) }';
  // The refusal leaves the vessel in place, which the admin's deletion after it relies on.
  expect(await codeOf(user, remove, { ids: [created.id] })).toBe(403);
  expect(await codeOf(admin, remove, { ids: [created.id] })).toBeUndefined();
  // The first vessel has made a trip.
  expect(await codeOf(admin, remove, { ids: [1] })).toBe(522);
});
