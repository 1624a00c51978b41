/*
 * Checks the editing of a catch on a test page that holds the same kind of tree twice, for the
 * phone and for the desk. Every test starts with openCatch(), works on one or both trees, and
 * compares the text that dump() has the page print. In the desk tree, weights are typed in the
 * row; in the phone tree, a modal is opened for them. The index given to dump() is 0 for the phone
 * and 1 for the desk.
 */
import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, test } from './fixtures';

/** The parts of the test page, each with a catch, its buttons and what was printed last. */
async function openCatch(page: Page, peer: { accounts: string[]; password: string }) {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/testing/trip');
  // Both trees must show their catch before a test begins, or an early dump would print an
  // unfinished tree.
  const trees = page.locator('app-batch-tree');
  await expect(trees.nth(0).getByRole('row', { name: /COD/ })).toBeVisible();
  await expect(trees.nth(1).getByRole('row', { name: /COD/ })).toBeVisible();
  return { phone: trees.nth(0), desk: trees.nth(1) };
}

async function dump(page: Page, index: number): Promise<string> {
  // One output stands before those of the trees, so tree 0 prints to the second and tree 1 to the
  // third.
  const output = page.locator('.output').nth(index + 1);
  await page.getByRole('button', { name: 'Output data to log' }).nth(index).click();
  await expect(output).toContainText('CATCH_BATCH');
  return output.innerText();
}

test('a catch that is only shown stays the same, and is the same on both roads', async ({
  page,
  peer,
}) => {
  await openCatch(page, peer);
  expect(await barriers(page)).toEqual([]);
  for (const index of [0, 1]) {
    const before = await dump(page, index);
    // Repeated, because a change that creeps in with each reload may be too small to show after
    // the first.
    for (let time = 0; time < 3; time++) {
      await page.getByRole('button', { name: 'Reload from himself data' }).nth(index).click();
      await page.waitForTimeout(300);
    }
    expect(await dump(page, index)).toBe(before);
  }
  // The print of the phone may hold more than that of the desk, but must contain all of it.
  expect(await dump(page, 0)).toContain(await dump(page, 1));
});

test('weights are typed in the row of their species, and arrive in the tree', async ({
  page,
  peer,
}) => {
  const { desk } = await openCatch(page, peer);
  await desk.getByRole('cell', { name: /COD/ }).click();
  const row = desk.locator('tr.editing');
  const weight = row.getByRole('textbox', { name: 'Total weight' }).first();
  await weight.fill('3.25');
  expect(await barriers(page)).toEqual([]);
  // Enter ends the editing, and the row must have closed before the tree is printed.
  await weight.press('Enter');
  await expect(row).toHaveCount(0);
  const text = await dump(page, 1);
  expect(text).toMatch(/SORTING_BATCH#2\.LAN.*weight:3\.25kg/);
  // The other species must keep its weight.
  expect(text).toMatch(/SORTING_BATCH#1\.LAN .*weight:100kg/);
});

test('a species that is deleted takes its individuals along, after a question', async ({
  page,
  peer,
}) => {
  const trees = await openCatch(page, peer);
  for (const [index, tree] of [trees.phone, trees.desk].entries()) {
    const row = tree.getByRole('row', { name: /MNZ/ });
    // Cancel comes first and has to leave the individuals in place. setChecked does nothing to a
    // box already ticked, so the second round works whether or not the selection outlived the
    // cancelled question.
    for (const answer of ['Cancel', /continue/i]) {
      await row.getByRole('checkbox').setChecked(true);
      await tree.getByRole('toolbar').getByRole('button', { name: 'Delete' }).click();
      await page.getByRole('alertdialog').getByRole('button', { name: answer }).click();
      await expect(page.getByRole('alertdialog')).toHaveCount(0);
      if (answer === 'Cancel') expect(await dump(page, index)).toContain('INDIVIDUAL#3');
    }
    await expect(row).toHaveCount(0);
    expect(await dump(page, index)).not.toContain('INDIVIDUAL');
  }
});

test('a species is opened, added and deleted in a modal where rows are only read', async ({
  page,
  peer,
}) => {
  const { phone } = await openCatch(page, peer);
  const modal = page.locator('ion-modal');
  const partOf = (name: string) => modal.getByRole('region', { name });
  await phone.getByRole('cell', { name: /COD/ }).click();
  await modal.getByRole('button', { name: 'With measurement' }).click();
  await partOf('Landing').getByRole('textbox', { name: 'Total weight' }).fill('7');
  await partOf('Landing').getByRole('textbox', { name: 'Sampling weight' }).fill('5');
  await partOf('Discard').getByRole('textbox', { name: 'Total weight' }).fill('4');
  await partOf('Discard').getByRole('textbox', { name: 'Sampling fraction' }).fill('25');
  // Worked out by the form: 25 percent of 4 is 1.
  await expect(partOf('Discard').getByRole('textbox', { name: 'Sampling weight' })).toHaveValue(
    '1',
  );
  await modal.getByRole('button', { name: 'Validate' }).click();
  await expect(modal).toHaveCount(0);

  await phone.getByRole('button', { name: 'Add' }).click();
  await modal.getByRole('combobox', { name: 'Commercial species' }).fill('NEP');
  await page.getByRole('option', { name: /NEP/ }).first().click();
  // Three decimals, to see that the weight is not rounded on its way into the tree.
  await partOf('Discard').getByRole('textbox', { name: 'Total weight' }).fill('2.125');
  await modal.getByRole('button', { name: 'Add' }).click();
  await expect(modal).toHaveCount(0);

  await phone.getByRole('cell', { name: /MNZ/ }).click();
  await modal.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await page
    .getByRole('alertdialog')
    .getByRole('button', { name: /continue/i })
    .click();
  await expect(modal).toHaveCount(0);

  const text = await dump(page, 0);
  expect(text).toMatch(/SORTING_BATCH#2\.LAN .*weight:7kg/);
  expect(text).toMatch(/SORTING_BATCH#2\.LAN\.% .*weight:5kg/);
  // The added species gets the number 6, and its discard weight hangs below it.
  expect(text).toMatch(/SORTING_BATCH#6 .*taxonGroup:NEP/);
  expect(text).toMatch(/SORTING_BATCH#6\.DIS .*weight:2\.125kg/);
  // The deleted species was number 1. The word boundary keeps a number such as 10 from counting as
  // a match.
  expect(text).not.toMatch(/SORTING_BATCH#1\b|INDIVIDUAL/);
});
