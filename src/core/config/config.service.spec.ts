/*
 * Checks how ConfigService chooses between the server's answer, the stored copy and the build's
 * defaults, and what it then publishes, stores and sends back. The tests run on fake timers
 * against substitutes for client, network, storage and files, all built anew before each one. A
 * test sets up its answers and stored data first, because the service begins to load as soon as it
 * is created with a started client. Identifiers taken from a configuration live in shared model
 * constants, so they outlast a test until another publication resets them.
 */
import { TestBed } from '@angular/core/testing';
import { Platform, ToastController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import { FileService } from '@core/device/file.service';
import { GraphqlQueryOptions } from '@core/graphql/graphql-options';
import { GraphqlService } from '@core/graphql/graphql.service';
import { UserProfileLabels } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import {
  LocationLevelIds,
  ParameterLabelGroups,
  PmfmIds,
  TaxonomicLevelIds,
} from '@core/model/model-constants';
import { ConfigService } from './config.service';
import { Configuration, ConfigurationSource } from './configuration';
import { ENVIRONMENT } from './environment';

describe('ConfigService', () => {
  /** What the server answers next; a function to answer later or to fail. */
  let answers: (() => Promise<ConfigurationSource> | ConfigurationSource)[];
  // The options of the queries in the order of asking; an empty list shows that the server was
  // never asked.
  let queries: GraphqlQueryOptions[];
  // By storage key. An Error kept as a value makes the reading of that key fail.
  let stored: Map<string, unknown>;
  // Emitting makes the service compare the server's address with the former one and load again.
  let onStart: Subject<void>;
  let graphql: { started: boolean };
  // Looked up at each call of Platform.is(), whatever platform is asked about.
  let mobile: boolean;
  // The provider holds this very object: a test changes the server by replacing peer in it, since
  // assigning network anew would not reach the service.
  let network: { online: boolean; peer: { url: string } };

  beforeEach(() => {
    // Comes before the service exists, so that its delay before storing runs on the fake clock
    // too.
    vi.useFakeTimers();
    answers = [];
    queries = [];
    stored = new Map();
    onStart = new Subject();
    mobile = false;
    network = { online: true, peer: { url: 'https://a.example' } };
    graphql = {
      started: true,
      onStart,
      // Resolves even when started is false, so the service has to look at started itself.
      ready: async () => undefined,
      // Tells only the id and the date: the other fields of a saved configuration must come from
      // the reading that follows the save.
      mutate: async () => ({ saveConfiguration: { id: 1, updateDate: '2024-01-01T00:00:00Z' } }),
      query: async (options: GraphqlQueryOptions) => {
        queries.push(options);
        // Answers are used up in order; once none is left, data is undefined.
        return { data: await answers.shift()?.() };
      },
    } as { started: boolean };
    // Only registers the providers. The service is created at the first inject, so until then a
    // test can still change what it will find.
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { production: true, name: 'Brenthal' } },
        { provide: GraphqlService, useValue: graphql },
        { provide: NetworkService, useValue: network },
        { provide: ToastController, useValue: {} },
        {
          provide: Platform,
          useValue: { is: () => mobile, width: () => 400, height: () => 800 },
        },
        {
          provide: FileService,
          useValue: {
            getImage: async (url: string) => {
              // An address containing "broken" can't be fetched; the others come back with a data:
              // prefix, which shows where an image took the place of its address.
              if (url.includes('broken')) throw new Error('No access');
              return `data:${url}`;
            },
          },
        },
        {
          provide: KeyValueStorage,
          useValue: {
            get: async (key: string) => {
              const value = stored.get(key) ?? null;
              if (value instanceof Error) throw value;
              return value;
            },
            set: async (key: string, value: unknown) => void stored.set(key, value),
          },
        },
      ],
    });
  });
  // Otherwise the fake clock would stay in place for whatever runs afterwards.
  afterEach(() => vi.useRealTimers());

  /** The service after its start, and the labels that it has published. */
  async function start(): Promise<{ service: ConfigService; published: Configuration[] }> {
    const service = TestBed.inject(ConfigService);
    const published: Configuration[] = [];
    // The getter calls start() again, but the load begun by the constructor is still running and
    // is shared, so no second query is sent. When the client had not started, this is what starts
    // the service.
    service.config.subscribe((config) => published.push(config));
    // Moves the clock by nothing but lets pending promises settle: the first publication has
    // arrived, while the storing is still to come.
    await vi.advanceTimersByTimeAsync(0);
    return { service, published };
  }

  it("publishes the server's configuration and keeps it for the time without network", async () => {
    answers = [
      () => ({ id: 1, label: 'node-1', name: 'node-1', properties: [{ key: 'a', value: 'b' }] }),
    ];
    const { published } = await start();
    expect(published).toMatchObject([{ label: 'node-1', properties: { a: 'b' } }]);
    // publish() drops a name that only repeats the label.
    expect(published[0].name).toBeUndefined();

    // The copy is written one second after the load, not together with the publication.
    await vi.advanceTimersByTimeAsync(1000);
    expect(stored.get('configuration')).toMatchObject({ label: 'node-1', properties: { a: 'b' } });
  });

  // Each row holds the case's name, what the device has and the label to expect. The last three
  // end at the environment's name, since the reading gives nothing usable.
  it.each<[string, unknown, string]>([
    ['the stored copy', { label: 'stored' }, 'stored'],
    ['the stored copy of an older version, a text', '{"label":"stored"}', 'stored'],
    ['the name of the build when the copy is unreadable', '{', 'Brenthal'],
    ['the name of the build when the device fails to read', new Error('damaged'), 'Brenthal'],
    ['the name of the build when nothing is stored', null, 'Brenthal'],
  ])('without an answer, publishes %s, and asks again later', async (_case, copy, label) => {
    vi.spyOn(console, 'error').mockReturnValue();
    stored.set('configuration', copy);
    answers = [() => Promise.reject(new Error('Server down'))];
    const { published } = await start();
    expect(published).toMatchObject([{ label }]);

    answers = [() => ({ id: 1, label: 'node-1' })];
    // The failed load left a one-time subscription to onReadable; this makes it emit, which
    // restarts the service.
    await TestBed.inject(ConnectionSequence).retryReading();
    await vi.advanceTimersByTimeAsync(0);
    expect(published.at(-1)).toMatchObject({ label: 'node-1' });
  });

  it('keeps the stored copy when something else than a configuration arrives', async () => {
    stored.set('configuration', { id: 1, label: 'stored' });
    // Without id and label it is not complete, so the stored copy is published instead and no
    // storing is planned.
    answers = [() => ({ properties: { status: 'ok' } })];
    expect((await start()).published).toMatchObject([{ label: 'stored' }]);
    await vi.advanceTimersByTimeAsync(1000);
    // A write would have added peerUrl, so plain equality shows that there was none.
    expect(stored.get('configuration')).toEqual({ id: 1, label: 'stored' });
  });

  it('knows the records of a slow server as at the last start, and those of another one not', async () => {
    const properties = { 'brenthal.enumeration.taxonomicLevel.SPECIES.id': '28' };
    // Taken before the service exists, since recalling the stored copy overwrites the constant.
    const { SPECIES } = TaxonomicLevelIds;
    stored.set('configuration', { id: 1, label: 'a', properties, peerUrl: network.peer.url });
    // Never settles, so the identifier checked next can only come from the stored copy.
    answers = [() => new Promise(() => undefined)];
    const { published } = await start();
    expect([TaxonomicLevelIds.SPECIES, published]).toEqual([28, []]);

    network.peer = { url: 'https://b.example' };
    // The new address differs from the stored peerUrl, so the defaults are published before next()
    // returns, without waiting for any answer.
    onStart.next();
    expect(TaxonomicLevelIds.SPECIES).toBe(SPECIES);
  });

  it("asks another server for nothing that the former one's options have chosen", async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const properties = { 'brenthal.enumeration.taxonomicLevel.SPECIES.id': '28' };
    const { SPECIES } = TaxonomicLevelIds;
    answers = [() => ({ id: 1, label: 'a', properties }), () => Promise.reject(new Error('Down'))];
    const { published } = await start();
    // Lets the first server's copy reach the device, so that the last check also covers turning it
    // down.
    await vi.advanceTimersByTimeAsync(1000);
    expect(TaxonomicLevelIds.SPECIES).toBe(28);

    network.peer = { url: 'https://b.example' };
    onStart.next();
    // Checked before the clock moves: the reset has to come ahead of the first query to the new
    // server.
    expect(TaxonomicLevelIds.SPECIES).toBe(SPECIES);
    await vi.advanceTimersByTimeAsync(0);
    expect(TaxonomicLevelIds.SPECIES).toBe(SPECIES);
    // The second server failed and the copy carries the first one's address, which leaves only the
    // defaults.
    expect(published.at(-1)).toMatchObject({ label: 'Brenthal', properties: {} });
  });

  it('does not wait for a client that could not start', async () => {
    graphql.started = false;
    stored.set('configuration', { label: 'stored' });
    // The copy has no peerUrl, so it counts as this server's.
    expect((await start()).published).toMatchObject([{ label: 'stored' }]);
    expect(queries).toEqual([]);
  });

  it('asks the new server when it is changed during a load, and drops the late answer', async () => {
    // Takes the resolve function of the first query, so that the test can answer it late.
    let answer: (config: ConfigurationSource) => void = () => undefined;
    answers = [() => new Promise((resolve) => (answer = resolve)), () => ({ id: 1, label: 'new' })];
    const { published } = await start();
    // Marks the running load as outdated. start() gives back the same promise, and its loop asks
    // again once the first answer is in.
    onStart.next();
    answer({ label: 'old' });
    await vi.advanceTimersByTimeAsync(1000);
    expect(published).toMatchObject([{ label: 'new' }]);
    expect(stored.get('configuration')).toMatchObject({ label: 'new' });
  });

  it('keeps images on a phone and leaves the published ones alone', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    mobile = true;
    const images = {
      smallLogo: 'http://node/small',
      largeLogo: 'http://node/broken',
      backgroundImages: ['assets/sea.jpg', 'http://node/1', 'http://node/2'],
      partners: [
        { id: 1, logo: 'http://node/partner' },
        { id: 2, logo: 'http://node/broken' },
      ],
    };
    answers = [() => ({ id: 1, label: 'node-1', ...images })];
    const { published } = await start();
    await vi.advanceTimersByTimeAsync(1000);
    // Of the backgrounds only the first with an http address is embedded, here the one at index 1.
    // The failed large logo keeps its address, while the failed partner's logo becomes undefined.
    expect(stored.get('configuration')).toMatchObject({
      smallLogo: 'data:http://node/small',
      largeLogo: 'http://node/broken',
      backgroundImages: ['assets/sea.jpg', 'data:http://node/1', 'http://node/2'],
      partners: [{ logo: 'data:http://node/partner' }, { logo: undefined }],
    });
    // Embedding works on a clone, so the published object still has all its addresses.
    expect(published).toMatchObject([images]);
  });

  it('passes the fetch policy on', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { service } = await start();
    // load() ignores the id: it warns and hands the policy to loadDefault().
    await service.load(1, { fetchPolicy: 'no-cache' });
    expect(queries.at(-1)).toMatchObject({ fetchPolicy: 'no-cache' });
  });

  it('publishes a saved configuration as the server has it, unless it is another one', async () => {
    // One for the start, then one for the reading after each save.
    answers = [
      () => ({ label: 'node-1' }),
      () => ({ label: 'node-1', smallLogo: 'new' }),
      () => ({ label: 'renamed' }),
    ];
    const { service, published } = await start();
    // save() writes the new id and date into what it is given, so the published object is not
    // passed itself.
    const config = published[0].clone();
    expect(await service.save(config)).toMatchObject({ smallLogo: 'new' });
    expect(config.id).toBe(1);
    expect(await service.save(config)).toMatchObject({ label: 'renamed' });
    // The label "renamed" is not the current one, so that result is returned but not published.
    expect(published).toMatchObject([{ label: 'node-1' }, { smallLogo: 'new' }]);
  });

  it('sends no image back with the address that the server has today', async () => {
    const mutate = vi.spyOn(TestBed.inject(GraphqlService), 'mutate');
    const smallLogo = 'https://a.example/logo.svg';
    const partners = [{ id: 7, label: 'OBS', logo: smallLogo }];
    const config = Configuration.fromObject({ id: 1, label: 'A', smallLogo, partners });
    await TestBed.inject(ConfigService).save(config);
    // As text, an address is found at any depth, the partners' logos included.
    const sent = JSON.stringify(mutate.mock.lastCall![0].variables);
    // Proves that the partner was sent, so the address is not missing merely because the partner
    // is.
    expect(sent).toContain('OBS');
    expect(sent).not.toContain('a.example');
    expect(config.smallLogo).toBe(smallLogo);
  });

  it('reports no failed save when only the reading after it fails', async () => {
    answers = [() => ({ label: 'node-1' }), () => Promise.reject(new Error('Server down'))];
    vi.spyOn(console, 'warn').mockReturnValue();
    const { service, published } = await start();
    const saved = await service.save(published[0].clone());
    // Both come from the mutation's own answer, which save() falls back on.
    expect(saved).toMatchObject({ id: 1, updateDate: expect.anything() });
  });

  it('takes over the identifiers of the server, and the defaults for what it does not tell', async () => {
    const enumeration = 'brenthal.enumeration';
    const properties = {
      [`${enumeration}.taxonomicLevel.SPECIES.id`]: ' 28 ',
      [`${enumeration}.LocationLevel.HARBOUR.id`]: '',
      [`${enumeration}.pmfm.AGE.id`]: 'abc',
      [`${enumeration}.parameter.weight.labels`]: 'WEIGHT,GUTTED_WEIGHT',
      [`${enumeration}.parameter.length.labels`]: '',
      [`${enumeration}.parameter.sex.label`]: 'SEX,GENDER',
      [`${enumeration}.userProfile.ADMIN.label`]: ' ',
      [`${enumeration}.userProfile.USER.label`]: 'OBSERVER',
    };
    const defaults = { port: LocationLevelIds.PORT, age: PmfmIds.AGE };
    // Differs from the default on purpose: the properties say nothing of PORT, so the start has to
    // put the default back.
    LocationLevelIds.PORT = 99;
    answers = [() => ({ properties }), () => ({})];
    await start();
    expect(TaxonomicLevelIds.SPECIES).toBe(28);
    expect({ port: LocationLevelIds.PORT, age: PmfmIds.AGE }).toEqual(defaults);
    // Only the key ending in labels is split at commas; the one ending in label gives a single
    // entry with its comma.
    expect(ParameterLabelGroups).toMatchObject({
      WEIGHT: ['WEIGHT', 'GUTTED_WEIGHT'],
      LENGTH: [],
      SEX: ['SEX,GENDER'],
    });
    expect(UserProfileLabels).toMatchObject({ ADMIN: 'ADMIN', USER: 'OBSERVER' });

    // The address is unchanged, so nothing is reset at once; the second answer, without
    // properties, brings the defaults back.
    onStart.next();
    await vi.advanceTimersByTimeAsync(0);
    expect(TaxonomicLevelIds.SPECIES).not.toBe(28);
    expect(UserProfileLabels.USER).toBe('USER');
  });
});
