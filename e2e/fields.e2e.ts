/*
 * Tries the shared input fields on their testing pages: coordinates, dates and times, and slides.
 * Typically a test types into one card and then reads the value back from the JSON in a card's
 * subtitle, or from another card that follows the same control. Helpers find a card by its title
 * and an input by its place in the card. Dates are tried in several time zones, since what is
 * typed is local time and what is kept is an instant in UTC.
 */
import { Locator, Page } from '@playwright/test';
import { expect, login, test } from './fixtures';

/**
 * Each instant is 10:30 on 4 March 2021 by the local clock. Paris is one hour ahead of UTC then,
 * which gives 09:30; Guadeloupe is four behind, which gives 14:30; Auckland is thirteen ahead, so
 * its instant falls on the day before.
 */
const ZONES = [
  { timezoneId: 'America/Guadeloupe', instant: '2021-03-04T14:30:00.000Z' },
  { timezoneId: 'Europe/Paris', instant: '2021-03-04T09:30:00.000Z' },
  { timezoneId: 'Pacific/Auckland', instant: '2021-03-03T21:30:00.000Z' },
];

/**
 * The title must match exactly, or 'Format DD' would also find 'Format DDMM'. The index, from 0,
 * tells apart cards with the same title.
 */
const card = (page: Page, title: string, index = 0) =>
  page
    .locator('ion-card')
    .filter({ has: page.getByText(title, { exact: true }) })
    .nth(index);
const input = (parent: Locator, index = 0) => parent.locator('input:not([hidden])').nth(index);
const expectValue = (parent: Locator, value: unknown) =>
  expect
    .poll(async () => JSON.parse((await parent.locator('ion-card-subtitle').textContent()) ?? ''))
    .toEqual(value);

async function type(page: Page, field: Locator, text: string): Promise<void> {
  await field.click();
  await page.waitForTimeout(50); // The focus selects the text a moment later.
  await field.press('Control+a');
  await page.keyboard.type(text);
}

test.describe('coordinates', () => {
  test.beforeEach(async ({ page }) => {
    await page.goto('/testing/shared/latlong');
    // Waits for the first value, so that it cannot arrive later and overwrite what a test types.
    await expect(input(card(page, 'Format DDMMSS'))).toHaveValue(` 50° 06' 00.00"`);
  });

  test('follow each other on one control, also the sign typed last', async ({ page }) => {
    const [decimal, minutes] = [card(page, 'Format DD'), card(page, 'Format DDMM')];
    // Read as 47° 30.50'. Divided by 60 the minutes give 0.5083333 degrees, and the half minute is
    // 30 seconds in the third format.
    await type(page, input(minutes), '47°3050');
    await expect(input(decimal)).toHaveValue('+ 47.5083333°');
    await expect(input(card(page, 'Format DDMMSS'))).toHaveValue(` 47° 30' 30.00"`);
    await expect(input(card(page, 'Readonly (control is enable)'))).toHaveValue("47° 30.5' N");

    await type(page, input(decimal, 1), '3.5');
    await page.keyboard.type('-');
    await expectValue(decimal, { latitude: 47.5083333, longitude: -3.5 });
    await minutes.locator('mat-select').first().click();
    await page.getByRole('option', { name: 'S' }).click();
    await expectValue(card(page, 'Disabled control'), { latitude: -47.5083333, longitude: -3.5 });
  });

  test('start with the default sign, and forget it when nothing is typed', async ({ page }) => {
    const empty = card(page, "Format DD, defaultSign '-'");
    const longitude = input(empty, 1);
    await longitude.click();
    await expect(longitude).toHaveValue('-___._______°');
    // Leaving the field with nothing but the sign must empty it, so that a lone minus does not
    // count as a value.
    await input(empty).click();
    await expect(longitude).toHaveValue('');
    await expect(empty.getByText('Value required')).toBeVisible();
    await longitude.click();
    await expect(longitude).toHaveValue('-___._______°');
    await page.keyboard.type('4.5');
    await empty.getByLabel('Position').first().click();
    await expectValue(empty, { latitude: null, longitude: -4.5 });
  });

  test('follow a keyboard that composes, as on Android', async ({ page }) => {
    const minutes = card(page, 'Format DDMM');
    const field = input(minutes);
    const keyboard = await page.context().newCDPSession(page);
    // Sends an unfinished composition, with the caret at its end. Without `replaced` the spread
    // adds nothing, and the text goes in at the caret or takes the place of the composition in
    // progress.
    const compose = (text: string, replaced?: [number, number]) =>
      keyboard.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
        ...(replaced && { replacementStart: replaced[0], replacementEnd: replaced[1] }),
      });
    await field.click();
    await page.waitForTimeout(50);
    await field.evaluate((element: HTMLInputElement) => element.setSelectionRange(1, 1));
    await compose('4');
    await compose('47');
    await keyboard.send('Input.insertText', { text: '47' });
    await expect(field).toHaveValue(" 47° 06.000'");

    // The keyboard takes up the word before the caret, then adds a digit to it.
    await compose('473', [1, 3]);
    // Replacing characters 1 to 3, the `47`, with `473` pushes the new digit past the degree sign
    // into the minutes: 06 becomes 36, and 36/60 gives 47.6. The focus moves on before the
    // composition is committed.
    await input(minutes, 1).focus();
    await expect(field).toHaveValue(" 47° 36.000'");
    await expectValue(minutes, { latitude: 47.6, longitude: -2 });
  });
});

for (const { timezoneId, instant } of ZONES) {
  test.describe(`points in time, in ${timezoneId}`, () => {
    test.use({ timezoneId });

    test('are typed on the clock of the device', async ({ page }) => {
      await page.goto('/testing/shared/datetime');
      const [phone, desk] = [card(page, 'With value'), card(page, 'With value', 1)];
      await expect(input(desk)).not.toHaveValue('');
      await type(page, input(desk), '04/03/2021');
      await type(page, input(desk, 1), '1030');
      await expectValue(desk, instant);
      await expect(input(phone)).toHaveValue('04/03/2021');
      await expect(input(phone, 1)).toHaveValue('10:30');
      await expectValue(card(page, 'Disable'), instant);

      await type(page, input(desk), '31/02/2021');
      await input(desk, 1).click();
      await page.getByLabel('Submit').click();
      await expect(desk.getByText('Invalid date/time')).toBeVisible();
      await expect(page.getByText('Form status: INVALID')).toBeVisible();
    });
  });
}

test('a point in time stays the same when the device changes its time zone', async ({ page }) => {
  const device = await page.context().newCDPSession(page);
  const moveTo = (timezoneId: string) =>
    device.send('Emulation.setTimezoneOverride', { timezoneId });
  await moveTo('Europe/Paris');
  await page.goto('/testing/shared/datetime');
  const desk = card(page, 'With value', 1);
  await expect(input(desk)).not.toHaveValue('');
  await type(page, input(desk), '04/03/2021');
  await type(page, input(desk, 1), '1030');
  await expectValue(desk, '2021-03-04T09:30:00.000Z');
  await input(desk, 1).blur();

  await moveTo('America/New_York');
  // New York is five hours behind UTC on these days, so 09:30 UTC shows as 04:30. Typing another
  // day must keep that time and move the instant by exactly 24 hours.
  await type(page, input(desk), '05/03/2021');
  await expect(input(desk, 1)).toHaveValue('04:30');
  await expectValue(desk, '2021-03-05T09:30:00.000Z');
});

test('a computer with a touch screen takes a typed date', async ({ page, peer }) => {
  await page.addInitScript(() => {
    // Unbound, the browser's function would throw when called without its window.
    const matchMedia = window.matchMedia.bind(window);
    // A query on a coarse pointer becomes `all`, which holds on any device; other queries pass
    // unchanged.
    window.matchMedia = (query) => matchMedia(/any-pointer: ?coarse/.test(query) ? 'all' : query);
  });
  await login(page, peer.accounts[2], peer.password);
  await page.goto('/trips/new');
  const day = input(page.locator('mat-date-time-field').first());
  await day.fill('04/03/2021');
  await expect(day).toHaveValue('04/03/2021');
});

test('a phone picks the day, then the time, which begins at now', async ({ page }) => {
  // Months count from 0, so this is 4 May 2026, 14:25 local time, the time that the clock offers
  // below.
  await page.clock.setFixedTime(new Date(2026, 4, 4, 14, 25));
  await page.setViewportSize({ width: 390, height: 800 });
  await page.goto('/testing/shared/datetime');
  const phone = card(page, 'Empty value');
  await expect(input(phone)).not.toHaveValue('');
  await phone.getByLabel('Clear').click();
  await expectValue(phone, null);

  await phone.getByText('Date/Time').click();
  await page.getByRole('gridcell', { name: '15' }).click();
  await expect(input(phone)).toHaveValue(/^15/);
  // The clock opens by itself, from 00 to 23, also in English.
  const hours = page.locator('ion-datetime ion-picker-column').first();
  await expect(hours.locator('ion-picker-column-option')).toHaveCount(24);
  await page.getByRole('button', { name: 'Cancel' }).click();
  // The day is already in its field, but without a time there is no value yet.
  await expectValue(phone, null);
  await phone.getByText('Time', { exact: true }).click();
  await page.getByRole('button', { name: 'Validate' }).click();
  await expect(input(phone, 1)).toHaveValue('14:25');
  await expect(phone.locator('ion-card-subtitle')).toHaveText(/T/);
});

for (const browser of ['a browser', 'a browser that tells no end of scrolling']) {
  test(`arrow keys change the value of slides, and not their picture alone, in ${browser}`, async ({
    page,
  }) => {
    if (browser !== 'a browser') {
      await page.addInitScript(() => {
        delete (HTMLElement.prototype as Partial<HTMLElement>).onscrollend;
        // Listening on the window in the capture phase, this runs ahead of the listeners on the
        // slides and lets no event through to them.
        window.addEventListener('scrollend', (event) => event.stopImmediatePropagation(), true);
      });
    }
    await page.goto('/testing/shared/swipe');
    const slides = card(page, 'Date').locator('.slides');
    const chosen = slides.locator(':scope > :not([aria-hidden])');
    await expect(chosen).not.toBeEmpty();
    const today = (await chosen.textContent())!;
    await slides.click();
    await page.keyboard.press('ArrowRight');
    await expect(chosen).not.toHaveText(today);
    await page.keyboard.press('ArrowLeft');
    await expect(chosen).toHaveText(today);
  });
}
