import { SelectionModel } from '@angular/cdk/collections';
import { Component, inject, Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { Subject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { Referential, ReferentialRef } from '@core/model/referential';
import { TableDataService } from '@core/services/data-service';
import { AppTable } from '@shared/table/app-table';
import { TableElement } from '@shared/table/table-element';
import { AppSelectEntityModal } from './select-entity.modal';

@Injectable()
class GearService implements TableDataService<Referential> {
  watchAll = vi.fn();
  saveAll = vi.fn();
  deleteAll = vi.fn();
}

@Component({ template: '' })
class SelectGearModal extends AppSelectEntityModal<Referential> {
  constructor() {
    super(Referential, inject(GearService));
  }
  protected async computeTitle(): Promise<string> {
    return 'Gears';
  }
}

describe('AppSelectEntityModal', () => {
  const dismiss = vi.fn(async () => true);
  const row = (id: number, label: string) =>
    ({ currentData: Object.assign(new Referential(), { id, label }) }) as TableElement<Referential>;
  const refreshes = new Subject<string>();

  function open(inputs: Partial<SelectGearModal>): SelectGearModal {
    dismiss.mockClear();
    TestBed.configureTestingModule({
      providers: [
        GearService,
        { provide: ModalController, useValue: { dismiss } },
        { provide: ENVIRONMENT, useValue: { production: true } },
      ],
    });
    const fixture = TestBed.createComponent(SelectGearModal);
    const modal = fixture.componentInstance;
    const table = {
      selection: new SelectionModel(true),
      setDatasource: vi.fn(),
      onRefresh: { emit: (value: string) => refreshes.next(value) },
    };
    Object.assign(modal, { table: table as unknown as AppTable<Referential>, filter: {} }, inputs);
    fixture.detectChanges();
    return modal;
  }

  it('closes with the one row that is opened, as a light reference', async () => {
    const modal = open({});
    await modal.selectRow({ row: row(1, 'OTB') });
    expect(dismiss).toHaveBeenCalledExactlyOnceWith([expect.any(ReferentialRef)]);
  });

  it('gathers rows until it is closed, and stays open without any', async () => {
    const modal = open({ allowMultiple: true });
    expect(await modal.close()).toBe(true);
    await modal.selectRow({ row: row(1, 'OTB') });
    await modal.selectRow({ row: row(2, 'GNS') });
    expect(dismiss).not.toHaveBeenCalled();

    await modal.close();
    expect(dismiss).toHaveBeenCalledExactlyOnceWith([
      expect.objectContaining({ id: 1 }),
      expect.objectContaining({ id: 2 }),
    ]);
  });

  it('loads its first page once the table is ready for it', () => {
    vi.useFakeTimers();
    const asked = vi.fn();
    refreshes.subscribe(asked);
    open({});
    vi.advanceTimersByTime(199);
    expect(asked).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(asked).toHaveBeenCalledExactlyOnceWith('modal');
    vi.useRealTimers();
  });

  it.each([
    { inputs: { table: undefined }, error: 'Missing table child component' },
    { inputs: { filter: undefined }, error: "Missing argument 'filter'" },
  ])('refuses to open: $error', ({ inputs, error }) => {
    expect(() => open(inputs)).toThrow(error);
  });
});
