/*
 * Drives the editors of a parameter, a PMFM and a software through whole journeys in the browser,
 * and compares what the page shows with what the peer has received. The hook logs in with the
 * first account before each test. Saves go out by keyboard, and `sent` then reads them from the
 * peer's log by their number, so the count passed to it has to rise with each save that reaches
 * the peer. That includes one the server refuses, but neither one the form holds back nor one
 * tried offline.
 */
import { Locator, Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, PeerControl, test } from './fixtures';

type Variables = Record<string, unknown>;

/**
 * Without `exact`, a label is matched as a part of a longer one and in any case, so 'Name' could
 * find several fields. It takes a row as well as a page, because a table repeats the same labels
 * in its rows.
 */
const field = (page: Page | Locator, name: string) => page.getByLabel(name, { exact: true });
const save = (page: Page) => page.keyboard.press('Control+s');
const title = (page: Page) => page.locator('ion-title');
const error = (page: Page) => page.locator('ion-footer [role=alert]');

async function choose(page: Page, name: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).click();
  await page.getByRole('option', { name: option, exact: true }).click();
}

/** Types into a field for references, and takes what it then suggests. */
async function pick(page: Page, name: string, text: string): Promise<void> {
  // The text is matched as a part of the suggestion, so several may fit, and the first of them is
  // taken.
  await page.getByRole('combobox', { name, exact: true }).fill(text);
  await page.getByRole('option').filter({ hasText: text }).first().click();
}

async function answer(page: Page, button: string | RegExp): Promise<void> {
  await page.locator('ion-alert').getByRole('button', { name: button }).click();
  // Waits until the alert is gone, as its overlay would catch the next click.
  await expect(page.locator('ion-alert')).toHaveCount(0);
}

/** What the last save has sent. */
async function sent(control: PeerControl, operation: string, count = 1): Promise<Variables> {
  // The key press returns before the request is out, hence the poll. The count must be met
  // exactly: a save too many makes this fail as well.
  await expect.poll(async () => (await control.log(operation)).length).toBe(count);
  // The count starts at one and the log at zero, so a count of 2 reads entry 1.
  const { variables } = (await control.log(operation))[count - 1];
  // Takes the first variable under whatever name it has, which spares callers the names each
  // mutation uses.
  return Object.values(variables)[0] as Variables;
}

test.beforeEach(async ({ page, peer }) => {
  test.slow(); // whole journeys
  await login(page, peer.accounts[0], peer.password);
});

test('a parameter keeps the values that are left, and each of them once', async ({
  page,
  control,
}) => {
  await page.goto('/referential/parameter/new');
  await field(page, 'Code').fill('gonad');
  await field(page, 'Name').fill('Gonad stage');
  await choose(page, 'Value type', 'Qualitative values');
  await page.getByRole('tab', { name: 'Qualitative value' }).click();
  await page.getByRole('button', { name: 'Add' }).click();
  const rows = page.getByRole('row');
  // The button outside the table has opened the first row. Adding from within a row follows A and
  // B only, so that no empty fourth row is left to block the save. `rows.last()` is looked up anew
  // each time and thus means the newest row.
  for (const code of ['A', 'B', 'C']) {
    await field(rows.last(), 'Code').fill(code);
    await field(rows.last(), 'Name').fill(`Stage ${code}`);
    if (code !== 'C') await rows.last().getByRole('button', { name: 'Add' }).click();
  }
  // Row 0 is the header, so A, B and C are rows 1 to 3 and this ticks B.
  await rows.nth(2).getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, /continue/);
  // The header, A and C. This also makes the save wait until the deletion is done.
  await expect(rows).toHaveCount(3);
  await save(page);
  await expect(page).toHaveURL(/parameter\/\d+\?tab=1$/);
  const first = await sent(control, 'SaveParameter');
  // The code was typed in small letters and is sent in capitals. Arrays are compared with their
  // length, so a B still in the list would fail here.
  expect(first).toMatchObject({
    label: 'GONAD',
    qualitativeValues: [{ label: 'A' }, { label: 'C' }],
  });
  await expect(title(page)).toHaveText('Parameter GONAD - Gonad stage');

  await rows.nth(1).click();
  await field(rows.nth(1), 'Name').fill('Immature');
  await save(page);
  const { qualitativeValues } = await sent(control, 'SaveParameter', 2);
  // Numeric ids show that the editor has taken over the stored values after the first save. Had it
  // sent them as new ones, the reload below could show more than the header and two rows.
  expect(qualitativeValues).toMatchObject([
    { id: expect.any(Number), name: 'Immature' },
    { id: expect.any(Number), name: 'Stage C' },
  ]);
  await page.reload();
  await expect(rows).toHaveCount(3);

  await rows.nth(1).click();
  await field(rows.nth(1), 'Name').fill('Forgotten');
  await page.getByRole('button', { name: 'Reset' }).click();
  await answer(page, 'Abort the changes');
  // A reset returns to the last save, 'Immature', and not to 'Stage A' from the first one.
  await expect(rows.nth(1)).toContainText('Immature');
});

test('a PMFM takes a fraction of its matrix only, whichever is picked first', async ({
  page,
  control,
}) => {
  await page.goto('/referential/pmfm/new');
  await field(page, 'Code').fill('age');
  await field(page, 'Name').fill('Length of the gutted batch');
  // The message comes while the form is being filled, before any save.
  await expect(page.getByText('Value already used')).toBeVisible();
  await field(page, 'Code').fill('gutted_length');
  await pick(page, 'Parameter', 'TOTAL_LENGTH');
  await pick(page, 'Unit', 'cm');
  // Typed with a decimal comma, and expected below as the number 3.5.
  await field(page, 'Min value').fill('3,5');
  // Picked while there is no matrix yet. The save that follows has to be refused until a matrix is
  // chosen to which this fraction belongs.
  await pick(page, 'Fraction', 'GUTTED');
  await save(page);
  await expect(page.getByText('Invalid value')).toBeVisible();
  await pick(page, 'Matrix', 'BATCH');
  // The fraction is judged again as soon as the matrix changes, without another save.
  await expect(page.getByText('Invalid value')).toBeHidden();
  await save(page);
  await expect(page).toHaveURL(/pmfm\/\d+\?tab=0$/);
  // A count of one also proves that the refused attempt before it was not sent.
  expect(await sent(control, 'SavePmfm')).toMatchObject({ label: 'GUTTED_LENGTH', minValue: 3.5 });

  // The reverse order: GUTTED suited BATCH but does not suit INDIVIDUAL, so the stored fraction
  // turns invalid until OTOLITH replaces it.
  await pick(page, 'Matrix', 'INDIVIDUAL');
  await save(page);
  await expect(page.getByText('Invalid value')).toBeVisible();
  await pick(page, 'Fraction', 'OTOLITH');
  await save(page);
  // Called for its wait alone, because a reload straight after the key press could cut the save
  // off.
  await sent(control, 'SavePmfm', 2);
  await page.reload();
  await expect(field(page, 'Fraction')).toHaveValue(/^OTOLITH/);
});

test('a qualitative PMFM has no unit, and the side trip to a new parameter keeps it', async ({
  page,
  control,
}) => {
  await page.goto('/referential/pmfm/new');
  // Set once the page is open: this query is to fail on the way, and the journey has to go on
  // regardless.
  await control.set({ failures: [{ operation: 'ReferentialsCount' }] });
  await field(page, 'Code').fill('half_typed');
  await page.getByRole('button', { name: 'Create a new parameter' }).click();
  await expect(title(page)).toHaveText('New parameter');
  await page.getByRole('button', { name: 'Back' }).click();
  // Still in small letters, as typed: the side trip has kept the form itself. The capitals appear
  // only in what is sent.
  await expect(field(page, 'Code')).toHaveValue('half_typed');
  await field(page, 'Name').fill('Half typed');
  await pick(page, 'Parameter', 'MATURITY');
  await expect(field(page, 'Unit')).toBeHidden();
  await save(page);
  expect(await sent(control, 'SavePmfm')).toMatchObject({ label: 'HALF_TYPED', unitId: null });
});

test('the options of a program come back as they were', async ({ page, control }) => {
  // Starts to listen before the page opens, since the answer could otherwise arrive unnoticed.
  // Requests without a body have null as post data, which the `?.` lets pass as no match.
  const response = page.waitForResponse(
    (received) => !!received.request().postData()?.includes('software('),
  );
  await page.goto('/referential/software/3');
  const { data } = await (await response).json();
  await field(page, 'Name').fill('Renamed');
  await save(page);
  const { properties } = await sent(control, 'SaveConfiguration');
  // Makes sure there is something to compare: two empty objects would be equal too.
  expect(Object.keys(data.software.properties)).toHaveLength(7);
  expect(properties).toEqual(data.software.properties);

  const port = page.locator('app-properties-form mat-autocomplete-field input').first();
  // Text that fits no suggestion must hold the save back. The count of 2 at the end of the test
  // confirms that this attempt was never sent.
  await port.fill('no such level');
  await save(page);
  await expect(page.getByText('Invalid value')).toBeVisible();
  await page.getByRole('button', { name: 'Reset' }).click();
  await answer(page, 'Abort the changes');
  await expect(port).toHaveValue('PORT - Port');

  await page.goto('/referential/software/2');
  await field(page, 'Name').fill('Without options');
  await save(page);
  expect(await sent(control, 'SaveConfiguration', 2)).toMatchObject({ properties: {} });
});

test('a refused save keeps the page and what was typed, until the changes of another administrator are read', async ({
  page,
  context,
  control,
}) => {
  await page.goto('/referential/parameter/2');
  // First: a page without changes would follow those of the colleague.
  await field(page, 'Name').fill('Mine');
  const other = await context.newPage();
  await other.goto('/referential/parameter/2');
  await field(other, 'Description').fill('Changed by a colleague');
  await save(other);
  // The colleague's save has to reach the peer first, or the page would have nothing to clash
  // with.
  await sent(control, 'SaveParameter');

  // Leaving with changes asks first. The answer 'Save' leads to a refusal here, so the page must
  // stay open with 'Mine' still in it.
  await page.getByRole('button', { name: 'Back' }).click();
  await answer(page, 'Save');
  await expect(error(page)).toContainText('Someone else has changed this record');
  await expect(field(page, 'Name')).toHaveValue('Mine');

  await page.getByRole('button', { name: 'Reset' }).click();
  await answer(page, 'Abort the changes');
  await expect(field(page, 'Description')).toHaveValue('Changed by a colleague');
  await field(page, 'Name').fill('Mine');
  await save(page);
  // Third in the log, after the colleague's save and the refused one. It carries both the new name
  // and the description read by the reset.
  expect(await sent(control, 'SaveParameter', 3)).toMatchObject({
    name: 'Mine',
    description: 'Changed by a colleague',
  });
  await expect(error(page)).toBeHidden();

  await field(page, 'Description').fill('');
  await context.setOffline(true);
  await save(page);
  await expect(error(page)).toBeVisible();
  await context.setOffline(false);
  await save(page);
  // The attempt made offline is not in the log, neither at once nor sent later, so this one is the
  // fourth. An emptied text goes out as null.
  expect(await sent(control, 'SaveParameter', 4)).toMatchObject({ description: null });
});

test('nothing keeps people from reading or using the editors', async ({ page }) => {
  for (const path of ['parameter/7?tab=1', 'pmfm/1', 'software/3']) {
    await page.goto(`/referential/${path}`);
    // Waits for the title of a loaded record, so that the check does not run on a page that is
    // still empty.
    await expect(title(page)).toHaveText(/\w - |AUCTION/);
    expect(await barriers(page)).toEqual([]);
  }
});
