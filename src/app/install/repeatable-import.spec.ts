import { repeatable } from './repeatable-import';

/** What follows the code is a comment, as is what `repeatable` adds. */
const ADDRESS = 'data:text/javascript,export%20const%20name="again"//';

it.each([
  'Failed to fetch dynamically imported module:',
  'error loading dynamically imported module:',
])(
  'A browser that gives a file up after "%s" is asked for it at a new address',
  async (failure) => {
    const code = repeatable(async () => {
      throw new TypeError(`${failure} ${ADDRESS}`);
    });
    await expect(code()).rejects.toThrow(failure);
    await expect(code()).resolves.toMatchObject({ name: 'again' });
  },
);
