import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

const OPERATIONS = `query ($filter: OperationFilterVOInput) {
  operations(filter: $filter, sortBy: "startDateTime", sortDirection: "asc") { id }
}`;
const OPERATION = `query ($id: Int!) {
  operation(id: $id) {
    comments startDateTime endDateTime rankOrderOnPeriod hasCatch physicalGearId metier { id }
    positions { id latitude longitude dateTime }
    measurements { id pmfmId numericalValue }
    batches { id label rankOrder parentId samplingRatio measurementValues taxonGroup { id } }
    samples { id label measurementValues }
  }
}`;

const form = (page: Page) => page.locator('app-form-operation');
const comments = (page: Page) => form(page).getByRole('textbox', { name: 'Comments' });
const save = (page: Page) => page.getByRole('button', { name: 'Save' });

test('changes nothing but the comment, and keeps it without network until it can be sent', async ({
  page,
  peer,
  context,
}) => {
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  const [{ id }] = await admin.read<{ id: number }[]>(OPERATIONS, { filter: { tripId: 8 } });
  const read = () => admin.read<Record<string, unknown>>(OPERATION, { id });
  const before = await read();

  await login(page, peer.accounts[0], peer.password);
  await page.goto('/trips/8?tab=2');
  await page.locator('app-operations-table tr.mat-mdc-row').first().click();
  await comments(page).fill('Nets torn');
  await save(page).click();
  await expect(save(page)).toBeDisabled();
  await expect.poll(read).toEqual({ ...before, comments: 'Nets torn' });

  await context.setOffline(true);
  await comments(page).fill('Nets torn and mended');
  await save(page).click();
  await expect(page.getByRole('button', { name: 'Waits on this device' })).toBeVisible();
  expect(await read()).toMatchObject({ comments: 'Nets torn' });
  await context.setOffline(false);
  await expect.poll(read).toEqual({ ...before, comments: 'Nets torn and mended' });
});

test('leads back to all operations of the trip, and adds nothing to the way back', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  const before = page.url();
  await page.goto('/trips/8?tab=2');
  const operations = page.locator('app-operations-table tr.mat-mdc-row');
  await operations.first().click();
  await expect(page).toHaveURL(/operation\/\d+/);
  await page.getByRole('button', { name: 'Last operations' }).click();
  await page.getByRole('menuitem', { name: 'Show all' }).click();
  await expect(operations.first()).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL(before);
});

test.describe('on a phone', () => {
  test.use(PHONE);

  test('loses nothing of a catch that was not drawn yet when its operation was saved', async ({
    page,
    peer,
  }) => {
    const admin = await TestClient.login(peer.url, peer.accounts[0]);
    await admin.read('mutation { unvalidateTrip(trip: { id: 1 }) { id } }');
    const read = () => admin.read<Record<string, unknown[]>>(OPERATION, { id: 1 });
    const before = await read();
    expect([before['batches'].length, before['samples'].length]).toEqual([19, 3]);

    await login(page, peer.accounts[0], peer.password);
    // By itself, a hidden tab is drawn after a second: a busy computer would save too late.
    await page.addInitScript(() => {
      const wait = window.setTimeout;
      const later = (task: () => void, delay = 0) => wait(task, delay === 1000 ? 90_000 : delay);
      Object.assign(window, { setTimeout: later });
    });
    await page.goto('/trips/1/operation/1');
    await comments(page).fill('Nets torn');
    await save(page).click();
    await expect.poll(read).toMatchObject({ ...before, comments: 'Nets torn' });
  });
});
