/*
 * Works the data source through its own methods and those of its rows, and compares row ids, the
 * labels in the rows, and the lists sent to `datasourceSubject`. `HaulValidator` requires a label,
 * so an empty one is enough to make a row invalid. Tests that need other defaults or no form build
 * their source themselves.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { TableDataSource, TableDataSourceOptions } from './table-data-source';
import { DefaultTableElement } from './table-element';
import { ValidatorService } from './validator.service';

class Haul {
  label?: string;
  rank?: number;
  catches?: { weight: number }[];
  parentGroup?: Haul;
}

class HaulValidator extends ValidatorService {
  getRowValidator(): FormGroup {
    return new FormGroup({ label: new FormControl(null, Validators.required) });
  }
}

const hauls = (...labels: string[]): Haul[] => labels.map((label) => ({ label }));

/**
 * `published` gets one entry for each list sent out. Building the source sends none, so an empty
 * `published` means that nothing was announced since.
 */
function createSource(data: Haul[], options?: TableDataSourceOptions) {
  const source = new TableDataSource<Haul>(data, Haul, new HaulValidator(), options);
  const published: (string | undefined)[][] = [];
  source.datasourceSubject.subscribe((rows) => published.push(rows.map(({ label }) => label)));
  return { source, published };
}

const ids = (source: TableDataSource<Haul>) => source.rows.map(({ id }) => id);
const labels = (source: TableDataSource<Haul>) =>
  source.rows.map(({ currentData }) => currentData.label);

describe('TableDataSource', () => {
  it('numbers rows from the top, or from the bottom when new ones come first', () => {
    const { source } = createSource(hauls('a', 'b', 'c'));
    const { source: prepending } = createSource(hauls('a', 'b', 'c'), { prependNewElements: true });
    expect(ids(source)).toEqual([0, 1, 2]);
    expect(ids(prepending)).toEqual([2, 1, 0]);

    prepending.createNew();
    // The second call finds the row with id -1 and adds nothing, hence four ids and not five.
    prepending.createNew();
    expect(ids(prepending)).toEqual([-1, 2, 1, 0]);
    const row = prepending.getRow(-1)!;
    row.currentData = { label: 'd' };
    expect(row.confirmEditCreate()).toBe(true);
    // The confirmed row stands at place 0 of four, which gives 4 - 1 - 0 = 3; the older rows keep
    // their numbers.
    expect(ids(prepending)).toEqual([3, 2, 1, 0]);
  });

  it('keeps an invalid row open, and publishes its data from before the edit', () => {
    const { source, published } = createSource(hauls('a', 'b'));
    const [first, second] = source.rows;
    first.startEdit();
    first.currentData = { label: '' };
    expect(first.confirmEditCreate()).toBe(false);
    expect(first.editing).toBe(true);

    second.startEdit();
    second.currentData = { label: 'B' };
    expect(second.confirmEditCreate()).toBe(true);
    // The first row is still open with an empty label, so its `originalData` goes out: "a" and not
    // "".
    expect(published).toEqual([['a', 'B']]);

    first.cancelOrDelete();
    expect(labels(source)).toEqual(['a', 'B']);
    // The first call closed the row and gave "a" back. Now that it is closed, the same call
    // removes it, and "B" moves up to id 0.
    first.cancelOrDelete();
    expect(labels(source)).toEqual(['B']);
    expect(ids(source)).toEqual([0]);
  });

  it('numbers a new row by its place when another one was moved behind it', () => {
    const { source } = createSource(hauls('a', 'b'));
    source.createNew();
    source.getRow(-1)!.currentData = { label: 'new' };
    // The target 0 + 5 is cut to the last place, 2: a, b, new becomes b, new, a. The new row keeps
    // -1 until it is confirmed, and then gets 1, its place, not 2, the end of the list.
    source.move(0, 5);
    source.getRow(-1)!.confirmEditCreate();
    expect(labels(source)).toEqual(['b', 'new', 'a']);
    expect(ids(source)).toEqual([0, 1, 2]);
  });

  it('gives a new row the defaults of its form, and a stored one none', () => {
    class RankValidator extends ValidatorService {
      getRowValidator(): FormGroup {
        return new FormGroup({ rank: new FormControl(1, Validators.required) });
      }
    }
    class RankedHaul {
      /**
       * The explicit `undefined` makes `rank` a key of a fresh instance. In a new row such unset
       * fields are dropped before the form is patched, so the control keeps its 1; in a stored row
       * they overwrite it.
       */
      rank?: number = undefined;
    }
    const source = new TableDataSource([new RankedHaul()], RankedHaul, new RankValidator());
    source.createNew();
    expect(source.rows.map(({ currentData }) => currentData.rank)).toEqual([undefined, 1]);
    expect(source.getRow(-1)!.isValid()).toBe(true);
  });

  it('publishes no data for a new row that is given up', () => {
    const { source, published } = createSource(hauls('a'));
    source.createNew();
    source.getRow(-1)!.cancelOrDelete();
    expect(labels(source)).toEqual(['a']);
    // A new row was never part of the published data, so its removal changes nothing there.
    expect(published).toEqual([]);
    expect(source.getRow(-1)).toBeNull();
  });

  it('rebuilds nothing for the list that it already shows', () => {
    const { source, published } = createSource([]);
    const data = hauls('a');
    source.updateDatasource(data);
    const [row] = source.rows;
    source.updateDatasource(data);
    // The same row object, not just an equal one: a rebuild would lose any edition under way.
    expect(source.rows[0]).toBe(row);
    expect(published).toEqual([['a']]);
  });

  it('returns to the first data after several confirmed edits when asked to keep it', () => {
    const { source } = createSource(hauls('a'), { keepOriginalDataAfterConfirm: true });
    const [row] = source.rows;
    // The first `startEdit` stores "a". The second finds `originalData` set and leaves it, so "b"
    // never becomes the data to return to.
    for (const label of ['b', 'c']) {
      row.startEdit();
      row.currentData = { label };
      row.confirmEditCreate();
    }
    row.startEdit();
    row.cancelOrDelete();
    expect(row.currentData.label).toBe('a');
  });

  // A disabled form group is never `valid` in Angular, so `isValid` has to enable it for a moment
  // and disable it again.
  it('tells the validity of a closed row and leaves it closed', () => {
    const { source } = createSource(hauls('a', ''));
    expect(source.rows.map((row) => row.isValid())).toEqual([true, false]);
    expect(source.rows.some((row) => row.editing)).toBe(false);
  });

  it('gives rows without form their nested data back', () => {
    const parentGroup = { label: 'all' };
    const data = { label: 'a', catches: [{ weight: 1 }], parentGroup };
    const source = new TableDataSource<Haul>([data]);
    const [row] = source.rows;
    expect(row).toBeInstanceOf(DefaultTableElement);
    row.startEdit();
    // Changes the nested object in place, which only a deep copy taken by `startEdit` can undo.
    row.currentData.catches![0].weight = 2;
    row.cancelOrDelete();
    expect(row.currentData.catches).toEqual([{ weight: 1 }]);
    // Compared by identity: `parentGroup` has to remain the same object, while `catches` need only
    // be equal.
    expect(row.currentData.parentGroup).toBe(parentGroup);
  });

  it('needs to know what its rows are made of', () => {
    expect(() => new TableDataSource<Haul>([])).toThrow('You must define either a non empty array');
    const error = vi.spyOn(console, 'error').mockReturnValue();
    class Bare {}
    // One row is enough to pass the constructor's check; the class without fields then leaves the
    // control `label` without a match.
    new TableDataSource<Bare>([{}], Bare, new HaulValidator());
    expect(error).toHaveBeenCalledWith(expect.stringContaining('Invalid keys: label'));
  });
});
