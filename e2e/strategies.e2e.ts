/*
 * Gives a gear to ten of 300 quantities through the page and proves that the rest of the strategy
 * stays as it was. A large strategy is created through the API and read back, edited in the
 * browser, and read again with the same query. The expected result is the first reading with the
 * third gear added to the entries whose ids were noted in the table.
 */
import { Locator } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';

/**
 * Holds just the fields that the code here touches. The query returns more, and the final
 * comparison covers those too.
 */
interface Strategy {
  id: number;
  label: string;
  programId: number;
  gears: { id: number; label: string }[];
  pmfms: { id: number; gearIds: number[] }[];
}

const PARTS = `id label name comments programId analyticReference
  gears { id label } taxonGroups { priorityLevel taxonGroup { id } } taxonNames { taxonName { id } }
  appliedStrategies { id location { id } appliedPeriods { startDate endDate acquisitionNumber } }
  departments { id department { id } privilege { id } }
  pmfms {
    id acquisitionLevel rankOrder acquisitionNumber isMandatory minValue maxValue defaultValue pmfm { id }
    gearIds taxonGroupIds referenceTaxonIds
  }`;

const read = (client: TestClient, id: number) =>
  client.read<Strategy>(`query ($id: Int!) { strategy(id: $id) { ${PARTS} } }`, { id });

/** A strategy like the first sample one, which measures so much that its table has to be filtered. */
async function createLargeStrategy(client: TestClient): Promise<Strategy> {
  const { programId, gears } = await read(client, 1);
  // Each of the first two gears becomes a list of its own, ready to be used as the gearIds of an
  // entry.
  const [first, second] = gears.map(({ id }) => [id]);
  // The remainders mix the properties so that neighbours differ. Index 7, for example, gives
  // pmfmId 8, level TRIP, rank 8, not mandatory, a minimum of 0 and the second gear. By index % 3,
  // 100 entries get the first gear, 100 the second and 100 none.
  const pmfms = Array.from({ length: 300 }, (_, index) => ({
    pmfmId: (index % 20) + 1,
    acquisitionLevel: index % 2 ? 'TRIP' : 'OPERATION',
    rankOrder: (index % 100) + 1,
    acquisitionNumber: 1,
    isMandatory: index % 5 === 0,
    minValue: index % 7 ? undefined : 0,
    gearIds: [first, second, []][index % 3],
    taxonGroupIds: [],
    referenceTaxonIds: [],
  }));
  const others = { taxonGroups: [], taxonNames: [], appliedStrategies: [], departments: [] };
  const data = {
    label: 'LARGE',
    name: 'Everything',
    statusId: 1,
    programId,
    gears,
    pmfms,
    ...others,
  };
  const { id } = await client.read<Strategy>(
    'mutation ($data: StrategyVOInput!) { saveStrategy(strategy: $data) { id } }',
    { data },
  );
  // Read back, because the ids of the new entries come from the server and the comparison at the
  // end needs its form of the data.
  return read(client, id);
}

test('of 300 quantities, those get a gear that are selected, and nothing else changes', async ({
  page,
  peer,
}) => {
  test.slow(); // a whole journey
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  const before = await createLargeStrategy(admin);
  const [first, second, third] = before.gears;

  await login(page, peer.accounts[0], peer.password);
  await page.goto(`/referential/programs/${before.programId}/strategy/legacy/${before.id}?tab=1`);
  const rows = page.locator('app-pmfm-strategies-table tbody tr');
  await expect(rows).toHaveCount(300);
  await page.getByRole('columnheader', { name: 'PMFM' }).click();
  await page.getByRole('button', { name: 'Gears' }).click();
  const gear = ({ label }: { label: string }) =>
    page.locator('ion-item', { hasText: `${label} - ` });
  const nameOf = (item: Locator) => item.getByRole('button', { name: ' - ' });
  await nameOf(gear(first)).click();
  // The modifier adds the second gear to the selection instead of replacing the first.
  await nameOf(gear(second)).click({ modifiers: ['ControlOrMeta'] });
  // 100 entries of each selected gear; the 100 without a gear are filtered out.
  await expect(rows).toHaveCount(200);

  const changed: number[] = [];
  for (let index = 0; index < 10; index++) {
    await rows.nth(index).getByRole('checkbox').check();
    // The second cell shows the id of the entry. It is noted because the order of the rows need
    // not be that of the data.
    changed.push(Number(await rows.nth(index).locator('td').nth(1).textContent()));
  }
  await gear(third).hover();
  await gear(third).getByRole('button', { name: 'Apply to selected PMFMs', exact: true }).click();
  await nameOf(gear(third)).click();
  // No entry was created with the third gear, so just the ten changed ones may show, even before
  // saving.
  await expect(rows).toHaveCount(10);
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(rows).toHaveCount(300);
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();

  // The new gear is expected at the end of the list, as in [first, third], since toEqual also
  // compares the order.
  const pmfms = before.pmfms.map((entry) =>
    changed.includes(entry.id) ? { ...entry, gearIds: [...entry.gearIds, third.id] } : entry,
  );
  expect(await read(admin, before.id)).toEqual({ ...before, pmfms });
});
