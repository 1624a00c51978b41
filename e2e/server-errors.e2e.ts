/*
 * Lets the peer refuse the same save with one code after another and checks the message for each,
 * then cuts the connection and expects the app to go offline. The changed name is never stored, so
 * the save button stays usable throughout.
 */
import { expect, login, test } from './fixtures';

const TEXTS = {
  401: 'Access denied by server',
  403: 'Forbidden access',
  404: 'It may have been deleted.',
  520: 'The record is locked on the server.',
  521: 'Someone else has changed this record meanwhile',
  553: 'Please update the app.',
  999: 'Error while saving data.',
};

test('says why the server refuses, and goes offline when it does not answer', async ({
  page,
  peer,
  control,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/referential/list?entity=Gear');
  await page.getByText('Fyke nets', { exact: true }).click();
  await page.getByPlaceholder('Name').fill('Fykes');
  const save = page.getByRole('button', { name: 'Save', exact: true });
  const error = page.getByRole('alert');
  // Keys of an object come back as strings, hence `Number` below. Since the texts differ, an alert
  // left over from the code before cannot pass.
  for (const [code, text] of Object.entries(TEXTS)) {
    const failure = { operation: 'SaveReferentials', code: Number(code) };
    // Who is denied access once is let in with a renewed login.
    await control.set({ failures: [failure, failure] });
    await save.click();
    await expect(error).toContainText(text);
  }

  const asked: string[] = [];
  // Notes the path of each request before dropping it.
  await page.route(/\/(graphql|api)(\/|$)/, (route) => {
    asked.push(new URL(route.request().url()).pathname);
    return route.abort();
  });
  await save.click();
  await expect(error).toContainText('Error communicating with the server.');
  await expect(page.getByText('The application works in offline mode.')).toBeVisible();
  // One failed save, then two questions whether the node is there, and no more before the app goes
  // offline.
  expect(asked).toEqual(['/graphql', '/api/node/info', '/api/node/info']);
});
