/*
 * Checks extraction products through both services together, against a peer that is started once
 * for all tests. Each test opens its own session with the cache policies for extractions. The
 * tests save, delete or load, and then compare what the watched or reloaded lists contain. They
 * cover the case where an answer is lost after the server has done its work, and changes that
 * bypass the services.
 */
import { TestBed } from '@angular/core/testing';
import {
  EXTRACTION_GRAPHQL_TYPE_POLICIES,
  GRAPHQL_TYPE_POLICIES,
} from '@core/config/graphql-type-policies';
import { GraphqlService } from '@core/graphql/graphql.service';
import { AggregationType } from '@extraction/model/aggregation-type';
import { ExtractionType } from '@extraction/model/extraction-type';
import { PeerFixture } from '@referential/services/peer-fixture';
import { AggregationMutations } from './aggregation.queries';
import { AggregationService } from './aggregation.service';
import { ExtractionService } from './extraction.service';

describe('products', () => {
  let peer: PeerFixture;

  // Starting the peer and opening a session get more time than Vitest gives a hook by default.
  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  beforeEach(async () => {
    // Errors are not silenced, so they still appear in the output of the tests.
    for (const level of ['info', 'warn', 'debug'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    await peer.open('supervisor@example.org', undefined, [
      { provide: GRAPHQL_TYPE_POLICIES, useValue: EXTRACTION_GRAPHQL_TYPE_POLICIES },
    ]);
  }, 30_000);

  it('enter the lists that are watched with their save, and leave them with their deletion', async () => {
    const extractions = TestBed.inject(ExtractionService);
    const products = TestBed.inject(AggregationService);
    // Each new list replaces the former one under its key, so the expectations see the latest
    // state and not the number of updates.
    const lists: Record<string, (string | undefined)[]> = {};
    extractions.watchAll().subscribe((types) => (lists['all'] = types.map(({ label }) => label)));
    products
      .watchAll({ isSpatial: true })
      .subscribe((types) => (lists['spatial'] = types.map(({ label }) => label)));
    const [live] = await extractions.loadAll();

    // The source is live and the answer is a product. The check of `live.label` below shows that
    // the save has not changed its source.
    const simple = await extractions.save(live, { criteria: [] });
    expect(simple).toMatchObject({ category: 'PRODUCT', recorderDepartment: { id: 1 } });
    expect(live.label).toBe('catches');
    const spatial = await products.save(
      AggregationType.fromObject({ label: 'catches-7_1', name: 'New' }),
    );
    expect(spatial).toMatchObject({ statusId: 2, stratum: [{ aggColumnName: 'weight' }] });
    // The labels come from the answers, since a save may replace the last part of the label it was
    // given. Nothing is waited for here: the lists must be up to date once the save has resolved.
    // The simple product is missing from the spatial list, as it isn't spatial.
    expect(lists).toEqual({
      all: ['catches', 'catches-1', simple.label, spatial.label],
      spatial: ['catches-1', spatial.label],
    });

    // The undefined entry must be passed over without an error.
    await products.deleteAll([spatial, undefined]);
    expect(lists).toEqual({
      all: ['catches', 'catches-1', simple.label],
      spatial: ['catches-1'],
    });
  });

  it('are listed though the answer to their save got lost', async () => {
    const extractions = TestBed.inject(ExtractionService);
    let names: (string | undefined)[] = [];
    extractions.watchAll().subscribe((types) => (names = types.map(({ name }) => name)));
    const [live] = await extractions.loadAll();
    // Set after the first load, so that just the two saves below lose their answers.
    await peer.set({ lostAnswers: ['saveExtraction', 'saveAggregation'] });
    const simple = Object.assign(live.clone(), { name: 'Simple' });
    // Any error will do: what counts is that the save rejects and the product is listed
    // nevertheless.
    await expect(extractions.save(simple)).rejects.toBeDefined();
    const spatial = AggregationType.fromObject({ label: 'catches-new', name: 'Spatial' });
    await expect(TestBed.inject(AggregationService).save(spatial)).rejects.toBeDefined();
    // Other names and the order don't matter. The list comes from the extraction service, so it
    // must also learn of what the other service has saved.
    expect(names).toEqual(expect.arrayContaining(['Simple', 'Spatial']));
  });

  it('are listed with those that others have made since the last time', async () => {
    const [extractions, products] = [
      TestBed.inject(ExtractionService),
      TestBed.inject(AggregationService),
    ];
    // Both lists are loaded once before the change, so that a second load which just repeated the
    // first answer would fail the test.
    await Promise.all([extractions.loadAll(), products.loadAll()]);
    // Sent past both services, so neither of them knows that its list has changed.
    const { data } = await TestBed.inject(GraphqlService).mutate<{ data: AggregationType }>({
      mutation: AggregationMutations.save,
      variables: { type: { label: 'catches-1', name: 'By another' } },
    });
    for (const list of await Promise.all([extractions.loadAll(), products.loadAll()])) {
      expect(list.map(({ label }) => label)).toContain(data.label);
    }
  });

  it('give rows, cells and the address of a file', async () => {
    const extractions = TestBed.inject(ExtractionService);
    const products = TestBed.inject(AggregationService);
    const live = ExtractionType.fromObject({ category: 'LIVE', label: 'catches' });
    const result = await extractions.loadRows(live, 0, 5, undefined, undefined, {
      sheetName: 'CT',
    });
    // A row has one cell for each column, in the same order. The table relies on this to find
    // cells by index.
    expect(result.rows?.[0]).toHaveLength(result.columns!.length);
    const product = await products.save(AggregationType.fromObject({ label: 'catches-1' }));
    const { features } = await products.loadGeoJson(product, product.stratum[0], 0, 3);
    expect(features).toHaveLength(3);
    // With a text, `toMatch` checks that it is contained, so the name of the file is left open.
    expect(await extractions.downloadFile(live)).toMatch(`${peer.url}/download/`);
  });
});
