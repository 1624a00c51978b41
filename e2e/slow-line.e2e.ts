/*
 * Sends one large trip from the device to the server over a throttled connection and checks that
 * it arrives complete and only once. The operations are first saved through the API, then the trip
 * is deleted and restored in the page, which leaves a copy in the store of the device. That copy
 * is marked as ready and synchronized. The same count is taken on the server before and after.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';
import { store, stored } from './stored-values';

const VESSEL = { vesselId: 10 };
const GEARS = `query ($filter: TripFilterVOInput) { trips(filter: $filter) { id gears { id } } }`;
const SAVE = `mutation ($operations: [OperationVOInput]!) {
  saveOperations(operations: $operations) { id }
}`;
const OPERATIONS = `query ($filter: TripFilterVOInput) {
  trips(filter: $filter) { operations { batches { taxonGroup { id } } } }
}`;
const SPECIES = `{ referentials(entityName: "TaxonGroup", size: 12, sortBy: "id") { id } }`;

interface SentTrip {
  operations: { batches: { taxonGroup?: object }[] }[];
}

const rows = (page: Page) => page.locator('app-trips-table tr.mat-mdc-row');
const trash = (page: Page) => page.locator('app-trip-trash-modal');

/** 250 kbit/s, and half a second for each answer. */
async function slowDown(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  // The protocol takes bytes per second: 250,000 bits are 31,250 bytes.
  const speed = 250_000 / 8;
  await browser.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 500,
    downloadThroughput: speed,
    uploadThroughput: speed,
  });
}

test('a trip with 60 operations of 12 species arrives once over a slow line', async ({
  page,
  peer,
}) => {
  test.slow();
  const desk = await TestClient.login(peer.url, peer.accounts[0]);
  const [{ id: tripId, gears }] = await desk.read<{ id: number; gears: { id: number }[] }[]>(
    GEARS,
    { filter: VESSEL },
  );
  const species = await desk.read<{ id: number }[]>(SPECIES);
  // The count below looks for operations with exactly 12 species, so a different number here would
  // make it meaningless.
  expect(species).toHaveLength(12);
  const children = species.map(({ id }, index) => ({
    rankOrder: index + 1,
    label: `SORTING_BATCH#${index + 1}`,
    taxonGroup: { id, entityName: 'TaxonGroup' },
    individualCount: 7,
  }));
  const operations = Array.from({ length: 60 }, (_, index) => {
    // Gives each operation its own start. Month 5 is June, and hours beyond 23 run on into the
    // next days: index 59 becomes 3 June, 11:00 UTC.
    const startDateTime = new Date(Date.UTC(2026, 5, 1, index)).toISOString();
    return {
      tripId,
      startDateTime,
      endDateTime: startDateTime,
      metier: { id: 1 },
      physicalGearId: gears[0].id,
      catchBatch: { label: 'CATCH_BATCH', rankOrder: 1, children },
    };
  });
  await desk.read(SAVE, { operations });
  // Gives one number for each trip of the vessel: how many of its operations have exactly 12
  // batches with a species. The catch batch has no taxon group and drops out. So [60] stands for
  // one whole trip, a second copy would give [60, 60], and an operation that lost a batch would
  // give [59].
  const count = async () =>
    (await desk.read<SentTrip[]>(OPERATIONS, { filter: VESSEL })).map(
      (trip) =>
        trip.operations.filter(
          ({ batches }) => batches.filter(({ taxonGroup }) => taxonGroup).length === 12,
        ).length,
    );
  expect(await count()).toEqual([60]);

  await login(page, peer.accounts[0], peer.password);
  await page.goto('/trips');
  const row = rows(page).filter({ hasText: 'Belle Étoile' });
  await row.getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByRole('button', { name: /continue/ }).click();
  await expect(row).toHaveCount(0);
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Open the trash' }).click();
  await trash(page).getByRole('row').filter({ hasText: 'Belle Étoile' }).click();
  await trash(page).getByRole('toolbar').getByRole('button', { name: 'Restore' }).click();
  await page.getByRole('button', { name: /continue/ }).click();
  await expect(trash(page)).toHaveCount(0);

  // As its own page completes it.
  const [id] = (await stored(page, 'entities#TripVO#ids')) as number[];
  const key = `entities#TripVO#${id}`;
  const trip = (await stored(page, key)) as object;
  // An address of the same origin that does not run the application: its IndexedDB can be written
  // here, and the application reads the changed trip when it starts again.
  await page.goto('/api/favicon');
  await store(page, key, { ...trip, synchronizationStatus: 'READY_TO_SYNC' });
  await page.goto('/trips');
  await rows(page).getByRole('checkbox').check();
  // Comes only now, so that the long preparation runs at full speed and just the sending is slow.
  await slowDown(page);
  await page.getByRole('button', { name: 'Synchronize' }).click();
  // The trip has to pass at 31,250 bytes a second with half a second of latency, hence the long
  // limit.
  await expect(page.getByText('Synchronization completed!')).toBeVisible({ timeout: 240_000 });
  expect(await count()).toEqual([60]);
});
