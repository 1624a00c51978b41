/*
 * Drives the page by keyboard while it is slow to draw, and checks that text, focus and lists
 * still end up where they belong. The tests that use slowDown first bring the page to a known
 * state at full speed, then throttle its processor for the part that matters. The dialog test
 * blocks the page's own thread instead, at the moment the form appears.
 */
import { Page } from '@playwright/test';
import { expect, login, test } from './fixtures';

/** What a phone of some years needs longer than this computer. */
async function slowDown(page: Page, times = 6): Promise<void> {
  // Emulation commands belong to the Chrome DevTools protocol, so this needs a Chromium browser. A
  // rate of 6 makes the page's processor six times slower, while the test itself keeps its speed.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setCPUThrottlingRate', { rate: times });
}

const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });

test('Enter takes what the last text means, however late it is drawn', async ({ page }) => {
  await page.goto('/testing/shared/autocomplete');
  const card = page.locator('ion-card').filter({ has: page.getByText('Items is an array') });
  const input = card.locator('input').first();
  await expect(input).toHaveValue('BBB - Item B');
  await slowDown(page);
  // The delays put Enter at different moments of the page's work, from 320 ms after the key down
  // to none at all. Entries keep the order written here, and "b" and "B" are separate keys. Both
  // have to give "BBB - Item B".
  for (const [text, delay] of Object.entries({ b: 240, c: 260, a: 280, B: 300, C: 320, A: 0 })) {
    await input.click();
    await expect(page.getByRole('option').first()).toBeVisible();
    await page.keyboard.type(text);
    await page.waitForTimeout(delay);
    await page.keyboard.press('Enter');
    const item = text.toUpperCase();
    await expect(input).toHaveValue(`${item.repeat(3)} - Item ${item}`);
    // Leaves the field, so that the click of the next round starts afresh and the list opens
    // again.
    await input.blur();
  }
});

test('a dialog that shows late still has the focus in its first field', async ({ page }) => {
  await page.goto('/');
  const logIn = page.locator('app-page-home').getByRole('button', { name: 'Log In' });
  await expect(logIn).toBeVisible();
  await page.evaluate(() => {
    // Observer callbacks run before the browser paints, so the loop below holds the page for 700
    // ms just after the first field has entered the document. Disconnecting first keeps this to a
    // single delay.
    const observer = new MutationObserver(() => {
      if (!document.querySelector('app-form-auth input')) return;
      observer.disconnect();
      const end = performance.now() + 700;
      while (performance.now() < end);
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  await logIn.click();
  await expect(page.locator('ion-modal').getByLabel('Email')).toBeFocused();
});

test.describe('a supervisor', () => {
  test.use({ viewport: { width: 1000, height: 500 } });
  test.beforeEach(({ page, peer }) => login(page, peer.accounts[0], peer.password));

  test('fills a new PMFM by Tab, each value in its own field', async ({ page }) => {
    await page.goto('/referential/pmfm/new');
    await field(page, 'Parameter').click();
    await slowDown(page);
    const keys = ['TOTAL_LENGTH', 'Tab', 'cm', 'Tab', '1', 'Tab', '2', 'Tab', '3'];
    // No check stands between the keys: a value that the page handles too late would show up in a
    // neighbouring field, which the five expectations below would reveal.
    for (const key of keys) {
      if (key === 'Tab') await page.keyboard.press(key);
      else await page.keyboard.type(key);
    }
    await expect(field(page, 'Parameter')).toHaveValue(/^TOTAL_LENGTH - /);
    await expect(field(page, 'Unit')).toHaveValue(/^cm - /);
    await expect(field(page, 'Min value')).toHaveValue('1');
    await expect(field(page, 'Max value')).toHaveValue('2');
    await expect(field(page, 'Default value')).toHaveValue('3');
  });

  test('sees the list that the arrow keys move in', async ({ page }) => {
    await page.goto('/referential/pmfm/new');
    const method = page.getByRole('combobox', { name: 'Data collecting method' });
    await method.fill('MEASURED');
    await method.blur();
    await expect(method).toHaveValue(/^MEASURED - /);
    await slowDown(page);
    for (let time = 0; time < 5; time++) {
      await field(page, 'Code').scrollIntoViewIfNeeded();
      // Focus without scrolling leaves the page where the line above put it, so it is the Tab key
      // that has to bring the next field and its list into place.
      await field(page, 'Fraction').evaluate((element) => element.focus({ preventScroll: true }));
      await page.keyboard.press('Tab');
      await expect(method).toBeFocused();
      // Time for a list to open or close, because the check below accepts either state as long as
      // it is consistent.
      await page.waitForTimeout(500);
      const isOpen = (await method.getAttribute('aria-expanded')) === 'true';
      // What the field announces has to match what is drawn: one list when expanded, none
      // otherwise.
      await expect(page.getByRole('listbox')).toHaveCount(isOpen ? 1 : 0);
    }
  });
});
