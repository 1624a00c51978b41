/*
 * Records three tagged fish in a survival test on a phone screen, then the release of one, and
 * reads the samples back from the server. The operation is opened through the page, and its id is
 * taken from the address for the query. The release is chosen by tag, so it depends on the fish
 * recorded before it.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

const SAMPLES = `query ($id: Int!) {
  operation(id: $id) {
    samples { label measurementValues }
  }
}`;
/**
 * Keys under which the server returns the tag and the length in measurementValues; the values
 * themselves are strings.
 */
const [TAG, LENGTH] = ['9', '1'];

interface SavedSample {
  label: string;
  measurementValues: Record<string, string>;
}

test.use(PHONE);

async function openSurvivalTests(page: Page): Promise<void> {
  await page.goto('/trips/8?tab=2');
  await page.locator('app-operations-table tr.mat-mdc-row').first().click();
  await page.getByRole('combobox', { name: 'Survival sampling' }).click();
  await page.getByRole('option', { name: 'Survival' }).click();
  await page.getByRole('tab', { name: 'Catch' }).click();
}

test('records one fish after the other on a phone, and the release of one of them', async ({
  page,
  peer,
}) => {
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  await login(page, peer.accounts[0], peer.password);
  await openSurvivalTests(page);
  // Works only once openSurvivalTests has reached the page of a saved operation; without a number
  // in the address, this line throws.
  const id = Number(/operation\/(\d+)/.exec(page.url())![1]);

  const add = page.locator('ion-fab-button');
  await add.click();
  const modal = page.locator('ion-modal');
  const next = modal.getByRole('button', { name: 'Next' });
  await modal.getByRole('combobox', { name: 'Species' }).click();
  await page.getByRole('option', { name: 'CHELLUC' }).click();
  // The species was chosen once, before the loop, so each round enters only a tag and a length.
  for (const tag of ['AB11', 'AB12', 'CD13']) {
    await modal.getByRole('textbox', { name: 'Tag' }).fill(tag);
    await modal.getByRole('textbox', { name: 'Total length' }).fill('31');
    await next.click();
    // The empty tag shows that the form is ready for the next fish. Without this wait, the next
    // tag could be typed into the form of the one before.
    await expect(modal.getByRole('textbox', { name: 'Tag' })).toHaveValue('');
  }
  // The form is empty again after the third Next, and closing it must not add a fourth row.
  await modal.getByRole('button', { name: 'Done' }).click();
  await expect(modal).toHaveCount(0);
  await expect(page.locator('app-samples-table tr.mat-mdc-row')).toHaveCount(3);

  await page.getByRole('tab', { name: 'Releases' }).click();
  await add.click();
  await page.locator('app-sub-samples-table').getByRole('combobox').first().click();
  await page.getByRole('option', { name: 'AB12' }).click();
  await page.locator('app-toolbar').getByRole('button', { name: 'Save' }).click();

  const read = async () =>
    (await admin.read<{ samples: SavedSample[] }>(SAMPLES, { id })).samples.map((sample) => [
      sample.label,
      sample.measurementValues[TAG],
      sample.measurementValues[LENGTH],
    ]);
  // Polls, because the click on Save returns before the server has stored the samples. The release
  // is expected right after its own fish, with the same tag AB12 and no length.
  await expect.poll(read).toEqual([
    ['SURVIVAL_TEST#1', 'AB11', '31'],
    ['SURVIVAL_TEST#2', 'AB12', '31'],
    ['INDIVIDUAL_RELEASE#1', 'AB12', undefined],
    ['SURVIVAL_TEST#3', 'CD13', '31'],
  ]);
});
