/*
 * Runs the peer as a whole and checks its logins, rights, saving rules, subscriptions, test
 * switches, storage and file serving over real connections. One peer with sample data is shared by
 * most cases and is not reset between them, so cases that change a gear mostly pick one of their
 * own. Errors are compared by their code, which codeOf reads from the first message. The last two
 * cases start peers of their own on temporary folders, since they need a data file or a built
 * application.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createClient } from 'graphql-ws';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { QualitativeValueIds } from '../src/core/model/model-constants';
import { KeyPair } from './keys';
import { startPeer, type RunningPeer } from './server';
import { TestClient } from './test-client';

type Item = { id: number; label: string; updateDate: string } & Record<string, unknown>;

const SAVE = `mutation ($referentials: [ReferentialVOInput]) {
  saveReferentials(referentials: $referentials) {
    id label name description updateDate
  }
}`;
const GEARS = `query ($filter: ReferentialFilterVOInput, $sortBy: String, $sortDirection: String) {
  referentials(
    entityName: "Gear", filter: $filter, sortBy: $sortBy, sortDirection: $sortDirection
  ) { id label name description updateDate }
}`;

let peer: RunningPeer;
let anonymous: TestClient;
let admin: TestClient;
let user: TestClient;

beforeAll(async () => {
  peer = await startPeer({ test: true });
  anonymous = TestClient.anonymous(peer.url);
  admin = await TestClient.login(peer.url, 'admin@example.org');
  user = await TestClient.login(peer.url, 'user@example.org');
});
afterAll(() => peer.close());

/** The code of the first error, "none" for one without a code, nothing when all went well. */
async function codeOf(client: TestClient, query: string, variables = {}): Promise<unknown> {
  const { errors } = await client.send(query, variables);
  if (!errors) return undefined;
  // Errors with a code arrive as JSON text within the message; anything else is plain text and
  // must not be parsed.
  return errors[0].message.startsWith('{"code"') ? JSON.parse(errors[0].message).code : 'none';
}

/**
 * The query does not select entityName, but a save needs it, so it is added here and the result
 * can be sent back as it is.
 */
async function gear(label: string): Promise<Item> {
  const [found] = await admin.read<Item[]>(GEARS, { filter: { label } });
  return { ...found, entityName: 'Gear' };
}

describe('login', () => {
  it('derives the same keys as the application', () => {
    // The keys come from address and password alone. The expected texts are fixed, so any change
    // to the derivation shows here instead of at the first login of an existing account.
    const keys = KeyPair.ofPerson('jane@example.org', 'correct horse');
    expect(keys.pubkey).toBe('BB8jHJVL69vBeryJ3F3FqnW2iahmDUE5pw6yaVNpAySS');
    expect(keys.sign('abc')).toMatch(/^2KtVSKcWcAgZ/);
  });

  it('accepts the token of a wrong password, which has no account', async () => {
    // The login itself succeeds, as the token is properly signed by the keys that the wrong
    // password yields. Only the queries fail, because no account belongs to that public key.
    const stranger = await TestClient.login(peer.url, 'user@example.org', 'wrong password');
    expect(await codeOf(stranger, '{ account { id } }')).toBe('none');
    expect(await codeOf(stranger, '{ referentialTypes { id } }')).toBe(401);
  });

  it('refuses a token that another key has signed, also in the header', async () => {
    // Keeps what the user's key has signed and puts the public key of the admin in front, so that
    // key and signature no longer belong together.
    const [, signed] = user.token!.split(':');
    const forged = `${KeyPair.ofPerson('admin@example.org', 'brenthal').pubkey}:${signed}`;
    expect(
      await anonymous.read('query ($t: String) { authenticate(token: $t) }', { t: forged }),
    ).toBe(false);
    // Sent with a bare fetch, to see the status of the response as well as the code in its body.
    const answer = await fetch(`${peer.url}/graphql`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `token ${forged}` },
      body: JSON.stringify({ query: '{ account { id } }' }),
    });
    expect([answer.status, (await answer.json()).code]).toEqual([401, 401]);
  });

  it('registers a guest and confirms the address, each once', async () => {
    const email = 'new.person@example.org';
    const account = {
      email,
      pubkey: KeyPair.ofPerson(email, 'password').pubkey,
      firstName: 'New',
      lastName: 'Person',
    };
    const create =
      'mutation ($account: AccountVOInput) { createAccount(account: $account) { statusId profiles } }';
    expect(await anonymous.read(create, { account })).toEqual({ statusId: 2, profiles: ['GUEST'] });
    expect(await codeOf(anonymous, create, { account })).toBe(552);

    // The peer keeps its outgoing messages for tests. The last part of the link is the
    // confirmation code.
    const [{ link }] = await anonymous.test<{ link: string }[]>('messages');
    const confirm = `mutation { confirmAccountEmail(email: "${email}", code: "${link.split('/').pop()}") }`;
    expect(await anonymous.read(confirm)).toBe(true);
    // The code was used up by the first confirmation.
    expect(await codeOf(anonymous, confirm)).toBe(550);
  });
});

describe('rights', () => {
  const departments = '{ referentials(entityName: "Department") { id } }';
  const gears = '{ referentials(entityName: "Gear") { id } }';
  const addGear =
    'mutation { saveReferentials(referentials: [{ entityName: "Gear", label: "X" }]) { id } }';
  const writeMessage = 'mutation { saveUserEvent(userEvent: { eventType: "DEBUG" }) { id } }';
  const addStrategy = 'mutation { saveStrategy(strategy: { programId: 1, label: "S" }) { id } }';

  // Each row holds who asks, what is asked and the expected code, where undefined means allowed.
  // Without a login the refusal is 401; a known person who lacks the right gets 403. Departments
  // are readable even without a login.
  it.each([
    [null, departments, undefined],
    [null, gears, 401],
    ['disabled@example.org', gears, 403],
    ['guest@example.org', gears, undefined],
    ['user@example.org', addStrategy, 403],
    ['supervisor@example.org', addStrategy, undefined],
    ['supervisor@example.org', addGear, 403],
    ['admin@example.org', addGear, undefined],
    ['disabled@example.org', writeMessage, 403],
    ['guest@example.org', '{ trips(trash: true) { id } }', 403],
  ])('%s asks for %s: %s', async (email, query, code) => {
    const client = email ? await TestClient.login(peer.url, email) : anonymous;
    expect(await codeOf(client, query)).toBe(code);
  });

  it('let nobody change their own profile, nor the account of another', async () => {
    const save =
      'mutation ($account: AccountVOInput) { saveAccount(account: $account) { statusId profiles department { id } } }';
    const own = await user.read<Item>('{ account { id updateDate } }');
    // The save is not refused, but status and department come back unchanged: 2 and 3 were sent, 1
    // and 2 are answered.
    expect(
      await user.read(save, { account: { ...own, statusId: 2, department: { id: 3 } } }),
    ).toEqual({
      statusId: 1,
      profiles: ['USER'],
      department: { id: 2 },
    });
    expect(await codeOf(user, save, { account: { ...own, id: 1 } })).toBe(403);
  });
});

describe('records', () => {
  it('are refused when they were read before the last change', async () => {
    const read = await gear('OTB');
    const [saved] = await admin.read<Item[]>(SAVE, {
      referentials: [{ ...read, description: 'First' }],
    });
    // Dates are ISO texts of one form, so comparing them as text compares them in time.
    expect(saved.updateDate > read.updateDate).toBe(true);
    // This sends the date of the first read again, which the save above has made stale.
    expect(await codeOf(admin, SAVE, { referentials: [{ ...read, description: 'Second' }] })).toBe(
      521,
    );
    expect((await gear('OTB'))['description']).toBe('First');
  });

  it('keep the fields that are absent and lose those that are null', async () => {
    const { id, entityName, updateDate } = await gear('DRB');
    // Label and name are left out and must survive, while the null empties the description.
    const change = { id, entityName, updateDate, description: null };
    const [saved] = await admin.read<Item[]>(SAVE, { referentials: [change] });
    expect(saved).toMatchObject({ label: 'DRB', name: 'Towed dredges', description: null });
  });

  it('are saved all together or not at all', async () => {
    const trawl = await gear('OTT');
    // The good record stands before the stale one, so a save that stopped halfway would leave OTT
    // renamed. Comparing the whole record afterwards also proves that its updateDate did not move.
    const stale = { ...(await gear('TBB')), updateDate: '2020-01-01T00:00:00.000Z' };
    expect(
      await codeOf(admin, SAVE, { referentials: [{ ...trawl, name: 'Changed' }, stale] }),
    ).toBe(521);
    expect(await gear('OTT')).toEqual(trawl);
  });

  // The numbers are found by functions because the table is built while the cases are collected,
  // before beforeAll has started the peer.
  it.each([
    ['Gear', async () => (await gear('GTR')).id],
    // Named by measured values alone.
    ['QualitativeValue', async () => QualitativeValueIds.DISCARD_OR_LANDING.LANDING],
  ])('are not deleted while others use them: %s', async (entityName, findId) => {
    const ids = [await findId()];
    const remove = `mutation { deleteReferentials(entityName: "${entityName}", ids: [${ids}]) }`;
    expect(await codeOf(admin, remove)).toBe(522);
  });

  // The first search reaches beyond the label: DRB is found by its name, "Towed dredges". With
  // searchAttribute only the named field counts, and statuses and levels narrow the result
  // further.
  it.each([
    [{ searchText: 'dredge' }, ['DRB', 'DREDGEOLD', 'DREDGESC', 'DRH', 'HMD']],
    [{ searchText: 'OT', searchAttribute: 'label' }, ['OTB', 'OTM', 'OTT']],
    [{ searchText: '*bass', levelIds: [2] }, ['LINEBASS']],
    [{ statusIds: [0], levelIds: [1] }, ['GND', 'LL', 'TBN', 'TBS']],
  ])('are found by %o', async (filter, labels) => {
    const found = await admin.read<Item[]>(GEARS, {
      filter,
      sortBy: 'label',
      sortDirection: 'asc',
    });
    expect(found.map(({ label }) => label)).toEqual(labels);
  });

  it('of a parameter replace its whole list of values', async () => {
    const save = `mutation ($parameter: ParameterVOInput) {
      saveParameter(parameter: $parameter) {
        id updateDate qualitativeValues { id label levelId entityName updateDate }
      }
    }`;
    const value = (label: string, rankOrder: number) => ({ label, name: label, rankOrder });
    const parameter = { label: 'COLOUR', name: 'Colour', type: 'qualitative_value' };
    const created = await admin.read<Item & { qualitativeValues: Item[] }>(save, {
      parameter: { ...parameter, qualitativeValues: [value('RED', 2), value('BLUE', 1)] },
    });
    // RED was sent first with rank 2 and BLUE second with rank 1, so BLUE in front shows that the
    // values are ordered by rank.
    const [blue] = created.qualitativeValues;
    expect(blue).toMatchObject({
      label: 'BLUE',
      levelId: created.id,
      entityName: 'QualitativeValue',
    });

    const { id, updateDate } = created;
    // RED is not sent again and disappears. BLUE keeps its number and moves to rank 3, behind the
    // new GREEN with rank 1.
    const changed = await admin.read<typeof created>(save, {
      parameter: {
        id,
        updateDate,
        qualitativeValues: [{ ...blue, rankOrder: 3 }, value('GREEN', 1)],
      },
    });
    expect(changed.qualitativeValues.map(({ label }) => label)).toEqual(['GREEN', 'BLUE']);
  });
});

describe('a program', () => {
  const READ = '{ program(id: 7) { id label updateDate properties strategies { id } } }';
  const SAVE = `mutation ($program: ProgramVOInput!) { saveProgram(program: $program) {
    id updateDate properties locationClassifications { id } strategies { id label }
  } }`;

  it('keeps the lists that are not sent, and replaces those that are', async () => {
    // Strategies and properties are taken out of what is sent back, so the first save can show
    // that an absent list of strategies stays.
    const {
      strategies,
      properties: _,
      ...read
    } = await admin.read<Item & { strategies: Item[]; properties: object }>(READ);
    const properties = { 'brenthal.trip.sale.enable': 'false' };
    const saved = await admin.read<Item>(SAVE, { program: { ...read, properties } });
    expect(saved).toMatchObject({ properties, locationClassifications: [{ id: 1 }], strategies });
    const [{ id }] = strategies;
    const program = { ...read, updateDate: saved.updateDate, strategies: [{ label: 'NEW' }] };
    // The refused label changes nothing, so the same updateDate still serves for the save after
    // it.
    expect(await codeOf(admin, SAVE, { program: { ...program, label: 'AUCTION' } })).toBe(400);
    expect(await admin.read(SAVE, { program })).toMatchObject({ strategies: [{ label: 'NEW' }] });
    // The former strategy was not in the sent list, and is deleted rather than merely detached
    // from the program.
    expect(await admin.read(`{ strategy(id: ${id}) { id } }`)).toBeNull();
    expect(await codeOf(admin, SAVE, { program: read })).toBe(521);
  });

  it('has each code of its strategies once', async () => {
    const add = (programId: number) =>
      `mutation { saveStrategy(strategy: { programId: ${programId}, label: "LOGBOOK-2026" }) { id } }`;
    // Program 8 has this code already, while program 1 may take it: a code is unique within its
    // program, not over all of them.
    expect(await codeOf(admin, add(8))).toBe(400);
    expect(await codeOf(admin, add(1))).toBeUndefined();
  });
});

it('numbers the new parts of a strategy and shows its quantities to forms', async () => {
  const selection = `{
    id updateDate pmfms { id strategyId pmfm { id } acquisitionLevel gearIds }
    denormalizedPmfms { id label type gearIds }
  }`;
  const read = await admin.read<Item & { pmfms: { id: number; pmfm: { id: number } }[] }>(
    `{ strategy(id: 2) ${selection} }`,
  );
  // A strategy is read with a pmfm object but saved with a pmfmId, so the part that is kept has to
  // be turned round first.
  const kept = read.pmfms.slice(0, 1).map(({ pmfm, ...part }) => ({ ...part, pmfmId: pmfm.id }));
  // Both new parts measure the same pmfm at the same level and differ only in their gear. They
  // must get separate numbers and must not be merged.
  const twice = [8, 9].map((gear) => ({
    pmfmId: 1,
    acquisitionLevel: 'OPERATION',
    gearIds: [gear],
  }));
  const strategy = { id: read.id, updateDate: read.updateDate, pmfms: [...kept, ...twice] };
  const saved = await admin.read<typeof read & { denormalizedPmfms: Item[] }>(
    `mutation ($strategy: StrategyVOInput!) { saveStrategy(strategy: $strategy) ${selection} }`,
    { strategy },
  );
  expect(saved.pmfms[0]).toEqual(read.pmfms[0]);
  expect(new Set(saved.pmfms.map(({ id }) => id)).size).toBe(3);
  // In this form the id is that of the pmfm, so both entries show 1 and only the gears tell them
  // apart.
  expect(saved.denormalizedPmfms.slice(1)).toEqual(
    [8, 9].map((gear) => ({ id: 1, label: 'LENGTH_TOTAL_CM', type: 'double', gearIds: [gear] })),
  );
});

describe('changes', () => {
  const QUERY =
    'subscription ($id: Int!) { updateReferential(entityName: "Gear", id: $id) { name } }';

  it.each([false, true])('reach who listens (older sub-protocol: %s)', async (older) => {
    await admin.test('switches', { olderSockets: older });
    const { id, ...read } = await gear('FPO');
    const name = `Pots ${older}`;
    const events = older ? listenAsOlderClient(id) : listen(id);
    // Asking for the first event is what opens the subscription, as a generator does nothing
    // before that. It is not awaited yet, because the event comes only with the save below.
    const first = events.next();
    // The change must wait until the peer has the subscription; sent earlier, it could pass before
    // anyone listens, and the case would hang.
    await untilReceived('updateReferential');
    await admin.read(SAVE, { referentials: [{ ...read, id, name }] });
    expect((await first).value).toEqual({ data: { updateReferential: { name } } });
    await events.return?.(undefined);
  });

  function listen(id: number) {
    // Replacing "http" turns https into wss as well, since only the first match is changed.
    const client = createClient({
      url: peer.url.replace('http', 'ws') + '/graphql/websocket',
      webSocketImpl: WebSocket,
      connectionParams: { authToken: admin.token },
    });
    return client.iterate({ query: QUERY, variables: { id } });
  }

  // Speaks the older protocol by hand, with "start" and "data" messages. It yields the payload in
  // the same shape as the newer client, so one expectation fits both.
  async function* listenAsOlderClient(id: number) {
    // Both names are offered, so the expectation below proves that the switched peer chooses the
    // older one.
    const socket = new WebSocket(peer.url.replace('http', 'ws') + '/graphql/websocket', [
      'graphql-transport-ws',
      'graphql-ws',
    ]);
    await new Promise((resolve) => socket.once('open', resolve));
    expect(socket.protocol).toBe('graphql-ws');
    socket.send(JSON.stringify({ type: 'connection_init', payload: { authToken: admin.token } }));
    socket.send(
      JSON.stringify({ type: 'start', id: '1', payload: { query: QUERY, variables: { id } } }),
    );
    const data = await new Promise((resolve) => {
      // Other messages, such as the acknowledgement of the connection, are skipped.
      socket.on('message', (text) => {
        const { type, payload } = JSON.parse(String(text));
        if (type === 'data') resolve(payload);
      });
    });
    socket.close();
    yield data;
  }

  async function untilReceived(field: string): Promise<void> {
    await expect
      .poll(async () =>
        (await admin.test<{ fields: string[] }[]>('log')).some(({ fields }) =>
          fields.includes(field),
        ),
      )
      .toBe(true);
    // Clears the log so that the second run does not take the entry of the first one for its own
    // and go on too early.
    await admin.test('log/clear');
  }
});

it('turns a sorted list round as a whole, also records that are alike', async () => {
  // Many gears share a status. If two alike come as A, B in ascending order, the descending list
  // must give B, A; a sort that only swaps the comparison would leave them as A, B.
  const gears = (sortDirection: string) =>
    admin.read<Item[]>(GEARS, { sortBy: 'statusId', sortDirection });
  expect(await gears('desc')).toEqual((await gears('asc')).toReversed());
});

describe('faults for tests', () => {
  it('end with a reset, which also gives back the sample data', async () => {
    // Earlier cases have changed gears, so the list to compare with is taken from fresh sample
    // data.
    await admin.test('reset');
    const gears = () => admin.read<Item[]>(GEARS, { sortBy: 'statusId' });
    const before = await gears();
    const { id, ...unused } = await gear('DREDGEOLD');
    // One save renames a gear and adds a copy of another, which has no number and so becomes a new
    // record. With the deletion below, the reset has to undo a change, an addition and a removal.
    await admin.read(SAVE, { referentials: [{ ...(await gear('FYK')), name: 'Renamed' }, unused] });
    await admin.read(`mutation { deleteReferentials(entityName: "Gear", ids: [${id}]) }`);
    // This failure is still pending when the reset comes, and the read after the reset has to
    // succeed.
    await admin.test('switches', { failures: [{}] });
    await admin.test('reset');
    expect(await gears()).toEqual(before);
  });

  it('fail the next operation of a name, once', async () => {
    await admin.test('switches', { failures: [{ operation: 'referentialTypes', code: 520 }] });
    // Another operation goes through and does not use up the failure, which then strikes once.
    expect(await codeOf(admin, '{ account { id } }')).toBeUndefined();
    expect(await codeOf(admin, '{ referentialTypes { id } }')).toBe(520);
    expect(await codeOf(admin, '{ referentialTypes { id } }')).toBeUndefined();
  });

  it('lose the answer of what was saved', async () => {
    await admin.test('switches', { lostAnswers: ['saveReferentials'] });
    const read = await gear('HAR');
    // The client sees a broken request although the save took place, as the read below shows. A
    // client that simply tries again would meet its own change.
    await expect(
      admin.send(SAVE, { referentials: [{ ...read, name: 'Spears' }] }),
    ).rejects.toThrow();
    expect((await gear('HAR'))['name']).toBe('Spears');
  });

  it('show what was received, but no token', async () => {
    await anonymous.send('query Auth($token: String) { authenticate(token: $token) }', {
      token: user.token,
    });
    // The request had a token among its variables, and the log shows an empty set in its place.
    const log = await anonymous.test<{ operation: string }[]>('log');
    expect(log.at(-1)).toMatchObject({
      operation: 'Auth',
      fields: ['authenticate'],
      variables: {},
    });
  });
});

it('keeps its records and logins over a restart', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'peer-'));
  const data = join(folder, 'peer.sqlite');
  const first = await startPeer({ data });
  const client = await TestClient.login(first.url, 'admin@example.org');
  await client.read(SAVE, { referentials: [{ entityName: 'Gear', label: 'NEW' }] });
  // The first peer is closed before another opens the same file.
  await first.close();

  const second = await startPeer({ data });
  // Goes on with the login from before the restart, at the address of the second peer, without
  // logging in again.
  const same = client.at(second.url);
  expect(await same.read<Item[]>(GEARS, { filter: { label: 'NEW' } })).toHaveLength(1);
  await second.close();
  rmSync(folder, { recursive: true });
});

it('serves a built application, with its start page at the address of every page', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'app-'));
  mkdirSync(join(folder, 'app'));
  // Lies beside the served folder, not in it, for the last request of this case.
  writeFileSync(join(folder, 'secret.txt'), 'Not part of the application');
  writeFileSync(join(folder, 'app/index.html'), '<app-root></app-root>');
  writeFileSync(join(folder, 'app/chunk-C-ZMeoUP.js'), 'start()');
  const { url, close } = await startPeer({ app: join(folder, 'app') });
  const ask = async (path: string) => {
    const response = await fetch(url + path);
    return [response.status, response.headers.get('cache-control'), await response.text()];
  };
  // No file has this path, so the start page answers and the application can find the page itself.
  // It must not be cached for long, because it names the current chunks, whereas a chunk with a
  // hash in its name may be kept.
  expect(await ask('/trips/12')).toEqual([200, 'no-cache', '<app-root></app-root>']);
  expect(await ask('/chunk-C-ZMeoUP.js')).toEqual([
    200,
    expect.stringContaining('immutable'),
    'start()',
  ]);
  // The encoded slash keeps the path in one piece, so fetch does not resolve the dots itself and
  // the peer has to deal with them. The answer is an empty 404, not the start page.
  expect(await ask('/%2e%2e%2fsecret.txt')).toEqual([404, null, '']);
  await close();
  rmSync(folder, { recursive: true });
});
