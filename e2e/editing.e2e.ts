/*
 * Works through lists, forms and dialogs as a user does, by mouse, keyboard and touch, and checks
 * that edits are saved once, discarded only after a question, and survive a reload. The small
 * locator helpers are shared by the tests, most of which run as an administrator logged in by a
 * common hook. What the screen cannot prove, such as the number of saves and their contents, is
 * read from the log of the control fixture.
 */
import { Locator, Page } from '@playwright/test';
import { expect, login, test } from './fixtures';

/**
 * Exact, as "Name" would otherwise also match longer labels that contain it.
 */
const field = (page: Page | Locator, name: string) => page.getByLabel(name, { exact: true });
const button = (page: Page | Locator, name: string) =>
  page.getByRole('button', { name, exact: true });
const title = (page: Page) => page.locator('ion-title').first();
const rows = (page: Page) => page.locator('tr.mat-mdc-row');
const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const question = (page: Page) => page.locator('ion-alert');

async function choose(page: Page, name: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).click();
  // Searched for in the whole page, because the list of options need not lie inside the combobox.
  await page.getByRole('option', { name: option, exact: true }).click();
}

test('a stack of dialogs closes from the top', async ({ page }) => {
  await page.goto('/');
  const home = page.locator('app-page-home');
  const dialogs = page.locator('ion-modal');
  await button(home, 'Log In').click();
  await expect(dialogs.getByLabel('Email')).toBeVisible();
  // Out of reach for the mouse: dialogs that open others are rare.
  await button(home, 'Register').dispatchEvent('click');
  await expect(dialogs).toHaveCount(2);
  await expect(dialogs.last().getByRole('textbox').first()).toBeFocused();
  // Two dialogs are open: one Escape has to leave 1, the next 0. A key that reached both would
  // skip the first count.
  for (const left of [1, 0]) {
    await page.keyboard.press('Escape');
    await expect(dialogs).toHaveCount(left);
  }
});

test.describe('an administrator', () => {
  // Applies to the nested phone tests as well. The promise is returned, so a test begins only
  // after the login.
  test.beforeEach(({ page, peer }) => login(page, peer.accounts[0], peer.password));

  test('goes to another page of a list with an edited row, and deletes a new one', async ({
    page,
    control,
  }) => {
    await page.goto('/referential/list?entity=Gear');
    const range = page.locator('.mat-mdc-paginator-range-label');
    await expect(range).toContainText('1 - 20');
    // Kept for the end, where the same range and total show that the added row has left nothing
    // behind.
    const firstPage = await range.textContent();
    await rows(page).first().getByRole('cell').nth(3).click();
    await page.getByPlaceholder('Name').fill('Renamed');
    // Nothing is saved by hand: turning the page has to save the row that is still being edited.
    await button(page, 'Next page').click();
    await expect(range).toContainText('21');
    const saved = async () =>
      (await control.log('SaveReferentials')).map(({ variables }) => variables['referentials']);
    // The outer array stands for the requests and the inner one for their rows, so this accepts
    // exactly one save with exactly one row.
    await expect.poll(saved).toEqual([[expect.objectContaining({ name: 'Renamed' })]]);

    await button(page, 'First page').click();
    await expect(rows(page).first()).toContainText('Renamed');
    await button(page, 'Add').click();
    await page.getByPlaceholder('Code').fill('ZZZ');
    await page.getByPlaceholder('Name').fill('Never used');
    await choose(page, 'Status', 'Enabled');
    // Typed values are not part of a row's text, so the new row is recognised by its open Code
    // field.
    const added = rows(page).filter({ has: page.getByPlaceholder('Code') });
    await added.getByRole('checkbox').check();
    await button(page, 'Delete').click();
    await question(page)
      .getByRole('button', { name: /continue/ })
      .click();
    await expect(page.getByPlaceholder('Code')).toHaveCount(0);
    await expect(rows(page).filter({ hasText: 'ZZZ' })).toHaveCount(0);
    // Reads the list again from the server, where a row that had merely vanished from the screen
    // would come back.
    await page.reload();
    await expect(range).toHaveText(firstPage!);
  });

  test('arranges the columns of a list, for good', async ({ page }) => {
    await page.goto('/referential/list?entity=Gear');
    const headers = page.getByRole('columnheader');
    await expect(headers).toContainText(['#', 'Code', 'Name']);
    await button(page, 'Displayed columns').click();
    const choice = page.locator('ion-modal');
    // The number column is not offered, so it can be neither hidden nor moved.
    await expect(choice.getByRole('listitem').filter({ hasText: '#' })).toHaveCount(0);
    await choice.locator('ion-toggle', { hasText: 'Code' }).click();
    // One step down takes Name past Level, the order expected below.
    await choice.locator('ion-item', { hasText: 'Name' }).getByLabel('Move').press('ArrowDown');
    await choice.getByText('Apply').click();
    // Reading all the texts does not wait, so the choice has to be applied and closed before the
    // headers are collected.
    await expect(choice).toHaveCount(0);
    const shown = await headers.allTextContents();
    expect(shown.join()).toMatch(/#.*Level.*Name.*Status/);
    expect(shown.join()).not.toContain('Code');
    await page.reload();
    await expect(headers).toHaveText(shown);
  });

  test('saves a new record, leaves it, and finds it again', async ({ page }) => {
    await page.goto('/referential/parameter/new');
    await field(page, 'Code').fill('shell');
    await field(page, 'Name').fill('Shell');
    await choose(page, 'Status', 'Enabled');
    await choose(page, 'Value type', 'Qualitative values');
    // A handle stays with this one element, whereas a locator would also find a successor. It
    // shows after the save that the change of address from "new" to the id has kept the editor in
    // place.
    const editor = await page.locator('app-parameter').elementHandle();
    await page.keyboard.press('Control+s');
    await expect(page).toHaveURL(/parameter\/\d+\?tab=1$/);
    await expect(tab(page, 'Qualitative value')).toHaveAttribute('aria-selected', 'true');
    expect(await editor!.evaluate((element) => element.isConnected)).toBe(true);

    const address = page.url();
    await page.getByRole('link', { name: 'Settings', exact: true }).click();
    await expect(page).toHaveURL(/settings$/);
    await page.goBack();
    await expect(page).toHaveURL(address);
    // The code was typed in small letters and comes back in capitals.
    await expect(title(page)).toHaveText('Parameter SHELL - Shell');
    await page.reload();
    await expect(title(page)).toHaveText('Parameter SHELL - Shell');
  });

  test('goes back one page, and is asked one question, for each key', async ({ page }) => {
    await page.goto('/referential/list?entity=Pmfm');
    await button(page, 'Add').click();
    await expect(title(page)).toHaveText('New PMFM');
    // Both ways back start from the same page and have to end there; two steps for one key would
    // leave it for the list.
    for (const leave of [
      () => page.keyboard.press('Escape'),
      () => button(page, 'Back').press('Enter'),
    ]) {
      await button(page, 'Create a new parameter').click();
      await expect(title(page)).toHaveText('New parameter');
      await leave();
      await expect(title(page)).toHaveText('New PMFM');
      await page.waitForTimeout(500); // A second step back would follow by now.
      await expect(title(page)).toHaveText('New PMFM');
    }

    await field(page, 'Description').click();
    // The question mark belongs to the text here and must not open a dialog.
    await page.keyboard.type('Gutted?');
    await expect(field(page, 'Description')).toHaveValue('Gutted?');
    await expect(page.locator('ion-modal')).toHaveCount(0);
    await expect(button(page, 'Reset')).toBeEnabled();
    await button(page, 'Reset').press('Enter');
    // Waits for a question first, then counts: a key that is handled twice would show two.
    await expect(question(page)).toBeVisible();
    await expect(question(page)).toHaveCount(1);
  });

  test('changes the kind of an option', async ({ page, control }) => {
    await page.goto('/referential/software/2');
    await choose(page, 'Key', 'Security > Authentication type');
    await choose(page, 'Value', 'Basic');
    await choose(page, 'Key', 'Application > Minimal compatible version');
    const version = page.locator('app-properties-form input');
    // The value chosen for the former key must not be carried over to one of another kind.
    await expect(version).toHaveValue('');
    await version.fill('1.8.0');
    await page.keyboard.press('Control+s');
    // Ensures that there is an entry to take apart below, and that it is the only one.
    await expect.poll(() => control.log('SaveConfiguration')).toHaveLength(1);
    const [{ variables }] = await control.log('SaveConfiguration');
    // Compares the values alone, so the name of the variable does not matter, and other fields of
    // the configuration may be present.
    expect(Object.values(variables)).toMatchObject([
      { properties: { 'brenthal.app.version.min': '1.8.0' } },
    ]);
  });

  test.describe('on a phone', () => {
    test.use({ viewport: { width: 390, height: 800 }, hasTouch: true });

    test('shows a long text whole in a tab that opens later', async ({ page }) => {
      await page.goto('/referential/programs/1?tab=1');
      await tab(page, 'Details').tap();
      const description = field(page, 'Description');
      await expect(description).toHaveValue(/on board of volunteer vessels$/);
      // A difference of 0 means that no line is hidden below the edge of the field.
      expect(
        await description.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight),
      ).toBe(0);
    });

    test('swipes round the tabs, and saves before the way back is free', async ({
      page,
      control,
    }) => {
      await page.goto('/referential/parameter/8');
      await expect(title(page)).toContainText('MATURITY');
      // Playwright's own touchscreen can only tap, so the moves are sent through the browser's
      // protocol.
      const screen = await page.context().newCDPSession(page);
      // Quick on a busy computer, too. The finger rests at the end: after a fling, the browser takes the next tap for a stop.
      const swipe = async () => {
        // The times are computed, not measured: 240 pixels in 0.1 seconds remain a quick swipe
        // even if the messages are slow to arrive.
        const start = Date.now() / 1000;
        const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', after: number, x?: number) =>
          screen.send('Input.dispatchTouchEvent', {
            type,
            timestamp: start + after,
            touchPoints: x === undefined ? [] : [{ x, y: 600 }],
          });
        await touch('touchStart', 0, 300);
        await touch('touchMove', 0.05, 200);
        await touch('touchMove', 0.1, 60);
        await touch('touchEnd', 0.3);
      };
      // The second swipe goes the same way and has to come round from the last tab to the first.
      for (const name of ['Qualitative value', 'Details']) {
        await swipe();
        await expect(tab(page, name)).toHaveAttribute('aria-selected', 'true');
      }

      await field(page, 'Name').fill('Ripeness');
      await button(page, 'Back').tap();
      // Cancelling keeps both the page and the change, which the save below still has to find.
      await button(question(page), 'Cancel').tap();
      await expect(question(page)).toHaveCount(0);
      await button(page, 'Save').tap();
      // Going back before the save is through could bring up the question again.
      await expect(title(page)).toContainText('Ripeness');
      await button(page, 'Back').tap();
      await expect(page).toHaveURL(/list\?entity=Parameter$/);
      // One save in all: neither the cancelled question nor the way back may have sent another.
      expect(await control.log('SaveParameter')).toHaveLength(1);
    });
  });
});

test('goes on in the same field after Ctrl+S', async ({ page, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/trips/8');
  const comments = page.getByRole('textbox', { name: 'Comments' }).first();
  await comments.fill('first part');
  await page.keyboard.press('Control+s');
  // A disabled button tells that the save has gone through; typing earlier would not show whether
  // it moves the focus.
  await expect(page.getByRole('button', { name: 'Save', exact: true }).first()).toBeDisabled();
  await expect(comments).toBeFocused();
  // Goes to whatever has the focus, without a click. The joined text shows that the cursor has
  // stayed at the end as well.
  await page.keyboard.type(', second part');
  await expect(comments).toHaveValue('first part, second part');
});
