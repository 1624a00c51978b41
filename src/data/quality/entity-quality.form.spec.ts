import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular/toast-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { EMPTY, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { EntitySource, ReferentialRef } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ErrorWithContext, UserEventService } from '@core/social/user-event.service';
import { DataErrorCodes } from '@data/model/data-error-codes';
import { RootDataEntity } from '@data/model/root-data-entity';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { EntityQualityForm, QualityEditor } from './entity-quality.form';

class Trip extends RootDataEntity {
  static fromObject(source: EntitySource<Trip>): Trip {
    const trip = new Trip();
    trip.fromObject(source);
    return trip;
  }
}

describe('EntityQualityForm', () => {
  const settings = {
    removePageHistory: vi.fn(async () => true),
    getPropertyAsObject: () => undefined,
  };
  const userEvents = { showToastErrorWithContext: vi.fn(async (_: ErrorWithContext) => undefined) };
  const accounts = { onLogin: EMPTY, isSupervisor: () => true };
  const loadFlags = vi.fn(async () => ({ data: [ReferentialRef.fromObject({ id: 1 })] }));
  const service = {
    control: vi.fn(async (): Promise<object | undefined> => undefined),
    terminate: vi.fn(async (trip: Trip) => trip),
    validate: vi.fn(async (trip: Trip) => trip),
    unvalidate: vi.fn(async (trip: Trip) => trip),
    qualify: vi.fn(async (trip: Trip) => trip),
    canUserWrite: vi.fn(() => true),
    load: vi.fn(),
    executeImport: vi.fn(),
    synchronizeById: vi.fn(),
    synchronize: vi.fn(async (_trip: Trip) => Trip.fromObject({ id: 12 })),
    lastUpdateDate: vi.fn(),
  };

  function open(source: EntitySource<Trip>, dataService: object = service) {
    const shown = new Subject<Trip>();
    const editor = {
      data: Trip.fromObject(source) as Trip | null,
      service: dataService,
      onUpdateView: shown,
      isOnFieldMode: true,
      enabled: true,
      usageMode: 'FIELD' as QualityEditor<Trip>['usageMode'],
      saveAndGetDataIfValid: vi.fn(async () => editor.data ?? undefined),
      updateView: vi.fn(async (trip: Trip | null) => {
        editor.data = trip;
        if (trip) shown.next(trip);
      }),
      showChecked: async (trip: Trip) => editor.updateView(trip),
      setError: vi.fn(),
      scrollToTop: vi.fn(),
      markAsTouched: vi.fn(),
      whileClosed: async <R>(step: () => Promise<R>) => {
        editor.enabled = false;
        return step().finally(() => (editor.enabled = true));
      },
    };
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: AccountService, useValue: accounts },
        { provide: NetworkService, useValue: { offline: false, onNetworkStatusChanges: EMPTY } },
        { provide: LocalSettingsService, useValue: settings },
        { provide: UserEventService, useValue: userEvents },
        { provide: ReferentialRefService, useValue: { loadAll: loadFlags } },
        {
          provide: ToastController,
          useValue: {
            create: async () => ({
              present: async () => undefined,
              onDidDismiss: async () => ({}),
            }),
          },
        },
      ],
    });
    const fixture = TestBed.createComponent(EntityQualityForm<Trip>);
    fixture.componentInstance.editor = editor;
    fixture.detectChanges();
    if (editor.data) shown.next(editor.data);
    return { card: fixture.componentInstance, editor };
  }

  beforeEach(() => {
    vi.clearAllMocks();
    accounts.isSupervisor = () => true;
    service.canUserWrite.mockReturnValue(true);
    vi.spyOn(console, 'error').mockReturnValue();
  });

  const date = '2026-05-01T00:00:00.000Z';
  const controlled = { controlDate: date };
  const validated = { ...controlled, validationDate: date };
  it.each<[string, EntitySource<Trip>, string[]]>([
    ['new', {}, []],
    ['on the device', { id: -1, synchronizationStatus: 'DIRTY' }, ['canControl', 'canTerminate']],
    [
      'complete on the device',
      { id: -1, synchronizationStatus: 'READY_TO_SYNC', ...controlled },
      ['canSynchronize'],
    ],
    ['on the server', { id: 1 }, ['canControl', 'canTerminate']],
    ['complete', { id: 1, ...controlled }, ['canValidate']],
    ['validated', { id: 1, ...validated }, ['canUnvalidate', 'canQualify']],
    [
      'qualified',
      { id: 1, ...validated, qualificationDate: date },
      ['canUnvalidate', 'canUnqualify'],
    ],
    [
      'qualified, and taken back',
      { id: 1, ...validated, qualificationDate: date, qualityFlagId: 0 },
      ['canUnvalidate', 'canQualify'],
    ],
  ])('offers a supervisor what may follow: %s', (_, trip, expected) => {
    const { card } = open(trip);
    const offered = Object.entries(card).filter(([name, is]) => /^can[A-Z]/.test(name) && is);
    expect(offered.map(([name]) => name)).toEqual(expected);
  });

  it('leaves validation to supervisors, and everything to those who may write', () => {
    accounts.isSupervisor = () => false;
    expect(open({ id: 1, ...controlled }).card.canValidate).toBe(false);
    TestBed.resetTestingModule();
    service.canUserWrite.mockReturnValue(false);
    expect(open({ id: 1 }).card.canTerminate).toBe(false);
  });

  it('offers the quality flags once the server answers, though a first answer was lost', async () => {
    loadFlags.mockRejectedValueOnce(new Error('No answer'));
    const { card } = open({ id: 1, ...validated });
    await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
    await TestBed.inject(ConnectionSequence).retryReading();
    await vi.waitFor(() => expect(card.qualityFlags).toHaveLength(1));
  });

  it('completes nothing below a validated record', () => {
    const { card, editor } = open({ id: 1 });
    Object.assign(editor, { isParentValidated: true });
    card.updateView();
    expect([card.canControl, card.canTerminate]).toEqual([false, false]);
  });

  it('asks for what an office needs when the input is not complete', async () => {
    const errors = { returnDateTime: { required: true } };
    service.control.mockResolvedValueOnce(errors);
    const { card, editor } = open({ id: 1 });
    expect(await card.terminate()).toBe(false);
    expect(editor.setError).toHaveBeenCalledWith(expect.objectContaining({ details: { errors } }));
    expect(editor.usageMode).toBe('DESK');
    expect(service.terminate).not.toHaveBeenCalled();
  });

  const ready = { id: -1, synchronizationStatus: 'READY_TO_SYNC' as const, ...controlled };

  it('sends a record once, however often it is asked', async () => {
    const { card, editor } = open(ready);
    await Promise.all([card.synchronize(), card.synchronize()]);
    expect(service.synchronize).toHaveBeenCalledTimes(1);
    expect(editor.data?.id).toBe(12);
    expect(settings.removePageHistory).toHaveBeenCalled();
  });

  it.each([
    ['terminate', { id: 1 }],
    ['validate', { id: 1, ...controlled }],
    ['synchronize', ready],
  ] as const)('lets nobody type what the answer would replace: %s', async (step, trip) => {
    const { card, editor } = open(trip);
    const isOpen: boolean[] = [];
    for (const request of [service.control, service[step]]) {
      request.mockImplementationOnce(async () => {
        isOpen.push(editor.enabled);
        return undefined as never;
      });
    }
    await card[step]();
    expect([...isOpen, editor.enabled]).toEqual([false, false, true]);
  });

  it.each([
    ['offers help', { code: 1, message: 'Refused' }, 1],
    ['leaves it to its user', { code: DataErrorCodes.UP_TO_USER, message: 'Send its visit' }, 0],
  ])('says why a record could not be sent, keeps it, and %s', async (_case, error, offers) => {
    const { card, editor } = open(ready);
    service.synchronize.mockRejectedValueOnce(error);
    await card.synchronize();
    expect(editor.data?.id).toBe(-1);
    expect(editor.setError).toHaveBeenCalledWith(error);
    expect(editor.enabled).toBe(true);
    expect(userEvents.showToastErrorWithContext).toHaveBeenCalledTimes(offers);
  });

  it('sends for help what has become of the record since the message came', async () => {
    service.synchronize.mockRejectedValueOnce({ code: 500, message: 'Failed' });
    await open(ready).card.synchronize();
    service.load.mockResolvedValueOnce({ id: 12 });
    const { context } = userEvents.showToastErrorWithContext.mock.lastCall![0];
    expect(await (context as () => Promise<unknown>)()).toEqual({ id: 12 });
  });
});
