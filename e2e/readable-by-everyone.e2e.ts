import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, PHONE, test } from './fixtures';

/** Those that no other test looks at. */
const PAGES = {
  'at sea': ['trips', 'trips/1', 'trips/1?tab=1', 'trips/1?tab=2', 'trips/1/operation/1?tab=1'],
  'in ports': [
    'observations',
    'observations/1/sampling/1?tab=1',
    'observations/3?tab=1',
    'observations/3/landing/32',
    'observations/4?tab=1',
  ],
  'of landed trips': [
    'observations/7/trip/13',
    'observations/7/trip/13?tab=2',
    'observations/7/trip/13?tab=2&subtab=1',
    'observations/7/trip/13?tab=3',
  ],
  'of vessels and programs': [
    'vessels',
    'vessels/1',
    'vessels/1?tab=1',
    'referential/programs/1/strategy/legacy/1?tab=1',
    'referential/programs/2/strategy/sampling/3',
  ],
  'of results': ['extraction/data', 'extraction/map', 'extraction/aggregation/1'],
};

/** What leads to them, one button or entry of a menu after the other. */
const MODALS = {
  'at sea': [
    ['trips', 'Options', 'Displayed columns...'],
    ['trips', 'Options', 'Open the trash...'],
    ['trips/12?tab=1', 'Add'],
    ['trips/1?tab=2', 'Positions map'],
  ],
  'in ports': [
    ['observations/4?tab=1', 'Add'],
    ['observations/4?tab=1', '43'],
    ['observations/1/sampling/1?tab=1', /^Add: /],
  ],
  'of landed trips': [
    ['observations/7/trip/13?tab=2', 'Sampling'],
    ['observations/7/trip/13?tab=2', 'Sales'],
    ['observations/7/trip/13?tab=2&subtab=1', /^Packet composition/],
    ['observations/7/trip/13?tab=2&subtab=1', 'Sales'],
  ],
  'of all kinds': [
    ['vessels', 'Add'],
    ['extraction/map', 'List of maps'],
    ['settings', /About/],
  ],
};

/** Those that only a phone has: at a desk, the same is typed in the table. */
const MODALS_ON_PHONE = {
  'for a species': ['trips/11/operation/391?tab=1', /^MNZ/],
  'for a new species': ['trips/11/operation/391?tab=1', 'Add'],
  'for measured fish': ['trips/1/operation/1?tab=1', 'Measures'],
  'for a sample': ['observations/1/sampling/5?tab=1', /^2026-BIO/],
};

async function open(page: Page, path: string): Promise<void> {
  await page.goto(`/${path}`);
  const titles = page.locator('ion-title').filter({ hasText: /\w/, visible: true });
  await expect(titles.first()).toBeVisible();
  await page.waitForLoadState('networkidle');
}

for (const [kind, paths] of Object.entries(PAGES)) {
  test(`pages ${kind}, at a desk and on a phone`, async ({ page, peer }) => {
    await login(page, peer.accounts[0], peer.password);
    for (const path of paths) {
      await open(page, path);
      for (const width of [390, 1280]) {
        await page.setViewportSize({ width, height: 800 });
        expect(await barriers(page), `${path} at ${width} pixels`).toEqual([]);
      }
    }
  });
}

async function expectReadableModal(page: Page, [path, ...names]: (string | RegExp)[]) {
  await open(page, path as string);
  for (const name of names) {
    const button = page.getByRole('button', { name, exact: true });
    await button
      .or(page.getByRole('menuitem', { name }))
      .or(
        page.getByRole('cell', { name, exact: true }).filter({ hasNot: page.getByRole('button') }),
      )
      .filter({ visible: true })
      .first()
      .click();
  }
  await expect(page.locator('ion-modal ion-title').first()).toBeVisible();
  // Some open a list, which comes a moment after its field says so.
  await expect.poll(() => barriers(page), `${path}: ${names}`).toEqual([]);
}

for (const [kind, ways] of Object.entries(MODALS)) {
  test(`modals ${kind}`, async ({ page, peer }) => {
    await login(page, peer.accounts[0], peer.password);
    for (const way of ways) await expectReadableModal(page, way);
  });
}

test.describe('on a phone', () => {
  test.use(PHONE);

  for (const [purpose, way] of Object.entries(MODALS_ON_PHONE)) {
    test(`the modal ${purpose}`, async ({ page, peer }) => {
      await login(page, peer.accounts[0], peer.password);
      await expectReadableModal(page, way);
    });
  }
});

test('the keyboard leads past the menu, and tells its shortcuts', async ({ page, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  await open(page, 'trips/1');
  await page.keyboard.press('Tab');
  await expect(page.getByRole('link', { name: 'Skip the menu' })).toBeFocused();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await expect(page.getByRole('button', { name: 'Back' })).toBeFocused();
  await expect(page).toHaveURL(/trips\/1$/);
  await page.keyboard.press('Shift+?');
  await expect(page.getByRole('dialog', { name: 'Keyboard shortcuts' })).toBeVisible();
  await expect(page.getByRole('row', { name: 'Save Ctrl + S' })).toBeVisible();
  expect(await barriers(page)).toEqual([]);
});
