/*
 * Checks how the reference dialog builds its filter and what it returns, with stubs in place of
 * the services. open() creates the dialog and runs its initialisation at once, so errors from
 * there reach the caller. The first test follows a record from the stubbed list to the closing
 * call, the second leaves out the kind of records.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { ReferentialRef } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import {
  ReferentialRefFilter,
  ReferentialRefService,
} from '@referential/services/referential-ref.service';
import { SelectReferentialModal } from './select-referential.modal';

describe('SelectReferentialModal', () => {
  const gear = ReferentialRef.fromObject({ id: 1, label: 'OTB', name: 'Trawl', statusId: 1 });
  // Emits its single record as soon as it is subscribed to, and keeps the arguments of each call
  // for the test.
  const watchAll = vi.fn((..._args: unknown[]) => of({ data: [gear], total: 1 }));
  const dismiss = vi.fn(async () => true);

  function open(filter: ReferentialRefFilter, entityName?: string) {
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: LocalSettingsService, useValue: { getPageSettings: () => undefined } },
        { provide: ModalController, useValue: { dismiss } },
        { provide: PlatformService, useValue: {} },
        { provide: ReferentialRefService, useValue: { watchAll } },
      ],
    });
    const fixture = TestBed.createComponent(SelectReferentialModal);
    // Has to come before detectChanges(), which runs ngOnInit() and so reads both values.
    Object.assign(fixture.componentInstance, { filter, entityName });
    fixture.detectChanges();
    return fixture;
  }

  it('closes with the record that is clicked, and leaves the filter of its host alone', async () => {
    const filter = { levelId: 12 };
    const fixture = open(filter, 'Gear');
    await vi.waitFor(() => expect(watchAll).toHaveBeenCalled());
    // The row can be clicked once loading has ended and the view has settled.
    await vi.waitFor(() => expect(fixture.componentInstance.loading).toBe(false));
    await fixture.whenStable();
    // The first five arguments are the page, the order and the merged filter; the options after
    // them are left out.
    expect(watchAll.mock.lastCall?.slice(0, 5)).toEqual([
      0,
      20,
      'id',
      'asc',
      { levelId: 12, entityName: 'Gear' },
    ]);
    // The name went into a copy, not into the object that was passed in.
    expect(filter).toEqual({ levelId: 12 });
    fixture.nativeElement.querySelector('tr.mat-mdc-row').click();
    await vi.waitFor(() => expect(dismiss).toHaveBeenCalledWith([gear]));
  });

  it('asks its host for the kind of records', () => {
    // An empty filter is still a filter, so the check in ngOnInit() applies and throws during
    // open().
    expect(() => open({})).toThrow('Missing entityName');
  });
});
