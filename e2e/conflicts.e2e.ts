/*
 * Lets a phone and a desk change the same record, each in its own browser context, and checks what
 * either user sees and what ends up saved. Some tests cut the phone's network, save on both sides
 * and reconnect, which leads to a conflict that the user settles in a dialog. The others keep the
 * phone online or freeze its page, and check that a desk's work is shown or is not overwritten.
 * The order matters throughout: the desk's save has to be complete before the phone reconnects or
 * wakes.
 */
import { Browser, devices, Page, Request } from '@playwright/test';
import { expect, login, PHONE, test } from './fixtures';
import { Peer } from './peer';

/**
 * Playwright refuses to act on a locator with several matches, hence first() here and in the two
 * helpers below.
 */
const comments = (page: Page) => page.getByRole('textbox', { name: 'Comments' }).first();
const save = (page: Page) => page.getByRole('button', { name: 'Save', exact: true }).first();
const sign = (page: Page, name: string) => page.getByRole('button', { name }).first();

async function write(page: Page, text: string): Promise<void> {
  await comments(page).fill(text);
  await save(page).click();
}

const HAUL = '/trips/7/operation/365?tab=1';

/**
 * A request without a body has null as its data; the empty string makes it count as no mutation.
 */
const isMutation = (request: Request) => /mutation/.test(request.postData() ?? '');

/** Somebody at a desk. */
async function openDesk(browser: Browser, peer: Peer, path: string): Promise<Page> {
  // A context of its own keeps storage and network apart from the phone's, so setOffline on the
  // phone leaves the desk connected. The fixture does not know this context: each test closes it
  // through desk.context().
  const context = await browser.newContext(devices['Desktop Chrome']);
  const desk = await context.newPage();
  await login(desk, peer.accounts[0], peer.password, peer.url);
  await desk.goto(peer.url + path);
  return desk;
}

async function saveAndWait(page: Page): Promise<void> {
  // Starts listening before the click, since a quick answer could otherwise arrive unnoticed and
  // the wait would run into its timeout.
  const saved = page.waitForResponse((response) => isMutation(response.request()));
  await save(page).click();
  await saved;
}

/** Of monkfish, in the haul. */
async function correctWeight(desk: Page): Promise<void> {
  // Takes the weight from 120 to 333, the two numbers that the dialog has to show later.
  await desk.getByRole('cell', { name: '120', exact: true }).click();
  const species = desk.getByRole('row', { name: /MNZ/ });
  await species.getByRole('textbox', { name: 'Total weight' }).first().fill('333');
  await saveAndWait(desk);
}

/** Changes the record on a phone without network, and meanwhile at a desk. */
async function changeTwice(page: Page, desk: Page): Promise<void> {
  // The record has to be loaded before the network goes, or there would be nothing to edit
  // offline.
  await expect(comments(page)).toBeEnabled();
  await page.context().setOffline(true);
  await write(page, 'At sea');
  await expect(sign(page, 'Waits on this device')).toBeVisible();
  await comments(desk).fill('At the desk');
  // Waits for the server's answer. If the phone reconnected earlier, its change could arrive first
  // and the conflict would arise at the desk instead.
  await saveAndWait(desk);
  await meetOther(page);
}

async function meetOther(page: Page): Promise<void> {
  await page.context().setOffline(false);
  // Reconnecting and sending take their time, so the limit is longer than for the other
  // expectations.
  await expect(sign(page, 'Changed elsewhere')).toBeVisible({ timeout: 20_000 });
}

test.use(PHONE);

test('sends a change over that of a desk, once its user has seen what differs', async ({
  page,
  browser,
  peer,
}) => {
  const desk = await openDesk(browser, peer, '/trips/8?tab=2');
  await desk.locator('app-operations-table tr.mat-mdc-row').first().click();
  // The address of the operation is known only after this navigation; the phone opens the same
  // record by desk.url().
  await expect(desk).toHaveURL(/\/operation\/\d+/);
  await login(page, peer.accounts[0], peer.password);
  await page.goto(desk.url());
  await changeTwice(page, desk);

  // A save of the open page leads there as well.
  await write(page, 'At sea, again');
  const dialog = page.getByRole('alertdialog');
  // The dialog compares the newest text of the phone, not the "At sea" that was waiting, with the
  // text of the desk.
  await expect(dialog).toContainText(/Comments\s*Mine: At sea, again\s*Server: At the desk/);
  await dialog.getByRole('button', { name: 'Send mine' }).click();
  // The mark goes once the conflict is settled. A reload of the desk before that could still read
  // the old text.
  await expect(sign(page, 'Changed elsewhere')).toHaveCount(0);
  await desk.reload();
  await expect(comments(desk)).toHaveValue('At sea, again');
  await desk.context().close();
});

test("takes the server's text, and leaves the other one to be read", async ({
  page,
  browser,
  peer,
}) => {
  const desk = await openDesk(browser, peer, '/observations/1?tab=0');
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/observations/1?tab=0');
  await changeTwice(page, desk);
  await desk.context().close();

  await sign(page, 'Changed elsewhere').click();
  await page.getByRole('button', { name: "Take the server's" }).click();
  await page.getByRole('button', { name: /continue/ }).click();
  await expect(comments(page)).toHaveValue('At the desk');
  // Choosing the server's text must not lose the phone's: it is looked up in the trash, where it
  // can be read but has no button to restore it.
  await page.goto('/observations');
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Trash of this device' }).click();
  await page.getByRole('button', { name: 'Read' }).click();
  const trash = page.locator('app-device-trash-modal');
  await expect(trash).toContainText('At sea');
  await expect(trash.getByRole('button', { name: 'Restore' })).toHaveCount(0);
});

test('names the weight of a species that a desk has corrected meanwhile', async ({
  page,
  browser,
  peer,
}) => {
  const desk = await openDesk(browser, peer, HAUL);
  await login(page, peer.accounts[2], peer.password);
  // The phone opens the tab with the comments, while the desk stays on the one with the catch. The
  // two edits thus touch different parts of one operation.
  await page.goto(HAUL.replace('tab=1', 'tab=0'));
  await expect(comments(page)).toBeEnabled();
  await page.context().setOffline(true);
  await write(page, 'At sea');
  await expect(sign(page, 'Waits on this device')).toBeVisible();
  await correctWeight(desk);
  await desk.context().close();
  await meetOther(page);
  await sign(page, 'Changed elsewhere').click();
  // The phone changed only the comment, yet the weight is listed too: 120 is what it had loaded,
  // 333 what the desk has saved since.
  await expect(page.getByRole('alertdialog')).toContainText(
    /Catch › Monkfishes nei › Landing › Weight\s+\(kg\)\s*Mine: 120\s*Server: 333/,
  );
});

test('a species that was open on a phone takes back nothing that a desk has corrected', async ({
  page,
  browser,
  peer,
}) => {
  const desk = await openDesk(browser, peer, HAUL);
  await login(page, peer.accounts[2], peer.password);
  await page.goto(HAUL);
  await page.getByRole('cell', { name: /HKE/ }).click();
  const species = page.locator('ion-modal');
  const weight = species.getByRole('textbox', { name: 'Total weight' }).first();
  // Makes sure that the dialog holds the values from before the correction; opened later, it could
  // already contain the new weight.
  await expect(weight).toHaveValue('75');
  await correctWeight(desk);
  await weight.fill('76');
  await species.getByRole('button', { name: 'Validate' }).click();
  await expect(species).toHaveCount(0);
  // The phone changed hake, the desk another species, but both belong to one record. The save has
  // to end in the message and not put the old 120 back.
  await save(page).click();
  await expect(page.getByText('Someone else has changed this record').first()).toBeVisible();
  await desk.context().close();
});

test('who is typing saves also what a desk has completed meanwhile', async ({
  page,
  browser,
  peer,
}) => {
  const desk = await openDesk(browser, peer, '/trips/7?tab=0');
  await login(page, peer.accounts[2], peer.password);
  await page.goto('/trips/7?tab=0');
  // Typed but not saved when the desk completes the trip, so the update arrives while the form has
  // changes of its own.
  await comments(page).fill('At sea');
  await desk.getByRole('button', { name: 'Complete input' }).click();
  await expect(page.getByText('Completed on')).toBeVisible();
  await save(page).click();
  // The desk is not reloaded: the comment has to reach its open page by itself.
  await expect(comments(desk)).toHaveValue('At sea');
  await desk.context().close();
});

test('shows what a desk has corrected while the computer was asleep', async ({
  page,
  browser,
  peer,
  control,
  request,
}) => {
  const desk = await openDesk(browser, peer, '/trips/7?tab=0');
  await login(page, peer.accounts[2], peer.password);
  await page.goto('/trips/7?tab=0');
  const listeners = async () => (await control.log('UpdateTrip')).length;
  // Both pages have to be listening before one of them is frozen, or the test could pass through
  // an ordinary first load.
  await expect.poll(listeners).toBe(2);
  const sleeper = await page.context().newCDPSession(page);
  await sleeper.send('Page.setWebLifecycleState', { state: 'frozen' });
  // Comes between the freezing and the desk's save, so that the correction is made while the
  // sleeping page neither runs nor keeps its connection. After waking it has to catch up without a
  // reload.
  await request.post(`${peer.url}/test/close-sockets`);
  await comments(desk).fill('At the desk');
  await saveAndWait(desk);
  await sleeper.send('Page.setWebLifecycleState', { state: 'active' });
  await expect(comments(page)).toHaveValue('At the desk');
  await desk.context().close();
});
