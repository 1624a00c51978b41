/*
 * Counts how many taps an observer needs to record a catch on a phone, and fails when the number
 * changes. Hand performs the taps and Enter keys that count and adds them up, while typed digits
 * and plain Playwright clicks are free. Both tests open a new operation in the same trip. The
 * first saves it and checks the batches on the server, the second stops at the first length field.
 */
import { Locator, Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

/** A trip that is still at sea, with a haul before. */
const TRIP = 11;
const AT_SEA = '2026-07-08T09:30:00Z';

const CATCH = `query ($id: Int!) {
  operation(id: $id) { batches { label measurementValues taxonGroup { label } taxonName { name } } }
}`;

interface SavedBatch {
  label: string;
  measurementValues: Record<string, string>;
  taxonGroup?: { label: string };
  taxonName?: { name: string };
}

// The permission is granted in advance, so that no browser prompt stands in the way when the
// position is asked for.
test.use({
  ...PHONE,
  permissions: ['geolocation'],
  geolocation: { latitude: 47.65, longitude: -4.2 },
});

/** The hand of an observer: each tap, and each Enter, is one that a wet finger has to find. */
class Hand {
  taps = 0;

  constructor(private readonly page: Page) {}

  /**
   * Counted after the tap, so one that finds no target throws and adds nothing.
   */
  async tap(target: Locator): Promise<void> {
    await target.tap();
    this.taps++;
  }

  async enter(): Promise<void> {
    await this.page.keyboard.press('Enter');
    this.taps++;
  }
}

/**
 * Leaves the count at 1: the way to the menu uses plain clicks, and only "Add" is tapped by the
 * hand.
 */
async function openNewOperation(page: Page, hand: Hand): Promise<void> {
  // Holds the date that the page reads at this moment, while its timers go on running.
  await page.clock.setFixedTime(AT_SEA);
  await page.goto(`/trips/${TRIP}?tab=2`);
  await page.locator('app-operations-table tr.mat-mdc-row').first().click();
  await page.getByRole('button', { name: 'Last operations' }).click();
  await hand.tap(page.getByRole('menuitem', { name: 'Add' }));
  await expect(page).toHaveURL(/operation\/new/);
}

test('records a haul with three species and four weights in 15 taps', async ({ page, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  const hand = new Hand(page);
  await openNewOperation(page, hand);
  const modal = page.locator('ion-modal');

  await hand.tap(page.getByRole('button', { name: 'position' }).first());
  await hand.tap(page.getByRole('tab', { name: 'Catch' }));
  await hand.tap(page.getByRole('tabpanel', { name: 'Catch' }).getByText('Yes'));
  // With "Add" and the three taps above, the count stands at 4. NEP takes 4 more (button, species,
  // two Enters), HKE and COD 3 each (button, species, Validate), and Save makes it 15.
  for (const [species, landed, discarded] of [
    ['NEP', '38', '21'],
    ['HKE', '75'],
    ['COD', '14'],
  ]) {
    await hand.tap(page.locator('ion-fab-button'));
    await hand.tap(page.getByRole('option', { name: species }));
    const weights = modal.getByRole('textbox', { name: 'Total weight' });
    // Typing goes to whatever has the focus, so each weight waits for its field. That the focus
    // comes by itself is also what saves a tap.
    await expect(weights.first()).toBeFocused();
    await page.keyboard.type(landed);
    if (discarded) {
      // The first Enter leads on to the second weight, and the one after that closes the dialog.
      await hand.enter();
      await expect(weights.last()).toBeFocused();
      await page.keyboard.type(discarded);
      await hand.enter();
    } else await hand.tap(modal.getByRole('button', { name: 'Validate' }));
    await expect(modal).toHaveCount(0);
  }
  await hand.tap(page.locator('app-toolbar').getByRole('button', { name: 'Save' }));
  // The address changes from "new" to a number once the operation is saved, and the id below is
  // read from it.
  await expect(page).toHaveURL(/operation\/\d+/);
  expect(hand.taps).toBe(15);

  const id = Number(/operation\/(\d+)/.exec(page.url())![1]);
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  const { batches } = await admin.read<{ batches: SavedBatch[] }>(CATCH, { id });
  // Keeps the batches with a scientific name, which leaves one for each species in the order of
  // entry.
  const named = batches.filter(({ taxonName }) => taxonName);
  expect(named.map(({ taxonGroup, taxonName }) => [taxonGroup?.label, taxonName?.name])).toEqual([
    ['NEP', 'Nephrops norvegicus'],
    ['HKE', 'Merluccius merluccius'],
    ['COD', 'Gadus morhua'],
  ]);
  const weights = batches.flatMap(({ measurementValues }) => Object.values(measurementValues));
  // Looks for the four weights among the values of all batches, whatever their order and whatever
  // else was measured.
  expect(weights).toEqual(expect.arrayContaining(['38', '21', '75', '14']));
});

test('comes to the first fish of a species in 5 taps', async ({ page, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  const hand = new Hand(page);
  await openNewOperation(page, hand);
  await page.getByRole('tab', { name: 'Catch' }).tap();
  await page.getByRole('tabpanel', { name: 'Catch' }).getByText('Yes').tap();
  // The way to the catch is not part of this count, which starts at the button that adds a
  // species.
  hand.taps = 0;

  const modal = page.locator('ion-modal');
  await hand.tap(page.locator('ion-fab-button'));
  await hand.tap(page.getByRole('option', { name: 'HKE' }));
  await hand.tap(modal.getByRole('button', { name: 'With measurement' }));
  await hand.tap(modal.getByRole('button', { name: 'Fill measurements' }));
  await hand.tap(modal.getByRole('button', { name: 'Landing' }));
  await expect(modal.getByRole('textbox', { name: 'Total length (cm)' })).toBeFocused();
  expect(hand.taps).toBe(5);
});
