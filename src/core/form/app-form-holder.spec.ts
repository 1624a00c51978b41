/*
 * Checks how a holder behaves before and after its getter yields a form, with fake timers for the
 * waiting.
 */
import { AppFormHolder } from './app-form-holder';
import { ChildForm } from './child-form';

afterEach(() => {
  vi.useRealTimers();
});

it('is neither valid nor invalid until there is a form, and follows it then', () => {
  let form: ChildForm | null = null;
  const holder = new AppFormHolder(() => form);
  holder.markAsDirty();
  expect(holder).toMatchObject({
    valid: false,
    invalid: false,
    dirty: false,
    empty: true,
    disabled: true,
  });
  // Spreading gives an unfrozen copy, whose method can be a spy. The earlier mark was lost, so
  // dirty is set here by hand.
  form = { ...AppFormHolder.NULL_FORM, dirty: true, markAsDirty: vi.fn() };
  holder.markAsDirty({ emitEvent: false });
  expect(holder.dirty).toBe(true);
  expect(form.markAsDirty).toHaveBeenCalledWith({ emitEvent: false });
});

it('waits for the form, up to the time-out that counts from the first wait', async () => {
  vi.useFakeTimers();
  let form: ChildForm | null = null;
  const holder = new AppFormHolder(() => form);
  const failed = vi.fn();
  // The clock starts after the first sleep, at 100 ms, so a time-out of 200 fails at the check at
  // 300. The second wait has no limit and finds the form at 400.
  holder.waitDelegate({ maxTimeoutMs: 200 }).catch(failed);
  const found = holder.waitDelegate();
  await vi.advanceTimersByTimeAsync(250);
  expect(failed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(50);
  expect(failed).toHaveBeenCalledWith(new Error('Timeout exception. Cannot get form instance'));
  form = AppFormHolder.NULL_FORM;
  await vi.advanceTimersByTimeAsync(100);
  await expect(found).resolves.toBe(form);
});
