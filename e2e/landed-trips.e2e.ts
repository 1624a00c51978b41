/*
 * Follows a landed trip inside its observation: corrects it, edits its products in the table, and
 * meets a trip that a colleague saved first. Two ways lead to the data: the browser acts as the
 * user, while a client reads and writes on the server directly. In the first test the client's
 * copy of the trip is the measure; the test applies its own corrections to that copy and compares
 * the whole after each save.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

/**
 * Read before and after a save and compared whole, so a field asked for here is also guarded
 * against changes that nobody made. A field left out is not.
 */
const TRIP = `{
  trip(id: 13) {
    comments
    metiers { label }
    measurements { pmfmId rankOrder numericalValue qualitativeValue { id } }
    fishingArea { location { label } distanceToCoastGradient { label } }
    gears { gear { label } rankOrder }
    operationGroups {
      id
      metier { label }
      products { id taxonGroup { label } weight individualCount measurementValues }
      packets { id number weight sampledWeights composition { taxonGroup { label } ratios } }
      samples { id label taxonGroup { label } measurementValues }
    }
    sale {
      startDateTime
      saleType { label }
      products {
        id batchId rankOrder taxonGroup { label } saleType { label } weight individualCount
        measurementValues
      }
    }
  }
}`;

const SAVE_TRIP = `mutation ($landing: LandingVOInput!) {
  saveTrip(
    trip: {
      program: { id: 13 }, vesselSnapshot: { id: 20 }, observedLocationId: 7, landing: $landing
      departureDateTime: "2026-06-01T05:00:00Z", comments: "Told to a colleague"
    }
    options: { withLanding: true }
  ) { id }
}`;

/**
 * Only the parts that the first test corrects are typed; the rest of the answer is still there and
 * compared.
 */
interface SentTrip {
  comments?: string;
  gears: object[];
  operationGroups: { metier: { label: string }; products: { weight: number }[] }[];
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name });

async function save(page: Page): Promise<void> {
  const button = page.locator('form-buttons-bar').getByRole('button', { name: 'Save' });
  await button.click();
  // Waiting for the button to be disabled keeps a later read from running before the save is done.
  await expect(button).toBeDisabled();
}

test('of a landed trip only that changes which is corrected', async ({ page, peer }) => {
  await login(page, peer.accounts[1], peer.password);
  const client = await TestClient.login(peer.url, peer.accounts[1]);
  const expected = await client.read<SentTrip>(TRIP);
  await page.goto('/observations/7?tab=1');
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByRole('textbox', { name: 'Comments' }).fill('Told on the quay');
  await save(page);
  expected.comments = 'Told on the quay';
  expect(await client.read(TRIP)).toEqual(expected);

  await tab(page, 'Effort').click();
  await page.getByRole('cell', { name: 'OTB_DEF' }).click();
  await page.getByRole('combobox', { name: 'Metier' }).fill('GTR');
  await page.getByRole('option', { name: 'GTR_DEF' }).click();
  await expect(page.getByRole('cell', { name: 'GTR - Trammel nets' })).toHaveCount(2);
  await tab(page, 'Catches').click();
  await page.getByRole('cell', { name: '3000', exact: true }).click();
  await page.getByRole('textbox', { name: 'Weight' }).fill('2999');
  await save(page);
  const [effort] = expected.operationGroups;
  effort.metier.label = 'GTR_DEF';
  effort.products[2].weight = 2999;
  // The gear follows from the metier: choosing GTR_DEF has to replace the first gear too, though
  // the test never edits it.
  expected.gears[0] = { gear: { label: 'GTR' }, rankOrder: 1 };
  expect(await client.read(TRIP)).toEqual(expected);

  await page.goto('/trips');
  await page.getByRole('row', { name: 'LANDED' }).click();
  await expect(page).toHaveURL(/\/observations\/7\/trip\/13/);
  // The bare address of the trip must end in its observation as well.
  await page.goto('/trips/13');
  await expect(page).toHaveURL(/\/observations\/7\/trip\/13/);
  await expect(tab(page, 'Effort')).toBeVisible();
});

test('a product is closed by Enter, by a click beside the table, and by its own sale', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/observations/7/trip/13?tab=2');
  const weight = page.locator('app-landed-catch').getByRole('textbox', { name: 'Weight' });
  // Finds the row by its current weight, so each call after the first also proves that the former
  // correction was kept: 3000, 2999, 2998, 2997.
  const correct = async (from: number, to: number) => {
    await page.getByRole('cell', { name: String(from), exact: true }).click();
    await weight.fill(String(to));
  };
  await correct(3000, 2999);
  await weight.press('Enter');
  await expect(weight).toHaveCount(0);
  await correct(2999, 2998);
  // The position counts from the top left corner of the component.
  await page.locator('app-landed-catch').click({ position: { x: 700, y: 30 } });
  await expect(weight).toHaveCount(0);
  await correct(2998, 2997);
  await page.locator('tr.editing').getByRole('button', { name: 'Sales' }).click();
  const sold = page.locator('ion-modal').getByRole('textbox', { name: 'Weight' }).first();
  await expect(sold).toHaveValue('2997');
  await expect(weight).toHaveCount(0);
});

test('offers the trip of a colleague to who records one of the same landing', async ({
  page,
  peer,
}) => {
  const colleague = await TestClient.login(peer.url, peer.accounts[1]);
  // With trip 13 gone, Edit on the landing opens a new trip.
  await colleague.read('mutation { deleteTrips(ids: [13]) }');
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/observations/7?tab=1');
  await page.getByRole('button', { name: 'Edit' }).click();
  await expect(page).toHaveURL(/trip\/new/);
  // Departure has place 0 and gets 01/06/2026, Return has place 1 and gets 02/06/2026; the place
  // also picks the Time field that belongs to it.
  for (const [place, name] of ['Departure', 'Return'].entries()) {
    await page.getByRole('textbox', { name: `${name} date` }).fill(`0${place + 1}/06/2026`);
    await page.getByRole('textbox', { name: 'Time' }).nth(place).fill('05:00');
  }
  await page.getByRole('combobox', { name: 'Main metier' }).fill('GTR');
  await page.getByRole('option', { name: 'GTR_DEF' }).click();

  // The colleague saves for the same landing while the form is already filled in, so the conflict
  // shows only on saving.
  const { id } = await colleague.read<{ id: number }>(SAVE_TRIP, { landing: { id: 111 } });
  await page.locator('form-buttons-bar').getByRole('button', { name: 'Save' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Open theirs' }).click();
  await expect(page).toHaveURL(new RegExp(`/trip/${id}`));
  await expect(page.getByRole('textbox', { name: 'Comments' })).toHaveValue('Told to a colleague');
});

test.describe('on a phone', () => {
  test.use(PHONE);

  test('a weight stays beside the buttons of its row while it is typed', async ({ page, peer }) => {
    await login(page, peer.accounts[1], peer.password);
    await page.goto('/observations/7/trip/13?tab=2');
    await page.getByRole('cell', { name: '3000', exact: true }).click();
    const row = page.locator('tr.editing');
    await row.getByRole('textbox', { name: 'Weight' }).press('End');
    await page.keyboard.type('5');
    const weight = await row.getByRole('textbox', { name: 'Weight' }).boundingBox();
    const actions = await row.locator('.mat-column-actions').boundingBox();
    // Compares the right edge of the field with the left edge of the buttons. With the 5 typed at
    // its end the field holds 30005, one digit more than before.
    expect(weight!.x + weight!.width).toBeLessThanOrEqual(actions!.x);
  });
});
