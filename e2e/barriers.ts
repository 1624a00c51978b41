import AxeBuilder from '@axe-core/playwright';
import { Page } from '@playwright/test';

/** What keeps people from reading or using the page. */
export async function barriers(page: Page): Promise<string[]> {
  const { violations } = await new AxeBuilder({ page }).analyze();
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html)}`);
}
