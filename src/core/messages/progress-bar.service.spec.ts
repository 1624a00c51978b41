import { ProgressBarService, ProgressMode } from './progress-bar.service';

it('shows progress from the first request to the end of the last', () => {
  const service = new ProgressBarService();
  const modes: ProgressMode[] = [];
  service.onProgressChanged.subscribe((mode) => modes.push(mode));
  service.increase();
  service.increase();
  service.decrease();
  expect(modes).toEqual(['query']);
  service.decrease();
  service.decrease();
  expect(service.list()).toBe(0);
  expect(modes).toEqual(['query', 'none', 'none']);
});
