/*
 * Checks how a program turns stored texts and defaults into typed option values, and how it is
 * read from and written to plain objects. Most cases build a program with a single stored property
 * and read it through the getter of the matching type.
 */
import { LocationLevelIds } from '@core/model/model-constants';
import { Program } from './program';
import { ProgramProperties as Options } from './program-options';

describe('An option of a program', () => {
  const withValue = (key: string, value: unknown) =>
    Program.fromObject({ properties: { [key]: value } });

  it('has its default without a stored value, and none when the default is empty', () => {
    const program = new Program();
    expect(program.getPropertyAsBoolean(Options.TRIP_SALE_ENABLE)).toBe(true);
    expect(program.getPropertyAsInt(Options.TRIP_MAP_ZOOM)).toBe(5);
    expect(program.getPropertyAsNumbers(Options.TRIP_MAP_CENTER)).toEqual([46.879966, -10]);
    expect(program.getPropertyAsStrings(Options.TRIP_BATCH_TAXON_GROUPS_NO_WEIGHT)).toBeUndefined();
  });

  // A stored text decides even when it is empty: this option is on by default, yet '' reads as
  // false. '0' is a text like others here and reads as true.
  it.each([
    ['false', false],
    ['0', true],
    ['', false],
  ])('stored as "%s" is %s', (value, expected) => {
    const { key } = Options.TRIP_SALE_ENABLE;
    expect(withValue(key, value).getPropertyAsBoolean(Options.TRIP_SALE_ENABLE)).toBe(expected);
  });

  it('may have blanks after the commas of its list', () => {
    const option = Options.TRIP_BATCH_TAXON_GROUPS_NO_WEIGHT;
    const program = withValue(option.key, 'RJB, SKA');
    expect(program.getPropertyAsStrings(option)).toEqual(['RJB', 'SKA']);
  });

  // 'survey' is not a listed editor, so it leads to the default just as a missing value does.
  it.each([
    ['sampling', 'sampling'],
    ['survey', 'landing'],
    [undefined, 'landing'],
  ])('that chooses an editor, stored as "%s", leads to "%s"', (value, expected) => {
    const { key } = Options.LANDING_EDITOR;
    expect(withValue(key, value).getPropertyAsChoice(Options.LANDING_EDITOR)).toBe(expected);
  });

  it("follows the server's location levels in its default", () => {
    const option = Options.OBSERVED_LOCATION_LOCATION_LEVEL_IDS;
    // `LocationLevelIds` is shared by whatever imports it, so the original is kept and put back
    // for later tests.
    const port = LocationLevelIds.PORT;
    LocationLevelIds.PORT = 77;
    expect(new Program().getPropertyAsNumbers(option)).toEqual([77]);
    LocationLevelIds.PORT = port;
  });
});

it('reads options from a list or a map, and sends a map, or the identifier alone', () => {
  const [fromList, fromMap] = [[{ key: 'a', value: '1' }], { a: '1' }].map((properties) =>
    Program.fromObject({ id: 1, properties, strategies: [{ id: 2 }], taxonGroupTypeId: 3 }),
  );
  expect(fromList).toEqual(fromMap);
  expect(fromMap.taxonGroupType?.id).toBe(3);
  expect(fromList.asObject()['properties']).toEqual({ a: '1' });
  expect(fromList.asObject({ minify: true })).toEqual({ id: 1 });
});
