/*
 * Tests the table data source against a service held in memory: a subject publishes loads when a
 * test says so, and saves and deletions are kept in lists for the assertions. setUp joins the two,
 * subscribes before anything is published and returns helpers that open, fill and add rows. The
 * second suite needs no loads: it puts a record straight into the source and checks how form
 * values and record are merged.
 */
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import { Subject } from 'rxjs';
import { AppError, ErrorCodes, ServerErrorCodes } from '@core/functions';
import { LoadResult } from '@core/functions/load-result';
import { Referential } from '@core/model';
import {
  EntitiesTableDataSource,
  EntitiesTableDataSourceConfig,
  TableServiceOptions,
} from './entities-table-data-source';
import { ValidatorService } from './validator.service';

class GearValidator extends ValidatorService {
  getRowValidator(): FormGroup {
    return new FormGroup({
      id: new FormControl(null),
      label: new FormControl(null, Validators.required),
    });
  }
}

/**
 * The extra fields are spread last, so they can also override the id and the label.
 */
const gear = (id: number | undefined, label: string, more?: Partial<Referential>): Referential =>
  Object.assign(new Referential(), { id, label, ...more });

const refusal: AppError = {
  code: 902,
  message: 'GEAR_IN_USE',
  messageParams: { name: 'OTB' },
};

/** Publishes what the test says, and gives new records an identifier. */
class GearService {
  /**
   * A plain subject replays nothing, so a source must be watching before a test publishes.
   */
  readonly results = new Subject<LoadResult<Referential>>();
  /**
   * One entry per accepted call, so tests can check how records were grouped. The entities are
   * kept by reference, so an identifier given after the push shows here too.
   */
  readonly saved: Referential[][] = [];
  readonly deleted: Referential[][] = [];
  /**
   * While set, both saving and deleting throw it and record nothing.
   */
  failure?: Error | AppError;
  /** Identifiers of those that somebody else has changed: as the server does, it then saves none. */
  changedByOthers: (number | undefined)[] = [];
  /**
   * Awaited before anything else in saveAll, so a save is still under way when the test that
   * started it goes on.
   */
  beforeSaved = Promise.resolve();
  private nextId = 100;

  watchAll() {
    return this.results;
  }
  async saveAll(entities: Referential[]) {
    await this.beforeSaved;
    if (this.failure) throw this.failure;
    // One listed identifier refuses the whole batch: with 2 listed, a call for 1, 2 and a new
    // record stores none of them.
    if (entities.some(({ id }) => this.changedByOthers.includes(id))) {
      throw { code: ServerErrorCodes.BAD_UPDATE_DATE, message: 'ERROR.BAD_UPDATE_DATE' };
    }
    this.saved.push(entities);
    // Only missing identifiers are filled in: the first new record gets 100, the next 101, well
    // clear of those the tests publish.
    entities.forEach((entity) => (entity.id ??= this.nextId++));
    return entities;
  }
  async deleteAll(entities: Referential[]) {
    if (this.failure) throw this.failure;
    this.deleted.push(entities);
  }
  publish(...data: Referential[]) {
    this.results.next({ data, total: data.length });
  }
}

function setUp(
  serviceOptions?: TableServiceOptions,
  options?: EntitiesTableDataSourceConfig<Referential>,
) {
  const service = new GearService();
  const source = new EntitiesTableDataSource(Referential, service, new GearValidator(), {
    suppressErrors: true,
    dataServiceOptions: serviceOptions,
    ...options,
  });
  // Without an error handler RxJS would rethrow a failed load outside the test that causes it.
  source.watchAll(0, 20).subscribe({ error: () => undefined });
  const labels = () => source.rows.map(({ currentData }) => currentData.label);
  // Leaves the row open; a test that wants it closed calls confirmEditCreate on the result.
  const edit = (id: number, label: string) => {
    const row = source.getRow(id)!;
    source.startEdit(row);
    row.validator!.patchValue({ label });
    // patchValue leaves a form pristine, unlike typing in a field, so the mark is set by hand.
    row.validator!.markAsDirty();
    return row;
  };
  // Unlike edit, this does not mark the form dirty itself, and the row stays open until it is
  // confirmed.
  const add = (label: string) => {
    source.createNew();
    const row = source.getRow(-1)!;
    row.validator!.patchValue({ label });
    return row;
  };
  return { service, source, labels, edit, add };
}

describe('EntitiesTableDataSource', () => {
  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
  });

  it('shows what the service publishes, but never over edits that are not saved', async () => {
    const { service, source, labels, edit } = setUp();
    service.publish(gear(1, 'OTB'));
    service.publish(gear(1, 'OTB'), gear(2, 'GNS'));
    expect(labels()).toEqual(['OTB', 'GNS']);
    expect(source.rowsReplaced).toBe(true);

    // Confirming closes the row but saves nothing, and the failed save below must leave OTT in
    // place.
    edit(0, 'OTT').confirmEditCreate();
    service.failure = new Error('ERROR.FORBIDDEN');
    await expect(source.save()).rejects.toThrow('ERROR.FORBIDDEN');
    // Taking back the edit of the second row restores GNS, but must not lift the protection that
    // the first row still needs.
    await source.cancelOrDelete(edit(1, 'GTR'));
    service.publish(gear(3, 'PTB'));
    expect(labels()).toEqual(['OTT', 'GNS']);
    expect(source.rowsReplaced).toBe(false);
    expect(source.$busy.value).toBe(false);

    // Watching anew is an explicit request, so the next result replaces even unsaved rows. It is
    // published again because the subject does not replay.
    source.watchAll(0, 20).subscribe();
    service.publish(gear(3, 'PTB'));
    expect(labels()).toEqual(['PTB']);
  });

  it('lets the owner of a list replace the rows whatever is edited', () => {
    const { service, labels, edit } = setUp();
    service.publish(gear(1, 'OTB'));
    edit(0, 'OTT').confirmEditCreate();
    // The reset flag makes the difference: publish leaves it out, and its results do not replace
    // unsaved edits.
    service.results.next({ data: [gear(1, 'OTB')], total: 1, reset: true });
    expect(labels()).toEqual(['OTB']);
  });

  it('keeps a row added during the first load, and saves it beside the loaded ones', async () => {
    const { service, source, labels, add } = setUp();
    const row = add('new');
    // Not awaited here: the save has to wait for the load published on the next line.
    const saving = source.save();
    service.publish(gear(1, 'OTB'));
    expect(labels()).toEqual(['OTB', 'new']);
    // The row object itself must survive and move behind the loaded one, not be rebuilt from its
    // values.
    expect(source.rows[1]).toBe(row);
    await saving;
    expect(service.saved).toEqual([[gear(1, 'OTB'), gear(100, 'new')]]);
    expect(source.$busy.value).toBe(false);
  });

  it('has nothing to save before the first load, so that an owner loses no record', async () => {
    const { service, source } = setUp();
    expect(await source.save()).toBe(false);
    // An empty list means that the service was not called at all; a call without records would
    // have left one empty entry.
    expect(service.saved).toEqual([]);
  });

  it('sends changed and new rows only, when asked to, with the fields that have no control', async () => {
    const { service, source, labels, edit, add } = setUp({ saveOnlyDirtyRows: true });
    // GearValidator has no controls for rankOrder and parentId, so these can only come from the
    // published record.
    service.publish(gear(1, 'OTB', { rankOrder: 5, parentId: 9 }), gear(2, 'GNS'), gear(3, 'PTB'));
    expect(await source.save()).toBe(false);

    // Neither row is confirmed, so the save has to close both itself.
    edit(0, 'OTT');
    add('new');
    expect(await source.save()).toBe(true);
    expect(service.saved).toEqual([
      [gear(1, 'OTT', { rankOrder: 5, parentId: 9 }), gear(100, 'new')],
    ]);
    expect(labels()).toEqual(['OTT', 'GNS', 'PTB', 'new']);
    expect(source.rows.some((row) => row.editing || row.validator!.dirty)).toBe(false);
  });

  it('saves the others when somebody else has changed one, which stays as it was typed', async () => {
    const { service, source, labels, edit, add } = setUp({ saveOnlyDirtyRows: true });
    service.publish(gear(1, 'OTB'), gear(2, 'GNS'), gear(3, 'PTB'));
    // The first call holds 1, 2 and the new record and is refused as a whole. Sent one by one, 1
    // and the new one pass, which gives two entries in saved, and only 2 fails.
    service.changedByOthers = [2];
    edit(0, 'OTT').confirmEditCreate();
    edit(1, 'GTR').confirmEditCreate();
    add('new').confirmEditCreate();
    const error = { message: 'ERROR.ROWS_CHANGED', messageParams: { rows: 'GTR' } };
    await expect(source.save()).rejects.toMatchObject(error);
    expect(service.saved).toEqual([[gear(1, 'OTT')], [gear(100, 'new')]]);
    expect(labels()).toEqual(['OTT', 'GTR', 'PTB', 'new']);
    expect(source.rows.map(({ validator }) => validator!.dirty)).toEqual([
      false,
      true,
      false,
      false,
    ]);

    // Only the second row is still dirty, so there are no others to save and the error of the
    // service comes through as it is.
    await expect(source.save()).rejects.toMatchObject({ message: 'ERROR.BAD_UPDATE_DATE' });
    service.changedByOthers = [];
    expect(await source.save()).toBe(true);
    expect(service.saved.at(-1)).toEqual([gear(2, 'GTR')]);
  });

  it('does not send a row whose edits were taken back, but one whose record was edited elsewhere', async () => {
    const { service, source, edit } = setUp({ saveOnlyDirtyRows: true });
    service.publish(gear(1, 'OTB'), gear(2, 'GNS'), gear(3, 'PTB'));
    edit(0, 'OTT').confirmEditCreate();
    // The form is marked dirty again although OTB is the stored label, so that mark alone must not
    // get the row sent.
    edit(0, 'OTB').confirmEditCreate();
    await source.cancelOrDelete(edit(1, 'GTR'));
    expect(source.hasUnsavedRows).toBe(false);
    expect(await source.save()).toBe(false);

    // The description has no control, so nothing in the form changes: setting the record must
    // itself make the row count as unsaved.
    const described = gear(3, 'PTB', { description: 'Pair trawl' });
    source.setRecord(source.rows[2], described);
    expect(await source.save()).toBe(true);
    expect(service.saved).toEqual([[described]]);
  });

  it('refuses to save invalid rows, and keeps them open', async () => {
    const { service, source, edit } = setUp();
    service.publish(gear(1, 'OTB'), gear(2, 'GNS'));
    // The empty label fails the required validator. The valid row is closed all the same, but is
    // not saved without the other.
    const [valid, invalid] = [edit(0, 'OTT'), edit(1, '')];
    await expect(source.save()).rejects.toMatchObject({
      code: ErrorCodes.TABLE_INVALID_ROW_ERROR,
    });
    expect([valid.editing, invalid.editing]).toEqual([false, true]);
    expect(service.saved).toEqual([]);
  });

  it('saves once at a time, lets no row be opened meanwhile, and keeps one that is added', async () => {
    const { service, source, labels, add } = setUp();
    service.publish(gear(1, 'OTB'));
    const saving = source.save();
    // The second call resolves to false at once instead of waiting for the first or queueing
    // behind it.
    expect(await source.save()).toBe(false);
    source.startEdit(source.rows[0]);
    expect(source.rows[0].editing).toBe(false);
    add('new');
    await saving;
    expect(labels()).toEqual(['OTB', 'new']);
    // The added row is still unsaved, so it is the read-only option that makes this save return
    // false.
    source.serviceOptions = { readOnly: true };
    expect(await source.save()).toBe(false);
    expect(service.saved.length).toBe(1);
  });

  it('prepares a new row once, also when it is asked for again or the preparation fails', async () => {
    const onRowCreated = vi.fn().mockRejectedValue(new Error('no rank'));
    const { service, source } = setUp({}, { onRowCreated });
    service.publish();
    // Promise.all would reject if the failed preparation were passed on, so this also checks that
    // the row is kept without an error for the caller.
    await Promise.all([source.asyncCreateNew(), source.asyncCreateNew()]);
    expect(onRowCreated).toHaveBeenCalledOnce();
    expect(source.rows.length).toBe(1);
  });

  it('deletes through the service only what the service has', async () => {
    // Deleting a stored row by itself takes timers to finish, which the test moves forward by hand
    // below.
    vi.useFakeTimers();
    const { service, source, labels, add } = setUp();
    const stored = gear(1, 'OTB');
    service.publish(stored, gear(2, 'GNS'), gear(3, 'PTB'));
    await source.cancelOrDelete(add('cancelled'));
    add('confirmed').confirmEditCreate();
    // The cancelled row is gone, so index 3 is the confirmed one. It has no identifier yet and
    // leaves the table without reaching the service.
    await source.deleteAll([source.rows[0], source.rows[3]]);
    expect(labels()).toEqual(['GNS', 'PTB']);
    expect(service.deleted).toEqual([[stored]]);
    // Equality would also accept a copy; the service must get the very object it published.
    expect(service.deleted[0][0]).toBe(stored);

    // Both rows go, although the first deletion gives the second row another number.
    void source.cancelOrDelete(source.rows[0]);
    // Nothing was awaited, so both rows are still there and index 1 is PTB.
    void source.cancelOrDelete(source.rows[1]);
    expect(source.$busy.value).toBe(true);
    // The async variant also lets promises settle between timers, which the deletions need to
    // finish.
    await vi.advanceTimersByTimeAsync(300);
    expect(labels()).toEqual([]);
    expect(source.$busy.value).toBe(false);
    vi.useRealTimers();
  });

  // A programming error is replaced by a general text, while an error with a code reaches the
  // caller unchanged, parameters included.
  it.each([
    { failure: new TypeError('x is undefined'), shown: new Error('Unable to delete row') },
    { failure: refusal, shown: refusal },
  ])('keeps the rows and tells the caller why a deletion fails: $shown', async (example) => {
    const { service, source, labels } = setUp();
    service.publish(gear(1, 'OTB'));
    service.failure = example.failure;
    await expect(source.cancelOrDelete(source.rows[0])).rejects.toEqual(example.shown);
    await expect(source.deleteAll(source.rows)).rejects.toEqual(example.shown);
    expect(labels()).toEqual(['OTB']);
    expect(source.$busy.value).toBe(false);
  });

  // Most load failures get a general text; unavailable storage keeps its own message, which tells
  // the user more.
  it.each([
    { failure: { code: 900, message: 'timeout' }, shown: 'ERROR.LOAD_DATA_ERROR' },
    {
      failure: { code: ErrorCodes.ENTITY_STORAGE_UNAVAILABLE, message: 'in another tab' },
      shown: 'in another tab',
    },
  ])('gives a failed load the text to show: $shown', ({ failure, shown }) => {
    const { service, source } = setUp();
    let message = '';
    source.watchAll(0, 20).subscribe({ error: (error: Error) => (message = error.message) });
    service.results.error(failure);
    expect(message).toBe(shown);
    expect(source.$busy.value).toBe(false);
  });
});

describe('a saved row', () => {
  class Catch extends Referential {
    measurementValues: Record<string, unknown> = {};
    species?: { id: number; name?: string };
    samples: string[] = [];
    /**
     * Assigns without converting, so a field passed in arrives exactly as it was.
     */
    override fromObject(source: object): void {
      Object.assign(this, source);
    }
  }
  // Covers the record only in part: measurement 12 but not 99, the id of the species but not its
  // name, and an array without controls, whose value is empty.
  class CatchValidator extends ValidatorService {
    getRowValidator(): FormGroup {
      return new FormGroup({
        measurementValues: new FormGroup({ 12: new FormControl(null) }),
        species: new FormGroup({ id: new FormControl(null) }),
        samples: new FormArray([]),
      });
    }
  }

  it('keeps what its form shows only in part, unless another record was chosen', () => {
    const source = new EntitiesTableDataSource(
      Catch,
      { watchAll: () => new Subject(), saveAll: vi.fn(), deleteAll: vi.fn() },
      new CatchValidator(),
      { suppressErrors: true },
    );
    const record = Object.assign(new Catch(), {
      measurementValues: { 12: 'a', 99: 'other program' },
      species: { id: 1, name: 'COD' },
      samples: ['#1'],
    });
    source.updateDatasource([record]);
    const [row] = source.rows;
    row.validator!.patchValue({ measurementValues: { 12: 'b' } });
    // The form alone would give only measurement 12, a species without a name and no samples; the
    // rest has to be filled in from the record.
    expect(source.toEntity(row)).toMatchObject({
      measurementValues: { 12: 'b', 99: 'other program' },
      species: { id: 1, name: 'COD' },
      samples: ['#1'],
    });
    row.validator!.patchValue({ species: { id: 2 } });
    // With id 2 the name COD would belong to the wrong species, so it must not be carried over.
    // toEqual is needed here, since toMatchObject would overlook a leftover name.
    expect(source.toEntity(row).species).toEqual({ id: 2 });
  });
});
