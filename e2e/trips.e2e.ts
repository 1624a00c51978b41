/*
 * Takes trips through deletion, restoring and synchronizing, and checks the result both in the
 * table and on the server. The helpers each end by waiting for the state that the next step needs,
 * so they can be called one after the other. Two tests also edit the store of the device directly,
 * to get trips that are ready to send without filling in their forms. The last one checks the date
 * filter in a time zone far from UTC.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';
import { store, stored } from './stored-values';

const TRIPS = `query ($filter: TripFilterVOInput) {
  trips(filter: $filter) {
    id comments controlDate gears { id rankOrder } operations { physicalGearId startDateTime }
  }
}`;

interface SentTrip {
  controlDate: string;
  gears: { id: number; rankOrder: number }[];
  operations: { physicalGearId: number; startDateTime: string }[];
}

const rows = (page: Page) => page.locator('app-trips-table tr.mat-mdc-row');
const trash = (page: Page) => page.locator('app-trip-trash-modal');

/**
 * The 13 rows are both the starting point of each test and the sign that the table has loaded.
 */
async function openTrips(page: Page, email: string, password: string): Promise<void> {
  await login(page, email, password);
  await page.goto('/trips');
  await expect(rows(page)).toHaveCount(13);
}

async function showTripsOfDevice(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Online', exact: true }).click();
  await page.getByRole('menuitemradio', { name: 'Not-synchronized trips' }).click();
}

/**
 * Works on whichever list is shown, that of the server or that of the device. The text has to
 * match a single row, since one checkbox is ticked.
 */
async function deleteRow(page: Page, text: string): Promise<void> {
  await rows(page).filter({ hasText: text }).getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByRole('button', { name: /continue/ }).click();
  await expect(rows(page).filter({ hasText: text })).toHaveCount(0);
}

/**
 * Expects the trip to be the only one in this trash, as the message that it is empty is awaited
 * afterwards.
 */
async function restoreFromDevice(page: Page, text: string): Promise<void> {
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Trash of this device' }).click();
  const modal = page.locator('app-device-trash-modal');
  await modal
    .getByRole('listitem')
    .filter({ hasText: text })
    .getByRole('button', { name: 'Restore' })
    .click();
  await expect(modal.getByText('The trash is empty.')).toBeVisible();
  await modal.getByRole('button', { name: 'Close' }).click();
  await expect(modal).toHaveCount(0);
}

/**
 * Unlike the trash of the device, this one works by selecting a row and using the toolbar, and it
 * closes by itself. The restored trip is then found in the store of the device.
 */
async function restoreFromTrash(page: Page, text: string): Promise<void> {
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Open the trash' }).click();
  await trash(page).getByRole('row').filter({ hasText: text }).click();
  await trash(page).getByRole('toolbar').getByRole('button', { name: 'Restore' }).click();
  await page.getByRole('button', { name: /continue/ }).click();
  await expect(trash(page)).toHaveCount(0);
}

test('brings a deleted trip back, twice, and sends it whole', async ({ page, peer }) => {
  await openTrips(page, peer.accounts[0], peer.password);
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  // Used before and after, with the same vessel, so that both readings can be compared.
  const read = () => admin.read<SentTrip[]>(TRIPS, { filter: { vesselId: 10 } });
  const [before] = await read();

  await deleteRow(page, 'Belle Étoile');
  await restoreFromTrash(page, 'Belle Étoile');
  await showTripsOfDevice(page);
  // The second round deletes the copy on the device, which therefore goes through the other trash.
  await deleteRow(page, 'Belle Étoile');
  await restoreFromDevice(page, 'Belle Étoile');
  await expect(rows(page)).toHaveCount(1);

  // As its own page completes it.
  const [id] = (await stored(page, 'entities#TripVO#ids')) as number[];
  const key = `entities#TripVO#${id}`;
  const trip = (await stored(page, key)) as object;
  // Leaves the application but stays on its origin, so that the store can be changed while no page
  // of the application is running.
  await page.goto('/api/favicon');
  // Changes the status alone; gears and operations stay as the two restorations left them, which
  // is what the test is about.
  await store(page, key, { ...trip, synchronizationStatus: 'READY_TO_SYNC' });
  await page.goto('/trips');
  await rows(page).getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Synchronize' }).click();
  await expect(page.getByText('Synchronization completed!')).toBeVisible();
  await expect(rows(page)).toHaveCount(0);

  // Anything in others would mean that the trip was sent more than once.
  const [after, ...others] = await read();
  expect(others).toEqual([]);
  expect(after.controlDate).toBeTruthy();
  // Names the gear of each operation by its rank, because ids may differ once the trip has been
  // sent anew. An operation whose physicalGearId is 5 gives rank 1 if gear 5 has rankOrder 1. A
  // lost link gives undefined and no longer equals the first reading.
  const gearsOfOperations = ({ gears, operations }: SentTrip) =>
    operations.map(({ physicalGearId, startDateTime }) => [
      startDateTime,
      gears.find((gear) => gear.id === physicalGearId)?.rankOrder,
    ]);
  // Sorting compares the pairs as text, with the start first, so the order in which the server
  // lists the operations does not matter.
  expect(gearsOfOperations(after).sort()).toEqual(gearsOfOperations(before).sort());
});

test('sends one trip after the other, and keeps the one that is refused', async ({
  page,
  peer,
}) => {
  await openTrips(page, peer.accounts[0], peer.password);
  await deleteRow(page, 'Belle Étoile');
  await restoreFromTrash(page, 'Belle Étoile');
  const [id] = (await stored(page, 'entities#TripVO#ids')) as number[];
  const trip = (await stored(page, `entities#TripVO#${id}`)) as { vesselSnapshot: object };
  const complete = { ...trip, synchronizationStatus: 'READY_TO_SYNC' };
  // A vessel id that the server is expected not to know, with a name by which the row can be
  // recognised at the end.
  const unknownVessel = { ...trip.vesselSnapshot, id: 999_999, name: 'Fantôme' };
  await page.goto('/api/favicon');
  // Puts three copies in place of the restored trip. Their ids are negative, as for trips that the
  // server has not numbered yet.
  await store(page, 'entities#TripVO#ids', [-11, -12, -13]);
  await store(page, 'entities#TripVO#-11', {
    ...complete,
    id: -11,
    departureDateTime: '2026-05-03T04:00:00.000Z',
  });
  // The trip to be refused lies between the other two, by id as well as by departure. In either
  // direction one trip comes after it, so stopping at the failure would send 1 of 3 instead of 2.
  await store(page, 'entities#TripVO#-12', {
    ...complete,
    id: -12,
    departureDateTime: '2026-05-02T04:00:00.000Z',
    vesselSnapshot: unknownVessel,
  });
  await store(page, 'entities#TripVO#-13', {
    ...complete,
    id: -13,
    departureDateTime: '2026-05-01T04:00:00.000Z',
  });

  await page.goto('/trips');
  await expect(rows(page)).toHaveCount(3);
  await page.getByRole('checkbox', { name: 'Select all rows' }).check();
  await page.getByRole('button', { name: 'Synchronize' }).click();
  await expect(page.getByText('Records sent: 2 of 3.')).toBeVisible();
  // With a list, toHaveText also fixes the number of rows: the two sent trips have to be gone and
  // the refused one still there.
  await expect(rows(page)).toHaveText([/Fantôme/]);
});

test.describe('in Tahiti', () => {
  // Tahiti is ten hours behind UTC, so 18:30 there is already 04:30 UTC on the following day. A
  // filter that ended with the UTC day would miss this trip.
  test.use({ timezoneId: 'Pacific/Tahiti' });

  test('finds the trips that leave on the evening of the last day', async ({ page, peer }) => {
    await openTrips(page, peer.accounts[2], peer.password);
    await page.getByRole('button', { name: 'Filter' }).click();
    // The same day in both fields makes a period of a single day, which has to include its
    // evening.
    for (const name of ['Start date', 'End date']) {
      await page.getByRole('textbox', { name }).fill('12/07/2026');
    }
    await page.getByRole('button', { name: 'Search' }).click();
    await expect(rows(page)).toHaveCount(1);
    await expect(rows(page)).toContainText('12/07/2026 18:30');
  });
});
