/*
 * Checks how a ListForm keeps its items and its selection in step. createForm gives a form holding
 * A, B and C, and each test calls the form's methods directly, then compares value, selection or
 * what selectionChanges has emitted.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ListForm } from './list.form';

type Item = { id: number; label: string };
const [A, B, C]: Item[] = ['A', 'B', 'C'].map((label, id) => ({ id: id + 1, label }));
const click = (key?: string) => new MouseEvent('click', key ? { [key]: true } : {});

/**
 * The options and equals are set before ngOnInit, in the order in which a template would bind
 * them.
 */
function createForm(allowMultipleSelection = true): ListForm<Item> {
  vi.spyOn(console, 'warn').mockReturnValue();
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: LocalSettingsService, useValue: {} }],
  });
  const form = TestBed.createComponent<ListForm<Item>>(ListForm).componentInstance;
  form.options = { allowMultipleSelection };
  form.equals = (a, b) => a.id === b.id;
  form.ngOnInit();
  form.value = [A, B, C];
  form.enable();
  return form;
}

it.each([
  ['several', true, [A], [C], [C]],
  ['several', true, [A], [C, 'ctrlKey'], [A, C]],
  ['several on a Mac', true, [A], [C, 'metaKey'], [A, C]],
  ['several', true, [A, C], [A], [A]],
  ['several', true, [A], [A], []],
  ['one', false, [A], [C, 'ctrlKey'], [C]],
  ['one', false, [A], [A, 'ctrlKey'], []],
] as const)('selects among %s as lists do', (_, multiple, before, [item, key], after) => {
  const form = createForm(multiple);
  // Nobody listens to selectionChanges yet, so this click must select nothing. The subscription
  // below is what makes clicks count.
  form.onItemClick(click(), item);
  expect(form.hasSelection()).toBe(false);
  form.selectionChanges.subscribe(() => undefined);
  form.selection.setSelection(...before);
  form.onItemClick(click(key), item);
  expect(form.selection.selected).toEqual(after);
});

it('updates an equal item and selects what is in the list, not what it replaced', () => {
  const form = createForm();
  form.selection.select(B);
  const renamed = { ...B, label: 'Bass' };
  // Equal by the id 2, but another object: the array takes it in place of B, and B, no longer in
  // the value, leaves the selection.
  form.add(renamed);
  expect(form.value).toEqual([A, renamed, C]);
  expect(form.selection.selected).toEqual([renamed]);
  expect(form.dirty).toBe(true);
});

it('tells that a selected item was removed', async () => {
  const form = createForm();
  const selections: Item[][] = [];
  form.selectionChanges.subscribe((items) => selections.push(items));
  form.selection.select(A, B);
  // C isn't selected, so its removal emits nothing. That of B gives the single emission [A], which
  // arrives later because the emitter is asynchronous.
  form.removeAt(2);
  form.removeAt(1);
  expect(form.value).toEqual([A]);
  await vi.waitFor(() => expect(selections).toEqual([[A]]));
});
