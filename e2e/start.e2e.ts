import { expect, test } from './fixtures';

test('shows the label of the server', async ({ page, request, peer }) => {
  const info = await (await request.get('/api/node/info')).json();
  await page.goto(peer.url);
  await expect(page.getByRole('heading')).toContainText(info.nodeLabel);
});
