import { expect, test } from './fixtures';

test('shows the label of the server', async ({ page, request, peer }) => {
  const info = await (await request.get('/api/node/info')).json();
  await page.goto(peer.url);
  await expect(page.getByText(info.nodeLabel).first()).toBeVisible();
});
