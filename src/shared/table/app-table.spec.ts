import { Location } from '@angular/common';
import { Component, Directive, input, OnInit } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import {
  AbstractControl,
  FormControl,
  FormGroup,
  ReactiveFormsModule,
  Validators,
} from '@angular/forms';
import { ActivatedRoute, provideRouter, Router } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { delay, of, ReplaySubject, Subject } from 'rxjs';
import { AppError, ErrorCodes } from '@core/functions';
import { LoadResult } from '@core/functions/load-result';
import { Alerts } from '@core/messages/alerts';
import { Referential } from '@core/model';
import { TableDataService } from '@core/services/data-service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from './app-table';
import { EntitiesTableDataSource } from './entities-table-data-source';
import { ColumnItem } from './table-columns';
import { TABLE_IMPORTS } from './table.imports';
import { ValidatorService } from './validator.service';

const gear = (id: number | undefined, label: string): Referential =>
  Object.assign(new Referential(), { id, label });

/** A list on a server: each change of it is published, as the data services do. */
class GearService implements TableDataService<Referential, string> {
  list = [gear(1, 'OTB'), gear(2, 'GNS'), gear(3, 'PTB')];
  readonly calls: unknown[][] = [];
  readonly saved: string[][] = [];
  readonly deleted: (number | undefined)[][] = [];
  failure?: Error | AppError;
  total?: number = 3;
  private published = new ReplaySubject<LoadResult<Referential>>(1);

  watchAll(...args: unknown[]) {
    this.calls.push(args.slice(0, 5));
    this.published = new ReplaySubject(1);
    if (this.failure) this.published.error(this.failure);
    else this.publish();
    return this.published;
  }
  async saveAll(entities: Referential[]) {
    if (this.failure) throw this.failure;
    this.saved.push(entities.map(({ label }) => label!));
    entities.forEach((entity) => (entity.id ??= 100 + this.list.length));
    this.list = [...this.list.filter(({ id }) => !entities.some((e) => e.id === id)), ...entities];
    return entities;
  }
  async deleteAll(entities: Referential[]) {
    if (this.failure) throw this.failure;
    const ids = entities.map(({ id }) => id);
    this.deleted.push(ids);
    this.list = this.list.filter(({ id }) => !ids.includes(id));
    this.total = this.total && this.list.length;
    this.publish();
  }
  publish() {
    this.published.next({ data: [...this.list], total: this.total });
  }
}

class GearValidator extends ValidatorService {
  getRowValidator(): FormGroup {
    return new FormGroup({
      id: new FormControl(null),
      label: new FormControl(null, Validators.required, (control) =>
        control.value === 'slow' ? of(null).pipe(delay(100)) : of(null),
      ),
    });
  }
}

/** As the fields of the application do, sets the rules of its control when it is drawn. */
@Directive({ selector: '[appOwnRule]' })
class OwnRuleDirective implements OnInit {
  readonly control = input.required<AbstractControl>({ alias: 'appOwnRule' });

  ngOnInit(): void {
    this.control().setValidators(Validators.required);
  }
}

@Component({
  selector: 'app-gears-table',
  template: `
    <app-table-toolbar [table]="this" canAdd canDelete />
    <app-table-view [table]="this">
      <app-select-column />
      <ng-template appColumn="id" let-row>{{ row.currentData.id }}</ng-template>
      <ng-template appColumn="label" sortable let-row>
        @if (row.editing) {
          <input
            [formControl]="row.validator.controls.label"
            [appOwnRule]="row.validator.controls.label"
          />
        } @else {
          {{ row.currentData.label }}
        }
      </ng-template>
      <ng-template appColumn="gearClass" subHeader="cm" />
      <app-actions-column />
    </app-table-view>
    <app-table-paginator [table]="this" />
  `,
  imports: [...TABLE_IMPORTS, OwnRuleDirective, ReactiveFormsModule],
})
class GearsTable extends AppTable<Referential, string> {
  readonly service: GearService;

  constructor() {
    const service = new GearService();
    super(
      [...RESERVED_START_COLUMNS, 'label', 'gearClass', ...RESERVED_END_COLUMNS],
      new EntitiesTableDataSource(Referential, service, new GearValidator(), {
        suppressErrors: true,
        dataServiceOptions: { saveOnlyDirtyRows: true },
      }),
    );
    this.service = service;
    this.inlineEdition = true;
  }
}

describe('AppTable', () => {
  const pages: Record<string, unknown> = {};
  const modalCtrl = { create: vi.fn() };
  const alertCtrl = { create: vi.fn() };

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    Object.keys(pages).forEach((key) => delete pages[key]);
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: modalCtrl },
        { provide: AlertController, useValue: alertCtrl },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: (page: string, key: string) => pages[key],
            savePageSetting: async (page: string, value: unknown, key: string) =>
              (pages[key] = value),
            persistLocally: async () => undefined,
          },
        },
      ],
    });
  });

  afterEach(() => {
    vi.restoreAllMocks();
    vi.useRealTimers();
  });

  async function show(prepare?: (table: GearsTable) => void) {
    const fixture = TestBed.createComponent(GearsTable);
    const table = fixture.componentInstance;
    prepare?.(table);
    const element: HTMLElement = fixture.nativeElement;
    const stable = async () => {
      await new Promise((resolve) => setTimeout(resolve));
      await fixture.whenStable();
    };
    await stable();
    table.markAsLoaded();
    await stable();
    const rows = () => [...element.querySelectorAll<HTMLElement>('tr.mat-mdc-row')];
    const labels = () => table.dataSource!.rows.map(({ currentData }) => currentData.label);
    const click = async (target: Element | string) => {
      const found = typeof target === 'string' ? element.querySelector(target) : target;
      (found as HTMLElement).click();
      await stable();
    };
    const type = async (text: string) => {
      const input = element.querySelector<HTMLInputElement>('tr input:not([type=checkbox])')!;
      input.value = text;
      input.dispatchEvent(new Event('input'));
      await stable();
    };
    const turnTo = async (pageIndex: number) => {
      table.paginator!.page.emit({ pageIndex, pageSize: 20, length: 60 });
      await stable();
      table.markAsLoaded();
    };
    const { service } = table;
    return { fixture, table, service, element, stable, rows, labels, click, type, turnTo };
  }

  const checkBox = (row: HTMLElement) => row.querySelector('input[type=checkbox]')!;
  const button = (name: string) => `button[title="COMMON.${name}"]`;
  const header = 'th.mat-column-label .mat-sort-header-container';

  it('shows its rows, headers and buttons', async () => {
    const { element, rows, table } = await show();
    expect(rows().map((row) => row.textContent!.trim())).toEqual(['1 OTB', '2 GNS', '3 PTB']);
    const heading = element.querySelector('th.mat-column-gearClass')!;
    expect(heading.textContent).toContain('COMMON.GEAR_CLASS');
    expect(heading.querySelector('small')!.textContent).toBe('cm');
    expect(table.totalRowCount).toBe(3);
  });

  it.each([
    { stored: undefined, declared: '', asked: [undefined, undefined] },
    { stored: undefined, declared: 'label', asked: ['label', 'asc'] },
    { stored: 'label:desc', declared: 'id', asked: ['label', 'desc'] },
    { stored: 'label:down', declared: 'id', asked: ['label', 'asc'] },
    { stored: 'removed:desc', declared: 'id', asked: ['id', 'asc'] },
  ])('loads in the order $asked when $stored is stored', async ({ stored, declared, asked }) => {
    pages['sortedColumn'] = stored;
    const { table, service, stable } = await show((t) => (t.defaultSortBy = declared));
    table.onRefresh.emit();
    await stable();
    const call = [0, 20, ...asked, undefined];
    expect(service.calls).toEqual([call, call]);
  });

  it('lets the keyboard sort, too, once a list opens that was closed when it was drawn', async () => {
    const { table, element, stable } = await show((t) => t.disable());
    const role = () => element.querySelector(header)!.getAttribute('role');
    expect(role()).toBeNull();
    table.enable();
    await stable();
    expect(role()).toBe('button');
  });

  it('saves the row being edited before it sorts', async () => {
    const { table, service, rows, labels, click, type, element, turnTo } = await show();
    await turnTo(1);
    await click(rows()[1].querySelector('.mat-column-label')!);
    expect(document.activeElement).toBe(element.querySelector('td.mat-column-label input'));
    await type('GTR');
    expect(table.dirty).toBe(true);
    await click(header);
    expect(service.saved).toEqual([['GTR']]);
    expect(service.calls.at(-1)).toEqual([0, 20, 'label', 'asc', undefined]);
    expect(pages['sortedColumn']).toBe('label:asc');
    expect(labels()).toContain('GTR');
    expect(table.dirty).toBe(false);
  });

  it('neither sorts, turns its page nor opens another row while the edited one is invalid', async () => {
    const { table, service, rows, click, type, turnTo } = await show();
    await click(rows()[0]);
    await type('');
    await click(header);
    await turnTo(1);
    expect([table.pageOffset, table.paginator!.pageIndex]).toEqual([0, 0]);
    await click(rows()[1]);
    expect(service.calls.length).toBe(1);
    expect(table.editedRow).toBe(table.dataSource!.getRow(0));
    expect(table.editedRow!.validator!.touched).toBe(true);
    await expect(table.save()).rejects.toMatchObject({ code: ErrorCodes.TABLE_INVALID_ROW_ERROR });
    expect(table.error).toBe('ERROR.TABLE_INVALID_ROW_ERROR');
    await type('OTT');
    await click(header);
    expect(service.saved).toEqual([['OTT']]);
    expect(table.error).toBeNull();
  });

  it('keeps the edits and shows why when a save fails, and goes on afterwards', async () => {
    const { table, service, labels, rows, click, type, element } = await show();
    await click(rows()[0]);
    await type('OTT');
    service.failure = new Error('ERROR.FORBIDDEN');
    await click(header);
    expect(element.querySelector('.table-error')!.textContent).toContain('ERROR.FORBIDDEN');
    expect(labels()).toContain('OTT');
    expect(table.dirty).toBe(true);
    await click(rows()[1]);
    expect(table.editedRow).toBe(table.dataSource!.rows[1]);
    service.failure = undefined;
    await click(header);
    expect(service.saved).toEqual([['OTT']]);
  });

  it('deletes one selection after another, then sorts', async () => {
    const { table, service, rows, labels, click } = await show();
    const deleted = vi.fn();
    table.onAfterDeletedRows.subscribe(deleted);
    for (let i = 0; i < 2; i++) {
      await click(checkBox(rows()[0]));
      await click(button('BTN_DELETE'));
      table.markAsLoaded();
    }
    expect(service.deleted).toEqual([[1], [2]]);
    expect(deleted).toHaveBeenCalledTimes(2);
    expect(labels()).toEqual(['PTB']);
    expect(table.totalRowCount).toBe(1);
    await click(header);
    expect(service.calls.length).toBe(2);
    expect(service.saved).toEqual([]);
  });

  it('selects all rows as soon as they are there, and offers it only then', async () => {
    const { table, service, element, click } = await show();
    const all = element.querySelector<HTMLInputElement>('th input')!;
    const answer = service.publish.bind(service);
    service.publish = () => undefined;
    table.onRefresh.emit();
    await vi.waitFor(() => expect(all.disabled).toBe(true));
    answer();
    await vi.waitFor(() => expect(all.disabled).toBe(false));
    await click(all);
    expect([all.checked, table.selection.selected.length]).toEqual([true, 3]);
  });

  it('deletes only what was selected, and keeps what is selected meanwhile', async () => {
    const { table, service } = await show();
    let end!: () => void;
    const { deleteAll } = service;
    service.deleteAll = async (entities) => {
      await new Promise<void>((resolve) => (end = resolve));
      return deleteAll.call(service, entities);
    };
    const [first, second] = table.dataSource!.rows;
    table.selection.select(first);
    const deletion = table.deleteSelection();
    await vi.waitFor(() => expect(end).toBeDefined());
    table.selection.select(second);
    end();
    await deletion;
    expect(service.deleted).toEqual([[1]]);
    expect(table.selection.selected.map(({ currentData }) => currentData.id)).toEqual([2]);
  });

  it.each(['he is asked', 'the open row is saved'])(
    'deletes only what the user was asked about, and not what he ticks while %s',
    async (when) => {
      const { table, service, rows, click, type } = await show();
      const [first, second, third] = table.dataSource!.rows;
      await click(rows()[2]);
      await type('PTM');
      const tick = () => table.selection.toggle(when === 'he is asked' ? second : third);
      table.onBeforeDeleteRows.subscribe(({ detail }) => {
        if (when === 'he is asked') tick();
        detail.success(true);
      });
      const { saveAll } = service;
      service.saveAll = (entities) => {
        if (when !== 'he is asked') tick();
        return saveAll.call(service, entities);
      };
      table.selection.select(first);
      expect(await table.deleteSelection()).toBe(1);
      expect(service.deleted).toEqual([[1]]);
      const left = when === 'he is asked' ? 2 : 3;
      expect(table.selection.selected.map(({ currentData }) => currentData.id)).toEqual([left]);
    },
  );

  it.each(['saves', 'sorts'])(
    'keeps a row that is added while the table %s, and knows that it is not saved',
    async (what) => {
      const { table, service, rows, labels, click, type, stable } = await show();
      await click(rows()[0]);
      await type('OTT');
      let end!: () => void;
      const { saveAll } = service;
      service.saveAll = async (entities) => {
        await new Promise<void>((resolve) => (end = resolve));
        return saveAll.call(service, entities);
      };
      if (what === 'saves') void table.save();
      else await click(header);
      await vi.waitFor(() => expect(end).toBeDefined());
      service.saveAll = saveAll;
      await click(button('BTN_ADD'));
      await type('new');
      expect(table.confirmEditCreate()).toBe(true);
      end();
      await stable();
      await stable();
      expect(labels()).toContain('new');
      expect([table.dirty, service.saved]).toEqual(
        what === 'saves' ? [true, [['OTT']]] : [false, [['OTT'], ['new']]],
      );
    },
  );

  it('leaves no record on the server when a new row is deleted before it was saved', async () => {
    const { service, rows, click, type, labels } = await show();
    await click(button('BTN_ADD'));
    await type('new');
    await click(checkBox(rows()[3]));
    await click(button('BTN_DELETE'));
    expect(service.saved).toEqual([['new']]);
    expect(service.deleted).toEqual([[103]]);
    expect(labels()).toEqual(['OTB', 'GNS', 'PTB']);
  });

  it('has nothing left to save when the service has deleted a row', async () => {
    const { table, rows, click, type, labels } = await show();
    await click(rows()[0]);
    await type('OTT');
    await click(checkBox(rows()[1]));
    await click(button('BTN_DELETE'));
    expect([labels(), table.dirty]).toEqual([['PTB', 'OTT'], false]);
  });

  it('forgets why a deletion or a save was refused once a row can go', async () => {
    const { table, service, rows, click, type } = await show();
    await click(checkBox(rows()[1]));
    service.failure = new Error('refused');
    await click(button('BTN_DELETE'));
    expect(table.error).toBe('Unable to delete row');
    service.failure = undefined;
    await click(button('BTN_DELETE'));
    expect(table.error).toBeNull();

    await click(rows()[0]);
    await type('');
    await expect(table.save()).rejects.toBeDefined();
    vi.spyOn(Alerts, 'askToDropChanges').mockResolvedValue(true);
    await click(button('BTN_UNDO'));
    expect(table.error).toBeNull();
  });

  it('shows the page before when the last one has lost its rows', async () => {
    const { table, service, turnTo, stable } = await show();
    await turnTo(2);
    service.list = [];
    service.total = 40;
    service.publish();
    await stable();
    expect(service.calls.at(-1)?.[0]).toBe(20);
    expect(table.paginator!.pageIndex).toBe(1);
  });

  it('adds a row, gives it the focus, and forgets it without asking the service', async () => {
    const { table, service, element, click } = await show();
    await click(button('BTN_ADD'));
    expect(document.activeElement).toBe(element.querySelector('td.mat-column-label input'));
    expect([table.totalRowCount, table.visibleRowCount, table.dirty]).toEqual([4, 4, true]);
    await click(`td ${button('BTN_DELETE')}`);
    expect([table.totalRowCount, table.visibleRowCount]).toEqual([3, 3]);
    expect(service.deleted).toEqual([]);
  });

  it('keeps the focus in the button of a row that becomes valid once its last field was left', async () => {
    const { element, click, type } = await show();
    await click(button('BTN_ADD'));
    element.querySelector<HTMLElement>(`td ${button('BTN_DELETE')}`)!.focus();
    await type('GTR');
    expect(document.activeElement).toBe(element.querySelector(`td ${button('BTN_ADD')}`));
  });

  it('keeps a row that becomes valid in the moment before its button is pressed', async () => {
    const { table, labels, element, click } = await show();
    await click(button('BTN_ADD'));
    const pressed = element.querySelector(`td ${button('BTN_DELETE')}`)!;
    table.editedRow!.validator!.patchValue({ label: 'FPO' });
    await click(pressed);
    expect(labels()).toContain('FPO');
  });

  it('takes the row that follows an added one for none until something is typed in it', async () => {
    const { table, service, click, type, labels } = await show();
    await click(button('BTN_ADD'));
    await type('one');
    await click(`td ${button('BTN_ADD')}`);
    expect([labels().length, table.invalid]).toEqual([5, false]);
    await table.save();
    expect([service.saved, labels()]).toEqual([[['one']], ['OTB', 'GNS', 'PTB', 'one']]);

    await click(button('BTN_ADD'));
    await type('two');
    await click(`td ${button('BTN_ADD')}`);
    await type('three');
    await table.save();
    expect(service.saved).toEqual([['one'], ['two', 'three']]);
  });

  it('confirms a row whose checks still run once they have ended', async () => {
    const { table, service, rows, click, type } = await show();
    await click(rows()[0]);
    await type('slow');
    expect(await table.save()).toBe(true);
    expect(service.saved).toEqual([['slow']]);
  });

  it('keeps a row open when the user does not want to lose its edits', async () => {
    const { table, rows, click, type, element } = await show((t) => (t.confirmBeforeDelete = true));
    const answer = vi.spyOn(Alerts, 'askToDropChanges').mockResolvedValue(false);
    await click(rows()[0]);
    await type('');
    // As a pressed button has the focus in a browser.
    element.querySelector<HTMLElement>(button('BTN_UNDO'))!.focus();
    await click(button('BTN_UNDO'));
    expect(table.invalid).toBe(true);
    answer.mockResolvedValue(true);
    await click(button('BTN_UNDO'));
    expect(table.invalid).toBe(false);
    expect(rows()[0].textContent).toContain('OTB');
    expect(document.activeElement).toBe(rows()[0]);
  });

  it('deletes no new row unasked in which something was typed', async () => {
    const { rows, click, type } = await show();
    const answer = vi.spyOn(Alerts, 'askToDropChanges').mockResolvedValue(false);
    await click(button('BTN_ADD'));
    await type('OTT');
    await type('');
    await click(button('BTN_DELETE'));
    expect([rows().length, answer.mock.calls.length]).toEqual([4, 1]);
    answer.mockResolvedValue(true);
    await click(button('BTN_DELETE'));
    expect(rows()).toHaveLength(3);
  });

  it.each(['a new', 'a stored'])(
    'deletes %s row that is wrong when it is ticked',
    async (which) => {
      const { table, service, rows, click, type, stable } = await show();
      if (which === 'a new') await click(button('BTN_ADD'));
      else await click(rows()[0]);
      await type('');
      await click(checkBox(rows().at(which === 'a new' ? -1 : 0)!));
      await table.deleteSelection();
      await stable();
      expect([rows().length, service.saved]).toEqual([which === 'a new' ? 3 : 2, []]);
    },
  );

  it('closes a row by Enter on its button, which leaves it the focus', async () => {
    const { table, rows, click, type, element } = await show();
    await click(rows()[0]);
    await type('OTT');
    const tick = element.querySelector<HTMLElement>(button('BTN_VALIDATE'))!;
    const press = (kind: string) =>
      document.activeElement!.dispatchEvent(
        new KeyboardEvent(kind, { key: 'Enter', bubbles: true, cancelable: true }),
      );
    tick.focus();
    // The browser clicks a button as soon as the key goes down, unless somebody prevents it.
    if (press('keydown')) await click(tick);
    expect(document.activeElement).toBe(rows()[0]);
    press('keyup');
    expect(table.editedRow).toBeUndefined();
    press('keydown');
    press('keyup');
    expect(table.editedRow).toBeDefined();
  });

  it('shows what the service publishes, unless rows were edited', async () => {
    const { table, service, rows, labels, click, type, stable } = await show();
    await click(checkBox(rows()[1]));
    // Opened to be read.
    await click(rows()[2]);
    table.confirmEditCreate();
    service.list = service.list.slice(1);
    service.publish();
    await stable();
    expect(labels()).toEqual(['GNS', 'PTB']);
    expect(table.selection.selected).toEqual([table.dataSource!.getRow(0)]);

    await click(rows()[0]);
    await type('GTR');
    table.confirmEditCreate();
    service.publish();
    expect(labels()).toEqual(['GTR', 'PTB']);
    expect(table.dirty).toBe(true);
  });

  it.each([
    { answer: { confirmed: true, save: true }, saved: [['OTT']], filter: 'trawls' },
    { answer: { confirmed: true, save: false }, saved: [], filter: 'trawls' },
    { answer: { confirmed: false, save: false }, saved: [], filter: undefined },
    { answer: 'CANCELLED', saved: [], filter: undefined },
  ])('asks its owner before a filter drops edits: $answer', async ({ answer, saved, filter }) => {
    const { table, service, rows, click, type } = await show();
    const asked: unknown[] = [];
    table.onBeforeSave.subscribe(({ type: name, detail }) => {
      asked.push([name, detail.action, detail.valid]);
      if (typeof answer === 'string') detail.error(answer);
      else detail.success(answer);
    });
    await table.saveBeforeAction('sort');
    expect(asked).toEqual([]);
    await click(rows()[0]);
    await type('OTT');
    await table.setFilter('trawls');
    expect(asked).toEqual([['beforeSave', 'filter', true]]);
    expect(service.saved).toEqual(saved);
    expect(table.filter).toBe(filter);
    expect(service.calls.length).toBe(filter ? 2 : 1);
  });

  it('applies the filter that was chosen last, also while edits are saved for another one', async () => {
    const { table, service, rows, click, type } = await show();
    let answer = (): void => undefined;
    const saveAll = service.saveAll.bind(service);
    service.saveAll = async (gears) => {
      await new Promise<void>((resolve) => (answer = resolve));
      return saveAll(gears);
    };
    await click(rows()[0]);
    await type('OTT');
    const choices = [table.setFilter('t'), table.setFilter('trawls')];
    await vi.waitFor(() => expect(table.dataSource!.saving).toBe(true));
    answer();
    await Promise.all(choices);
    expect([table.filter, service.saved]).toEqual(['trawls', [['OTT']]]);
  });

  it('shows no rows of another filter when a load fails', async () => {
    const { table, service, stable, rows } = await show();
    service.failure = new Error('timeout');
    await table.setFilter('trawls');
    await stable();
    expect(rows()).toHaveLength(0);
    expect(table.totalRowCount).toBe(0);
  });

  it('leaves the way back from a page that could not be read', async () => {
    const { table, service, element, turnTo } = await show();
    service.total = 60;
    await turnTo(1);
    service.failure = new Error('timeout');
    await turnTo(2);
    expect(table.error).toBe('ERROR.LOAD_DATA_ERROR');
    expect(table.dataSource!.rows).toHaveLength(0);
    const paginator = element.querySelector<HTMLElement>('mat-paginator')!;
    expect(paginator.style.visibility).not.toBe('hidden');
  });

  it('tells about a failed load until the next one', async () => {
    const { table, service, element, click } = await show((t) => {
      t.service.failure = new Error('timeout');
    });
    expect(table.error).toBe('ERROR.LOAD_DATA_ERROR');
    expect(table.totalRowCount).toBe(0);
    service.failure = undefined;
    await click(button('BTN_REFRESH'));
    expect(table.error).toBeNull();
    expect(element.querySelectorAll('tr.mat-mdc-row').length).toBe(3);
  });

  it('asks before a refresh drops rows that are not saved, also after a refused save', async () => {
    const { service, rows, labels, click, type, table } = await show();
    const answer = vi.spyOn(Alerts, 'askToDropChanges').mockResolvedValue(false);
    await click(rows()[0]);
    await type('OTT');
    service.failure = new Error('ERROR.FORBIDDEN');
    await expect(table.save()).rejects.toThrow();
    service.failure = undefined;
    await click(button('BTN_REFRESH'));
    expect(labels()).toContain('OTT');
    answer.mockResolvedValue(true);
    await click(button('BTN_REFRESH'));
    expect(labels()).toEqual(['OTB', 'GNS', 'PTB']);
    await click(button('BTN_REFRESH'));
    expect(answer).toHaveBeenCalledTimes(2);
  });

  it('counts a new row once when the service publishes its page again during the save', async () => {
    const { table, service, click, type } = await show();
    const saveAll = service.saveAll.bind(service);
    service.saveAll = async (entities) => {
      const page = service.list;
      const saved = await saveAll(entities);
      Object.assign(service, { list: page, total: 4 }).publish();
      return saved;
    };
    await click(button('BTN_ADD'));
    await type('GTR');
    await table.save();
    expect([table.totalRowCount, table.visibleRowCount]).toEqual([4, 4]);
  });

  it('counts the pages before when the service does not know the total', async () => {
    const { table, service, turnTo } = await show();
    service.total = undefined;
    await turnTo(2);
    expect(table.totalRowCount).toBe(43);
    expect(service.calls.at(-1)!.slice(0, 2)).toEqual([40, 20]);
  });

  it('comes back to the row whose record was opened, once', async () => {
    TestBed.overrideProvider(ActivatedRoute, { useValue: {} });
    vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    const prepare = (table: GearsTable) => (table.inlineEdition = false);
    const left = await show(prepare);
    await left.click(left.rows()[1]);
    left.fixture.destroy();

    const { table, rows, stable } = await show(prepare);
    expect(document.activeElement).toBe(rows()[1]);
    rows()[1].blur();
    table.onRefresh.emit();
    await stable();
    expect(document.activeElement).toBe(document.body);
  });

  it('comes back to the page on which it was left, and begins anew with another filter', async () => {
    TestBed.overrideProvider(ActivatedRoute, { useValue: {} });
    const left = await show((table) => (table.filter = 'trawls'));
    await left.turnTo(2);
    left.fixture.destroy();

    const { table, service, stable } = await show((table) => (table.filter = 'trawls'));
    expect(service.calls.at(-1)!.slice(0, 2)).toEqual([40, 20]);
    expect(table.paginator!.pageIndex).toBe(2);
    table.filter = 'nets';
    await stable();
    expect(service.calls.at(-1)!.slice(0, 2)).toEqual([0, 20]);
  });

  it.each([
    { stored: undefined, shown: ['select', 'id', 'label', 'gearClass', 'actions'] },
    { stored: ['gearClass', 'removed'], shown: ['select', 'id', 'gearClass', 'actions'] },
    { stored: [], shown: ['select', 'id', 'actions'] },
  ])('shows the columns $shown when $stored is stored', async ({ stored, shown }) => {
    pages['displayColumns'] = stored;
    const { table } = await show();
    expect(table.displayedColumns).toEqual(shown);
    table.setShowColumn('gearClass', false);
    expect(table.displayedColumns).toEqual(shown.filter((column) => column !== 'gearClass'));
  });

  it('keeps the columns that the user has chosen', async () => {
    let offered: ColumnItem[] = [];
    modalCtrl.create.mockImplementation(async ({ componentProps }) => {
      offered = componentProps.columns;
      const data = [offered[1], { ...offered[0], visible: false }];
      return { present: async () => undefined, onDidDismiss: async () => ({ data }) };
    });
    const { table, stable, click } = await show();
    await click(button('DISPLAYED_COLUMNS'));
    await stable();
    expect(offered[1]).toEqual({
      name: 'gearClass',
      label: 'COMMON.GEAR_CLASS',
      visible: true,
      canHide: true,
    });
    expect(table.displayedColumns).toEqual(['select', 'id', 'gearClass', 'actions']);
    expect(pages['displayColumns']).toEqual(['gearClass']);
  });

  it('keeps a column in the choice while only the list hides it', async () => {
    modalCtrl.create.mockImplementation(async ({ componentProps }) => ({
      present: async () => undefined,
      onDidDismiss: async () => ({ data: componentProps.columns }),
    }));
    const { table } = await show();
    table.setShowColumn('label', false);
    table.setShowColumn('actions', false);
    await table.openSelectColumnsModal();
    expect(table.displayedColumns).toEqual(['select', 'id', 'gearClass']);
    expect(pages['displayColumns']).toEqual(['label', 'gearClass']);
  });

  it('opens records on their own page, unless its owner opens them', async () => {
    const { table, rows, click, element } = await show((t) => (t.inlineEdition = false));
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    ['keydown', 'keyup'].forEach((type) =>
      rows()[1].dispatchEvent(new KeyboardEvent(type, { key: 'Enter', bubbles: true })),
    );
    expect(navigate.mock.lastCall![0]).toEqual([2]);
    await new Promise((resolve) => setTimeout(resolve));
    expect(table.loading).toBe(false);
    await click(element.querySelector(button('BTN_ADD'))!);
    expect(navigate.mock.lastCall![0]).toEqual(['new']);

    const opened = vi.fn();
    table.onOpenRow.subscribe(opened);
    await click(rows()[2]);
    expect(opened).toHaveBeenCalledWith({ id: 3, row: table.dataSource!.getRow(2) });
    expect(navigate).toHaveBeenCalledTimes(2);
  });

  it('follows the values of a cell in whichever row is edited', async () => {
    const { table, rows, click, type } = await show();
    const [values, changes]: unknown[][] = [[], []];
    table.registerCellValueChanges('label').subscribe((value) => values.push(value));
    table
      .registerCellValueChanges('changes', 'label', false)
      .subscribe((value) => changes.push(value));
    await click(rows()[0]);
    await type('OTT');
    await click(rows()[1]);
    table.dataSource!.getRow(0)!.validator!.patchValue({ label: 'closed' });
    expect(values).toEqual(['OTB', 'OTT', 'GNS']);
    expect(changes).toEqual(['OTT']);
  });

  it('shows that it loads until its source has been idle for a while', async () => {
    const { table } = await show();
    vi.useFakeTimers();
    table.markAsLoading();
    const busy = new Subject<boolean>();
    table.listenDatasource({ $busy: busy } as unknown as typeof table.dataSource);
    const seen: boolean[] = [];
    table.loadingSubject.subscribe((loading) => seen.push(loading));
    busy.next(false);
    vi.advanceTimersByTime(200);
    busy.next(true);
    busy.next(false);
    vi.advanceTimersByTime(249);
    expect(seen).toEqual([true]);
    vi.advanceTimersByTime(1);
    expect(seen).toEqual([true, false]);
  });

  it.each(['/trips/-12/operation/45?tab=1', '/trips/12/operation/new'])(
    'has one settings key for all records of a page, as %s',
    async (address) => {
      const { table } = await show();
      vi.spyOn(TestBed.inject(Location), 'path').mockReturnValue(address);
      expect(table.generateTableId()).toBe('/trips_id/operation_id_app-gears-table');
    },
  );

  it('remembers the sort by the column, also where the service has another name for it', async () => {
    const { table, service, click } = await show();
    vi.spyOn(table, 'sortActive', 'get').mockReturnValue('gear.label');
    await click(header);
    expect(service.calls.at(-1)!.slice(2, 4)).toEqual(['gear.label', 'asc']);
    expect(pages['sortedColumn']).toBe('label:asc');
  });

  it('takes the sort that was stored under another settings key, and the declared one after it', async () => {
    const { table, service, stable, element } = await show((t) => (t.defaultSortBy = 'id'));
    const sortAfter = async (settingsId: string, stored?: string) => {
      pages['sortedColumn'] = stored;
      table.settingsId = settingsId;
      table.onRefresh.emit();
      await stable();
      return service.calls.at(-1)!.slice(2, 4);
    };
    expect(await sortAfter('program A', 'label:desc')).toEqual(['label', 'desc']);
    expect(element.querySelector('th[aria-sort=descending]')!.textContent).toContain('LABEL');
    expect(await sortAfter('program B')).toEqual(['id', 'asc']);
  });

  it('keeps the rules that its owner puts on a row when it opens', async () => {
    const { table, rows, click } = await show();
    table.onStartEditingRow.subscribe(({ validator }) => {
      const { label } = validator!.controls;
      label.addValidators(Validators.maxLength(2));
      label.updateValueAndValidity();
    });
    await click(rows()[0]);
    expect(table.invalid).toBe(true);
    expect(rows()[0].classList).toContain('error');
  });

  it('says in its toolbar which record a refusal is about, and shows its name literally', async () => {
    TestBed.inject(TranslateService).setTranslation('en', { USED: '<b>{{name}}</b> is in use' });
    TestBed.inject(TranslateService).use('en');
    const { service, rows, click, element } = await show();
    service.failure = { code: 7, message: 'USED', messageParams: { name: '<i>OTB</i>' } };
    await click(checkBox(rows()[0]));
    await click(button('BTN_DELETE'));
    expect(element.querySelector('.table-error b')!.textContent).toBe('<i>OTB</i>');
  });

  it('brings a row of a long list up to date when it comes near, and at once when it opens', async () => {
    let move!: (rows: { target: Element; isIntersecting: boolean }[]) => void;
    vi.stubGlobal(
      'IntersectionObserver',
      class {
        observe = vi.fn();
        unobserve = vi.fn();
        disconnect = vi.fn();
        constructor(onMove: typeof move) {
          move = onMove;
        }
      },
    );
    const { table, service, rows, stable, click } = await show(({ service }) => {
      service.list = Array.from({ length: 60 }, (_, index) => gear(index + 1, `G${index}`));
    });
    await vi.waitFor(() => expect(rows()).toHaveLength(60));
    await stable();
    const target = rows()[55];
    move([{ target, isIntersecting: false }]);
    table.selection.select(...table.dataSource!.rows);
    table.markForCheck();
    await stable();
    expect([rows()[3], target].map(({ classList }) => classList.contains('selected'))).toEqual([
      true,
      false,
    ]);
    move([{ target, isIntersecting: true }]);
    await stable();
    expect(target.classList).toContain('selected');

    move([{ target, isIntersecting: false }]);
    await click(target);
    expect(target.querySelector('input:not([type=checkbox])')).not.toBeNull();
    await click(rows()[3]);
    expect(target.querySelector('input:not([type=checkbox])')).toBeNull();

    // Who searches the page finds what the list has by now.
    move([{ target, isIntersecting: false }]);
    service.list.reverse();
    table.onRefresh.emit();
    await stable();
    expect(target.textContent).toContain('G4');
    vi.unstubAllGlobals();
  });

  it('refuses a second data source, and every change while it is read only', async () => {
    const { table } = await show((t) => (t.readOnly = true));
    expect(() => table.setDatasource(table.dataSource!)).toThrow('dataSource already set');
    expect(table.inlineEdition).toBe(false);
    const refusal = { code: ErrorCodes.TABLE_READ_ONLY };
    await expect(table.save()).rejects.toMatchObject(refusal);
    await expect(table.deleteSelection()).rejects.toMatchObject(refusal);
  });
});
