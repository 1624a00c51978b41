import type { Mock } from 'vitest';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { MatTab, MatTabGroup } from '@angular/material/tabs';
import { provideRouter } from '@angular/router';
import { AlertController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AppFormHolder } from '@core/form/app-form-holder';
import { ChildForm } from '@core/form/child-form';
import { GestureEvent } from '@shared/gestures/gestures.directive';
import { AppTabEditor } from './tab-editor';

@Component({
  imports: [MatTab, MatTabGroup],
  template: `
    <mat-tab-group #tabGroup>
      <mat-tab label="General" />
      <mat-tab label="Measures" disabled />
      <mat-tab label="Operations" />
    </mat-tab-group>
  `,
})
class GearEditor extends AppTabEditor {
  readonly isNewData = false;
  readonly load = vi.fn();
  readonly save = vi.fn(async () => true);
  readonly reload = vi.fn();

  constructor() {
    super({ tabCount: 3 });
  }
}

describe('AppTabEditor', () => {
  let editor: GearEditor;
  let answer: string;
  let ask: Mock<() => Promise<object>>;

  beforeEach(() => {
    const alert = { present: vi.fn(), onDidDismiss: async () => ({ role: answer }) };
    ask = vi.fn(async () => alert);
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AlertController, useValue: { create: ask } },
      ],
    });
    const fixture = TestBed.createComponent(GearEditor);
    fixture.detectChanges();
    editor = fixture.componentInstance;
    editor.enable();
  });

  const child = (state: Partial<ChildForm>): ChildForm => ({
    ...AppFormHolder.NULL_FORM,
    enabled: true,
    valid: true,
    ...state,
  });

  it.each([
    {
      case: 'no child',
      children: [],
      state: { valid: true, invalid: false, pending: false, dirty: false },
    },
    {
      case: 'a disabled invalid child',
      children: [child({ enabled: false, valid: false, invalid: true })],
      state: { valid: true, invalid: false },
    },
    {
      case: 'a disabled pending child',
      children: [child({ enabled: false, valid: false, pending: true })],
      state: { pending: true },
    },
    {
      case: 'a child that is still checked',
      children: [child({ valid: false, pending: true })],
      state: { valid: false, invalid: false, pending: true },
    },
  ])('tells how the page stands with $case', ({ children, state }) => {
    editor.addChildForms(children);
    expect(editor).toMatchObject(state);
  });

  it('follows a child that appears later', () => {
    const tables: ChildForm[] = [];
    editor.addChildForm(() => tables[0]);
    expect(editor.dirty).toBe(false);
    tables.push(child({ dirty: true }));
    expect(editor.dirty).toBe(true);
  });

  it.each<{ from: number; type: GestureEvent['type']; pointerType: string; to: number }>([
    { from: 0, type: 'swiperight', pointerType: 'touch', to: 2 },
    { from: 2, type: 'swipeleft', pointerType: 'touch', to: 0 },
    { from: 0, type: 'swipeleft', pointerType: 'touch', to: 2 },
    { from: 0, type: 'swipeleft', pointerType: 'mouse', to: 0 },
  ])('on $type by $pointerType goes from tab $from to $to', ({ from, type, pointerType, to }) => {
    vi.useFakeTimers();
    editor.selectedTabIndex = from;
    editor.onSwipeTab({ type, pointerType, srcEvent: new Event('pointerup') });
    vi.runAllTimers();
    expect(editor.selectedTabIndex).toBe(to);
    vi.useRealTimers();
  });

  it('has the selected tab in sight when tabs that came with the data have pushed it out', () => {
    vi.useFakeTimers();
    editor.selectedTabIndex = 2;
    vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockReturnValue(200);
    vi.spyOn(HTMLElement.prototype, 'offsetLeft', 'get').mockReturnValue(400);
    vi.spyOn(Element.prototype, 'scrollWidth', 'get').mockReturnValue(600);
    editor.markAsLoaded();
    vi.runAllTimers();
    expect(editor.tabGroup!._tabHeader.scrollDistance).toBe(400);
    vi.restoreAllMocks();
    vi.useRealTimers();
  });

  it('selects no tab that does not exist', () => {
    editor.setSelectedTabIndex(7);
    expect(editor.selectedTabIndex).toBe(2);
    editor.setSelectedTabIndex(-1);
    expect(editor.selectedTabIndex).toBe(0);
  });

  it.each([
    { role: 'confirm', goesOn: true, saves: 1 },
    { role: 'abort', goesOn: true, saves: 0 },
    { role: 'cancel', goesOn: false, saves: 0 },
    { role: 'backdrop', goesOn: false, saves: 0 },
  ])('before an action on saved data, $role goes on: $goesOn', async ({ role, goesOn, saves }) => {
    answer = role;
    editor.markAsDirty();
    expect(await editor.saveIfDirtyAndConfirm()).toBe(goesOn);
    expect(editor.save).toHaveBeenCalledTimes(saves);
  });

  it('asks once about changes when two taps lead away from them', async () => {
    answer = 'abort';
    editor.markAsDirty();
    expect(await Promise.all([editor.confirmLeave(), editor.confirmLeave()])).toEqual([true, true]);
    expect(ask).toHaveBeenCalledTimes(1);
  });
});
