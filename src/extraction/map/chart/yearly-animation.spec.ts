/*
 * Runs the animation on fake timers, with a `show` that ends only when a test calls `draw`, so
 * time and drawing move apart. Each test begins after the first 500 ms, when 2018 has been asked
 * for but is not yet on screen.
 */
import { YearlyAnimation } from './yearly-animation';

describe('YearlyAnimation', () => {
  let shown: number[];
  let drawn: (isShown: boolean) => void;
  let animation: YearlyAnimation;
  const draw = async (isShown = true) => {
    drawn(isShown);
    // Advancing by zero lets waiting promises go on without moving the clock.
    await vi.advanceTimersByTimeAsync(0);
  };

  beforeEach(async () => {
    vi.useFakeTimers();
    shown = [];
    animation = new YearlyAnimation((year) => {
      shown.push(year);
      return new Promise((resolve) => (drawn = resolve));
    });
    void animation.start([2018, 2019]);
    await vi.advanceTimersByTimeAsync(500);
  });
  afterEach(() => void vi.useRealTimers());

  it('waits for each year to be on screen, and begins again after the last', async () => {
    await vi.advanceTimersByTimeAsync(5000);
    expect(shown).toEqual([2018]);
    await draw();
    // 2019 is drawn at once, but its 500 ms are not over, so 2018 doesn't follow yet.
    await draw();
    expect(shown).toEqual([2018, 2019]);
    await vi.advanceTimersByTimeAsync(500);
    expect(shown).toEqual([2018, 2019, 2018]);
  });

  it.each([
    ['the user stops it', () => animation.stop()],
    ['a year fails', () => draw(false)],
  ])('ends when %s', async (_title, end) => {
    await end();
    await vi.advanceTimersByTimeAsync(5000);
    // After a stop this ends the `show` still under way, and the loop must not ask for 2019.
    await draw();
    expect([shown, animation.running()]).toEqual([[2018], false]);
  });

  it('reads a year once while it runs', async () => {
    const load = vi.fn(async () => 'cells');
    const read = () => animation.read({ year: 2018 }, load);
    expect(await Promise.all([read(), read()])).toEqual(['cells', 'cells']);
    expect(load).toHaveBeenCalledOnce();
    animation.stop();
    await Promise.all([read(), read()]);
    // One load during the run and one for each of the two reads after it make three.
    expect(load).toHaveBeenCalledTimes(3);
  });

  it('reads a year again in the next round when its answer was lost', async () => {
    const load = vi.fn(async () => 'cells').mockRejectedValueOnce(new Error('Lost'));
    await expect(animation.read(2018, load)).rejects.toThrow('Lost');
    expect(await animation.read(2018, load)).toBe('cells');
  });
});
