import AxeBuilder from '@axe-core/playwright';
import { Page } from '@playwright/test';

/** What keeps people from reading or using the page. */
export async function barriers(page: Page): Promise<string[]> {
  await page.evaluate(waitForRest);
  const { violations } = await new AxeBuilder({ page }).analyze();
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html)}`);
}

/** What fades in has the colours of neither before nor after. Runs in the page. */
async function waitForRest(): Promise<void> {
  const isMoving = ({ effect, playState }: Animation) =>
    playState === 'running' && effect?.getComputedTiming().endTime !== Infinity;
  for (let framesAtRest = 0; framesAtRest < 5;) {
    await new Promise(requestAnimationFrame);
    framesAtRest = document.getAnimations().some(isMoving) ? 0 : framesAtRest + 1;
  }
}
