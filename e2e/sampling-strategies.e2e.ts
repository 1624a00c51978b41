/*
 * Covers the sampling strategies of a program as a supervisor meets them: adding one, typing the
 * number of its code, and moving a stored one to another year. Codes consist of a year, BIO and
 * four digits, and the editor proposes a new number when the year changes. The tests therefore
 * wait for a proposal before they go on, and read the peer's log to see what was saved, or that
 * nothing was.
 */
import { Page } from '@playwright/test';
import { expect, login, test } from './fixtures';

/** Types into a field for references, and takes what it then suggests. */
async function pick(page: Page, name: string, text: string, index = 0): Promise<void> {
  // The index chooses between fields of the same name, such as the PMFM field of each table.
  await page.getByRole('combobox', { name }).nth(index).fill(text);
  await page.getByRole('option').filter({ hasText: text }).first().click();
}

async function answer(page: Page, question: string, choice: 'Yes' | 'No'): Promise<void> {
  await page.locator('mat-boolean-field').filter({ hasText: question }).click();
  await page.getByRole('radiogroup', { name: question }).getByLabel(choice).check();
}

test('a supervisor adds a line to a sampling plan', async ({ page, peer, control }) => {
  test.slow(); // a whole journey
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/referential/programs/2?tab=1');
  await expect(page.getByRole('row').filter({ hasText: '2026-BIO-0001' })).toBeVisible();
  await page.getByRole('tabpanel').getByRole('button', { name: 'Add' }).click();

  // Any year passes here. The wait matters: the first proposal has to be in place before the year
  // is changed.
  await expect(page.getByLabel('Code')).toHaveValue(/^\d{4}-BIO-0001$/);
  await page.getByLabel('Year', { exact: true }).fill('2026');
  // The number is worked out again for the chosen year: 0001 becomes 0004, because 2026 already
  // has lines of its own.
  await expect(page.getByLabel('Code')).toHaveValue('2026-BIO-0004');
  await pick(page, 'Recorder department #1', 'FRS');
  await pick(page, 'Applied location #1', '27.4.a');
  await pick(page, 'Scientific species', 'Solea solea');
  await page.getByLabel('Quarter 2').fill('12');
  await answer(page, 'Sex', 'Yes');
  await answer(page, 'Age', 'No');
  await page.getByRole('button', { name: 'Save' }).click();
  // The first save is tried without a weight or a length, and must be refused.
  await expect(page.getByText('Weight or length is mandatory')).toBeVisible();
  // Of the weights, those of single fish come first.
  await page.getByRole('combobox', { name: 'PMFM' }).first().click();
  await page.keyboard.press('ArrowDown');
  await expect(page.getByRole('option').first()).toContainText('Whole individual');
  // The second table is that of lengths. Its row stays open.
  await pick(page, 'PMFM', 'Total length', 1);
  await page.getByRole('button', { name: 'Save' }).click();

  await expect(page).toHaveURL(/\/referential\/programs\/2\?tab=1$/);
  // Can be read without polling, since the check of the address has already waited for the editor
  // to close.
  const [{ variables }] = await control.log('SaveStrategy');
  // The 12 typed for quarter 2 arrives as a number in a single period. As the length of the array
  // counts, quarters left empty must not be sent.
  expect(variables['data']).toMatchObject({
    label: '2026-BIO-0004',
    appliedStrategies: [{ appliedPeriods: [{ acquisitionNumber: 12 }] }],
  });
  await expect(page.getByRole('row').filter({ hasText: '2026-BIO-0004' })).toBeVisible();
});

test('the number of a new code is what was typed, however its field was reached', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/referential/programs/2/strategy/sampling/new');
  const code = page.getByLabel('Code');
  await expect(code).toHaveValue(/BIO-0001$/);
  // Taken from the proposal itself, so the test holds in any year.
  const year = (await code.inputValue()).slice(0, 4);
  for (const number of ['0007', '0120', '0009']) {
    for (const reach of [() => code.click(), () => page.keyboard.press('Shift+Tab')]) {
      // Leaves the code field before each attempt, so that a click and Shift+Tab both enter it
      // from outside.
      await page.getByRole('combobox', { name: 'Analytic reference' }).focus();
      await reach();
      // '2026-BIO-' has nine characters, so a caret at 9 stands right before the number. It is
      // polled because it may be placed only after the focus.
      await expect
        .poll(() => code.evaluate((field: HTMLInputElement) => field.selectionStart))
        .toBe(9);
      await page.keyboard.type(number);
      // What is typed replaces the former digits: 0120 after 0007 gives 0120, with nothing left
      // over.
      await expect(code).toHaveValue(`${year}-BIO-${number}`);
    }
  }
});

test('a stored strategy changes its code with its year only after a question', async ({
  page,
  peer,
  control,
}) => {
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/referential/programs/2?tab=1');
  await page.getByRole('row').filter({ hasText: '2026-BIO-0002' }).click();
  await page.getByLabel('Year', { exact: true }).fill('2027');
  // Numbers start again in a year without codes, so 0002 of 2026 turns into 0001 of 2027.
  await expect(page.getByLabel('Code')).toHaveValue('2027-BIO-0001');
  const question = page.getByRole('alertdialog');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(question).toContainText('from 2026-BIO-0002 to 2027-BIO-0001');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(question).toHaveCount(0);
  // Cancelling must send nothing. The changed form stays open, and the second attempt starts from
  // it.
  expect(await control.log('SaveStrategy')).toEqual([]);

  await page.getByRole('button', { name: 'Save' }).click();
  await question.getByRole('button', { name: 'continue' }).click();
  await expect.poll(() => control.log('SaveStrategy')).toHaveLength(1);
});
