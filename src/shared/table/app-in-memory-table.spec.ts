import { Component, input, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { Alerts } from '@core/messages/alerts';
import { Referential } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AppInMemoryTable } from './app-in-memory-table';
import { InMemoryEntitiesService } from './in-memory-entities.service';
import { TABLE_IMPORTS } from './table.imports';
import { ValidatorService } from './validator.service';

const level = (id: number | undefined, label: string, comments?: string): Referential =>
  Object.assign(new Referential(), { id, label, comments });

class LevelValidator extends ValidatorService {
  getRowValidator(): FormGroup {
    return new FormGroup({
      id: new FormControl(null),
      label: new FormControl(null, Validators.required),
    });
  }
}

@Component({
  selector: 'app-levels-table',
  template: `<app-table-view [table]="this"
    ><ng-template appColumn="label" let-row>{{
      row.currentData.label
    }}</ng-template></app-table-view
  >`,
  imports: [TABLE_IMPORTS],
})
class LevelsTable extends AppInMemoryTable<Referential> {
  constructor() {
    const service = new InMemoryEntitiesService<Referential>(Referential, {
      onSave: (levels) => levels.map((level) => level.clone()),
    });
    super(['label'], Referential, service, new LevelValidator(), { suppressErrors: true });
    this.inlineEdition = true;
  }
}

@Component({
  template: `<app-levels-table [value]="levels()" />`,
  imports: [LevelsTable],
})
class LevelsEditor {
  readonly levels = input<Referential[]>();
  readonly table = viewChild.required(LevelsTable);
}

describe('AppInMemoryTable', () => {
  async function show(levels: Referential[]) {
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: {} },
        { provide: LocalSettingsService, useValue: { getPageSettings: () => undefined } },
      ],
    });
    const fixture = TestBed.createComponent(LevelsEditor);
    fixture.componentRef.setInput('levels', levels);
    await fixture.whenStable();
    const table = fixture.componentInstance.table();
    table.markAsLoaded();
    const labels = () =>
      [...fixture.nativeElement.querySelectorAll('td')].map((cell) => cell.textContent.trim());
    const edit = (index: number, label: string) => {
      const row = table.dataSource!.rows[index];
      table.onEditRow(undefined, row);
      row.validator!.patchValue({ label });
      row.validator!.markAsDirty();
    };
    return { fixture, table, labels, edit };
  }

  it('shows the list of its owner, and gives it back with the edits', async () => {
    const { table, edit, labels, fixture } = await show([level(1, 'a', 'rare'), level(2, 'b')]);
    expect(labels()).toEqual(['a', 'b']);
    edit(0, 'A');
    await table.save();
    await fixture.whenStable();
    expect(labels()).toEqual(['A', 'b']);
    expect(table.value).toEqual([level(1, 'A', 'rare'), level(2, 'b')]);
  });

  it('stays changed until its owner writes the list, also after a sort', async () => {
    const { table, edit } = await show([level(1, 'a')]);
    edit(0, 'A');
    await table.saveBeforeAction('sort');
    table.onRefresh.emit();
    expect(table.dirty).toBe(true);
    table.value = [level(1, 'A')];
    expect(table.dirty).toBe(false);
  });

  it('drops the edits when its owner takes them back', async () => {
    const { table, edit, labels, fixture } = await show([level(1, 'a')]);
    edit(0, 'A');
    table.confirmEditCreate();
    table.value = [level(1, 'a')];
    await fixture.whenStable();
    expect(labels()).toEqual(['a']);
    expect(table.dirty).toBe(false);

    // Nobody shows the rows for a while, as in a closed tab.
    edit(0, 'A');
    table.dataSource!.disconnect();
    table.setValue([level(1, 'a')], { emitEvent: false });
    await table.save();
    expect(table.value).toEqual([level(1, 'a')]);
  });

  it('deletes one of several new records', async () => {
    const { table } = await show(['a', 'b', 'c'].map((label) => level(undefined, label)));
    table.markAsLoaded();
    table.selection.select(table.dataSource!.rows[1]);
    expect(await table.deleteSelection()).toBe(1);
    expect(table.value!.map(({ label }) => label)).toEqual(['a', 'c']);
    expect(table.totalRowCount).toBe(2);
    await table.save();
    table.markAsLoaded();
    table.selection.select(table.dataSource!.rows[0]);
    await table.deleteSelection();
    expect(table.value!.map(({ label }) => label)).toEqual(['c']);
  });

  it('lets its owner wait with a save while rows are being deleted', async () => {
    const { table, edit } = await show([level(1, 'a'), level(2, 'b')]);
    let answer = (_isConfirmed: boolean): void => undefined;
    const question = new Promise<boolean>((resolve) => (answer = resolve));
    vi.spyOn(Alerts, 'askActionConfirmation').mockReturnValue(question);
    table.confirmBeforeDelete = true;
    edit(0, 'A');
    table.selection.select(table.dataSource!.rows[1]);
    const deletion = table.deleteSelection();
    expect(table.pending).toBe(true);
    answer(true);
    await deletion;
    expect(table.pending).toBe(false);
    expect(table.value).toEqual([level(1, 'A')]);
  });
});
