import { Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures';

const card = (page: Page, title: string, index = 0) =>
  page
    .locator('ion-card')
    .filter({ has: page.getByText(title, { exact: true }) })
    .nth(index);
const input = (parent: Locator) => parent.locator('input').first();
const option = (page: Page, name: string) => page.getByRole('option', { name });
/** The value of the control that most cards share. */
const shared = (page: Page) => card(page, 'Items is an array').locator('ion-card-subtitle');

test.describe('one reference, at a desk', () => {
  test.beforeEach(async ({ page }) => {
    await page.goto('/testing/shared/autocomplete');
    await expect(input(card(page, 'Items is an array'))).toHaveValue('BBB - Item B');
  });

  test('is picked among all items, and shown by every field of its control', async ({ page }) => {
    await input(card(page, 'Full size combo')).click();
    await expect(page.getByText('Results: 3')).toBeVisible();
    await option(page, 'Very long description C').click();
    await expect(shared(page)).toContainText('"id": 3');
    await expect(input(card(page, 'Items is an Observable', 1))).toHaveValue('CCC - Item C');
    await expect(input(card(page, 'Readonly control'))).toHaveValue('CCC - Item C');
    await expect(card(page, 'Large combo').locator('mat-select')).toContainText('CCC - Item C');
  });

  test('is never one that answers an older text', async ({ page }) => {
    const field = input(card(page, 'Items is an array'));
    await field.click();
    await page.keyboard.type('b');
    await expect(page.getByText('Results: 1')).toBeVisible();
    await field.fill('item');
    await page.keyboard.press('Tab');
    await expect(card(page, 'Items is an array').getByText('Invalid value')).toBeVisible();
    await expect(shared(page)).toContainText('"item"');
    await field.fill('c');
    await page.keyboard.press('Tab');
    await expect(field).toHaveValue('CCC - Item C');

    await field.fill('b');
    await field.fill('c');
    await page.keyboard.press('Enter');
    await expect(field).toHaveValue('CCC - Item C');
  });

  test('stays when Enter is pressed without a choice', async ({ page }) => {
    const field = input(card(page, 'Items is an array'));
    await field.click();
    await expect(option(page, 'Item A')).toBeVisible();
    await page.keyboard.press('Enter');
    await page.keyboard.press('Tab');
    await expect(shared(page)).toContainText('"id": 2');

    await field.focus();
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('Enter');
    await expect(field).toHaveValue('AAA - Item A');
  });

  test('is read whole, however long, in a field that stays as high when it is entered', async ({
    page,
  }) => {
    const text = 'Single boat bottom otter trawls for demersal fish, '.repeat(4).trim();
    const field = card(page, 'Items is an array').locator('mat-form-field').first();
    const height = async () => (await field.boundingBox())!.height;
    const ofOneLine = await height();
    await input(field).fill(text);
    await input(field).blur();
    await expect(field.getByText(text)).toBeVisible();
    const ofAllLines = await height();
    expect(ofAllLines).toBeGreaterThan(ofOneLine);

    await input(field).focus();
    await expect(field.getByText(text)).toBeHidden();
    expect(await height()).toBe(ofAllLines);
  });
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test('a reference is chosen in a list, or searched', async ({ page }) => {
    await page.goto('/testing/shared/autocomplete');
    const field = card(page, 'Suggest() function');
    await field.locator('mat-select').tap();
    await option(page, 'CCC').tap();
    await field.getByLabel('Search').tap();
    await expect(input(field)).toHaveValue('CCC - Item C');
    await expect(input(field)).toBeFocused();
    await page.keyboard.type('b');
    await option(page, 'BBB').tap();
    await expect(input(field)).toHaveValue('BBB - Item B');

    const missing = card(page, 'Control value if missing in items').locator('mat-select');
    await expect(missing).toContainText('?? - Missing item');
    await missing.tap();
    await expect(page.getByRole('option', { selected: true })).toContainText('Missing item');
    await page.keyboard.press('Escape');
    await expect(page.getByRole('option')).toHaveCount(0);
  });

  test('a panel is never wider than the screen, and goes when the page scrolls', async ({
    page,
  }) => {
    await page.goto('/testing/shared/autocomplete');
    await input(card(page, 'Large combo', 1)).tap();
    await expect(option(page, 'Item A')).toBeVisible();
    const panel = (await page.getByRole('listbox').boundingBox())!;
    expect(panel.x).toBeGreaterThanOrEqual(0);
    expect(panel.x + panel.width).toBeLessThanOrEqual(390);
    await page.locator('ion-content').evaluate(async (element) => {
      const content = element as HTMLElement & { getScrollElement(): Promise<HTMLElement> };
      (await content.getScrollElement()).scrollBy(0, -60);
    });
    await expect(page.getByRole('option')).toHaveCount(0);
  });

  test('a finger swipes from day to day', async ({ page }) => {
    await page.goto('/testing/shared/swipe');
    const slides = card(page, 'Date').locator('.slides');
    const shown = slides.locator('> :not([aria-hidden])');
    const today = await shown.textContent();
    const { x, y, width, height } = (await slides.boundingBox())!;
    const screen = await page.context().newCDPSession(page);
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share?: number) =>
      screen.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: share === undefined ? [] : [{ x: x + width * share, y: y + height / 2 }],
      });
    await touch('touchStart', 0.9);
    for (let share = 0.8; share > 0.1; share -= 0.1) {
      await touch('touchMove', share);
      await page.waitForTimeout(16);
    }
    await touch('touchEnd');
    await expect(shown).not.toHaveText(today!);
    await card(page, 'Date').getByLabel('Previous').tap();
    await expect(shown).toHaveText(today!);

    await card(page, 'Empty').locator('mat-form-field').tap();
    await expect(card(page, 'Empty').getByLabel('Previous')).toBeDisabled();
    await card(page, 'Date').getByLabel('Clear').tap();
    await expect(card(page, 'Date').getByText('Value required')).toBeVisible();
  });
});

test('several references are typed one after the other, and none twice', async ({ page }) => {
  await page.goto('/testing/shared/chips');
  const field = card(page, 'Suggest() function');
  await input(field).click();
  await expect(page.getByText('Results: 3')).toBeVisible();
  await page.keyboard.type('b');
  await page.keyboard.press('Enter');
  await expect(field.getByText('BBB - Item B')).toBeVisible();
  await page.keyboard.type('b');
  await page.keyboard.press('Enter');
  await expect(page.getByText('No result')).toBeVisible();
  await input(field).fill('item');
  await expect(page.getByRole('option').locator('.found')).toHaveText(['Item', 'Item']);
  await page.keyboard.press('Enter');
  const copy = card(page, 'Readonly control');
  await expect(copy.locator('mat-chip-row')).toHaveText([/BBB - Item B/, /AAA - Item A/]);
  await field.getByLabel('Delete').first().click();
  await expect(copy.locator('mat-chip-row')).toHaveText([/AAA - Item A/]);
  await expect(copy.getByLabel('Delete')).toHaveCount(0);
});
