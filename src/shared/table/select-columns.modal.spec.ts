/*
 * Renders the column chooser with a stub in place of `ModalController`, so that the argument of
 * `dismiss` shows what a caller would get back.
 */
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { TableSelectColumnsModal } from './select-columns.modal';
import { ColumnItem } from './table-columns';

describe('TableSelectColumnsModal', () => {
  const dismiss = vi.fn();

  async function show(inputs: { columns: ColumnItem[]; canHideColumns?: boolean }) {
    TestBed.configureTestingModule({
      providers: [provideTranslateService(), { provide: ModalController, useValue: { dismiss } }],
    });
    const fixture = TestBed.createComponent(TableSelectColumnsModal);
    // Must come before the first change detection, because `ngOnInit` fills in `visible` and
    // `canHide` from these inputs.
    Object.assign(fixture.componentInstance, inputs);
    await fixture.whenStable();
    const toggles = () => fixture.nativeElement.querySelectorAll('ion-toggle');
    return { modal: fixture.componentInstance, toggles };
  }

  // Built anew for each test, since the modal changes both the list and its items in place.
  const columns = (): ColumnItem[] => [
    { name: 'vessel', label: 'VESSEL', visible: true, canHide: false },
    { name: 'port', label: 'PORT', visible: false },
    { name: 'comments', label: 'COMMENTS', visible: true },
  ];

  it('gives the columns back as they were switched and moved', async () => {
    const { modal, toggles } = await show({ columns: columns() });
    // Three columns but two toggles: "vessel" has `canHide: false`. The first toggle is therefore
    // that of "port".
    expect(toggles().length).toBe(2);
    toggles()[0].dispatchEvent(new CustomEvent('ionChange'));
    const complete = vi.fn();
    // Takes "comments" from place 2 and puts it at place 0; the other two move down by one.
    modal.onRenderItems({ detail: { from: 2, to: 0, complete } });
    expect(complete).toHaveBeenCalled();
    await modal.close();
    expect(
      dismiss.mock.lastCall![0].map(({ name, visible }: ColumnItem) => [name, visible]),
    ).toEqual([
      ['comments', true],
      ['vessel', true],
      ['port', true],
    ]);
    await modal.cancel();
    // No argument at all, which tells a cancelled choice from a list given back.
    expect(dismiss.mock.lastCall).toEqual([]);
  });

  it('shows every column where none may be hidden', async () => {
    const { modal, toggles } = await show({ columns: columns(), canHideColumns: false });
    expect(toggles().length).toBe(0);
    expect(modal.columns.every(({ visible }) => visible)).toBe(true);
  });
});
