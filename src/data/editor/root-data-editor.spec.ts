/*
 * Opens a small page built on the root record editor and checks how it locks, saves, deletes and
 * follows its program and strategy. A stub service holds the one record, and subjects stand for
 * the programs, their changes and the arrival on the server, so a test decides what reaches the
 * page and when. The page notes what `setProgram` and `setStrategy` receive, and the tests compare
 * these notes with the expected order.
 */
import { Component, inject, Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup } from '@angular/forms';
import { provideRouter } from '@angular/router';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { NEVER, Subject } from 'rxjs';
import { sleep } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { EntitySource, ReferentialRef } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { Peer } from '@core/network/peer';
import { EditorDataService } from '@core/services/data-service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { RootDataEntity } from '@data/model/root-data-entity';
import { Outbox } from '@data/services/outbox';
import { Program } from '@referential/model/program';
import { Strategy } from '@referential/model/strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { AppForm } from '@shared/forms/app-form';
import en from '../../assets/i18n/en.json';
import { AppRootDataEditor } from './root-data-editor';

class Haul extends RootDataEntity {}

/**
 * They share one `updateDate`, so a change counts as newer only where a test gives it a later
 * date.
 */
const program = (id: number, label: string, name?: string) =>
  Program.fromObject({ id, label, name, updateDate: dayjs('2026-03-01') } as EntitySource<Program>);
const reference = (label: string) => ReferentialRef.fromObject({ id: 1, label });

@Injectable()
class HaulService implements EditorDataService<Haul> {
  /**
   * Plays what the server holds: `load` gives it whatever id is asked for. A test alters or
   * replaces it before the page reads it.
   */
  haul = Object.assign(new Haul(), { id: 5, program: reference('SIH') });
  /**
   * Gives back the record it gets. Being a mock, it shows what was saved and can be told to fail
   * once.
   */
  readonly save = vi.fn(async (haul: Haul) => haul);
  async load(): Promise<Haul> {
    return this.haul;
  }
  async delete(): Promise<void> {
    // Not asked for.
  }
  listenChanges() {
    return NEVER;
  }
}

@Component({ template: '' })
class HaulForm extends AppForm<Haul> {
  constructor() {
    super(
      new FormGroup({
        id: new FormControl(),
        program: new FormControl(),
        comments: new FormControl(),
      }),
    );
  }
}

@Component({ template: '' })
class HaulPage extends AppRootDataEditor<Haul> {
  readonly haulForm = TestBed.createComponent(HaulForm).componentInstance;
  readonly programs: (string | undefined)[] = [];
  readonly strategies: (number | undefined)[] = [];

  constructor() {
    // The tests load the page themselves, through `open`. The prefix makes the field `program`
    // look for the text HAUL.PROGRAM.
    super(Haul, inject(HaulService), { autoLoad: false, i18nPrefix: 'HAUL.' });
  }
  get form(): FormGroup {
    return this.haulForm.form;
  }
  protected registerForms(): void {
    this.addChildForm(this.haulForm);
  }
  protected setValue(haul: Haul): void {
    this.haulForm.setValue(haul);
  }
  protected async computeTitle(): Promise<string> {
    return 'Haul';
  }
  protected override getFirstInvalidTabIndex(): number {
    return -1;
  }
  protected override setProgram(program?: Program): void {
    // The name tells two states of the same program apart. The first call, without a program, is
    // noted as undefined.
    this.programs.push(program && `${program.label} ${program.name}`);
    // The base class leaves this to the page; without it, nothing would listen to `changes`.
    this.startListenProgramRemoteChanges(program);
  }
  protected override setStrategy(strategy?: Strategy): void {
    this.strategies.push(strategy?.id);
  }
}

describe('The page of a root record', () => {
  const watched = new Map<string, Subject<Program>>();
  const changes = new Subject<Program>();
  const programs = {
    canUserWrite: () => true,
    watchByLabel: (label: string) => {
      // A new subject for each call: when the one in the map is another than before, the program
      // has been read again.
      watched.set(label, new Subject());
      return watched.get(label);
    },
    listenChanges: () => changes,
    clearCache: vi.fn(async () => undefined),
  };
  const loadByLabel = vi.fn();
  const addToPageHistory = vi.fn();
  const arrivals = new Subject<number>();
  let service: HaulService;

  beforeEach(() => {
    // The mocks declared above outlive a test. Their calls must be forgotten, since the tests look
    // at the first call or count them.
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.spyOn(window, 'scrollTo').mockReturnValue();
    TestBed.configureTestingModule({
      providers: [
        HaulService,
        provideRouter([]),
        provideTranslateService(),
        { provide: Outbox, useValue: { watchArrival: () => arrivals } },
        { provide: ProgramRefService, useValue: programs },
        { provide: StrategyRefService, useValue: { loadByLabel } },
        {
          provide: LocalSettingsService,
          useValue: {
            isOnFieldMode: () => false,
            isUsageMode: () => false,
            addToPageHistory,
            removePageHistory: async () => undefined,
          },
        },
      ],
    });
    service = TestBed.inject(HaulService);
  });

  // Without an id the page holds a new record, and then follows the program chosen in its form.
  async function open(id?: number): Promise<HaulPage> {
    const fixture = TestBed.createComponent(HaulPage);
    await fixture.whenStable();
    await fixture.componentInstance.load(id);
    return fixture.componentInstance;
  }

  it('locks the program of a saved record, and saves it', async () => {
    const page = await open(5);
    expect(page.form.controls['program'].disabled).toBe(true);
    expect(addToPageHistory.mock.calls[0][0]).toMatchObject({ subtitle: 'SIH' });
    page.form.controls['comments'].setValue('Fog');
    page.form.markAsDirty();
    expect(await page.save()).toBe(true);
    // Angular leaves a disabled control out of its group's value, yet the locked program must be
    // in what is saved.
    expect(service.save.mock.calls[0][0]).toMatchObject({
      comments: 'Fog',
      program: { label: 'SIH' },
    });
  });

  it('never opens a validated record, not even after a failure', async () => {
    service.haul.validationDate = dayjs();
    const page = await open(5);
    // Stands for code that opens the page again after a failure. `enable` must return early
    // because of the validation date.
    page.enable();
    expect(page.enabled).toBe(false);
    expect(page.form.disabled).toBe(true);
  });

  it('says that a record was validated while somebody was typing, and keeps what was typed', async () => {
    const page = await open(5);
    page.form.controls['comments'].setValue('Fog');
    page.form.markAsDirty();
    service.save.mockRejectedValueOnce({ code: 520, message: 'LOCKED' });
    // A clone, so that the page keeps the record without a validation date and meets the validated
    // one only by reading again.
    service.haul = Object.assign(service.haul.clone(), { validationDate: dayjs() });
    expect(await page.save()).toBe(false);
    // The lock may come after `save` has answered, so this tries until it holds.
    await vi.waitFor(() => expect(page.enabled).toBe(false));
    expect(page.error).toBe('QUALITY.ERROR.VALIDATED');
    expect(page.form.getRawValue().comments).toBe('Fog');
  });

  it('says that a record without an answer is deleted on the server, too', async () => {
    const ask = vi.spyOn(Alerts, 'askConfirmation').mockResolvedValue(false);
    // A negative id belongs to a record made on the device. With SYNC it has been sent, but has no
    // number of the server yet.
    Object.assign(service.haul, { id: -3, synchronizationStatus: 'SYNC' });
    const page = await open(-3);
    await page.delete();
    expect(ask.mock.calls[0][0]).toBe('CONFIRM.DELETE_FOLLOWING');
  });

  it('goes on with the number of the server when a record made here arrives there', async () => {
    service.haul.id = -3;
    const page = await open(-3);
    // Must be in place before the arrival is told, because the page then reads the record again
    // and finds 12 instead of -3.
    service.haul = Object.assign(service.haul.clone(), { id: 12 });
    arrivals.next(12);
    await vi.waitFor(() => expect(page.data?.id).toBe(12));
    expect(page.enabled).toBe(true);
  });

  it('follows the program chosen, and its changes, but not its repetitions', async () => {
    const page = await open();
    page.form.controls['program'].setValue(reference('SIH'));
    page.form.controls['program'].setValue(reference('OBS'));
    // Too late: choosing OBS has ended the watch of SIH through `switchMap`, so this program must
    // not reach the page.
    watched.get('SIH')!.next(program(1, 'SIH'));
    watched.get('OBS')!.next(program(2, 'OBS', 'At sea'));
    // Another object with the same content. The setter of `program` compares by value and drops
    // it; the new name in the next one passes.
    watched.get('OBS')!.next(program(2, 'OBS', 'At sea'));
    watched.get('OBS')!.next(program(2, 'OBS', 'In port'));
    expect(page.programs).toEqual([undefined, 'OBS At sea', 'OBS In port']);

    const before = watched.get('OBS');
    // Its date equals that of the program shown, not later, so nothing is read again.
    changes.next(program(2, 'OBS'));
    await sleep(1);
    expect(watched.get('OBS')).toBe(before);
    // One day later: the cache is cleared first, then the same label is watched anew. The short
    // sleep lets both steps end.
    changes.next(Object.assign(program(2, 'OBS'), { updateDate: dayjs('2026-03-02') }));
    await sleep(1);
    expect(programs.clearCache).toHaveBeenCalledOnce();
    expect(watched.get('OBS')).not.toBe(before);
  });

  it('gets the program that could not be loaded once a server answers', async () => {
    const page = await open(5);
    // A saved record does not follow the program of its form, so the test gives the label itself.
    page.$programLabel.next('SIH');
    watched.get('SIH')!.error({ code: 5, message: 'LOST' });
    expect(page.error).toBe('LOST');

    const connection = TestBed.inject(ConnectionSequence);
    connection.join('peer', async () => new Peer());
    await connection.connect(undefined, () => true);
    await connection.settled();
    // The retry has called `watchByLabel` again, so the map now holds another subject than the one
    // that failed. Its first program also takes the error away.
    watched.get('SIH')!.next(program(1, 'SIH', 'At sea'));
    expect([page.programs, page.error]).toEqual([[undefined, 'SIH At sea'], null]);
  });

  it('takes the last strategy chosen, of this program, whichever arrives first', async () => {
    const page = await open();
    page.$programLabel.next('SIH');
    // A strategy is looked up by its label and the program's id, so the program must be there
    // first.
    watched.get('SIH')!.next(program(7, 'SIH'));
    loadByLabel.mockImplementation(async (label: string) => {
      // The strategy chosen first answers last, after 20 ms against 1 ms, and must not replace the
      // second.
      await sleep(label === 'slow' ? 20 : 1);
      return Object.assign(new Strategy(), { id: label === 'slow' ? 1 : 2 });
    });
    page.$strategyLabel.next('slow');
    page.$strategyLabel.next('quick');
    // Longer than the slow answer takes, so that it would show in the list if it were let through.
    await sleep(40);
    expect(page.strategies).toEqual([undefined, 2]);
    expect(loadByLabel).toHaveBeenLastCalledWith('quick', { programId: 7 });
  });

  it('lists the fields in error by their names', async () => {
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('en', { ...en, HAUL: { PROGRAM: 'Program' } });
    translate.use('en');
    const page = await open();
    page.program = Program.fromObject({
      id: 1,
      strategies: [{ denormalizedPmfms: [{ id: 12, name: 'Depth <m>', type: 'double' }] }],
    } as EntitySource<Program>);
    // Four ways to a name: `program` has a text under the prefix, 12 is found among the program's
    // strategies, `individualCount` has neither and becomes words, and a path with spaces stays as
    // it is.
    page.setError({
      code: 1,
      message: 'QUALITY.ERROR.INVALID_FORM',
      details: {
        errors: {
          program: { required: true },
          'measurements.12': { min: { min: 0 }, integer: true },
          individualCount: { required: true },
          'Operation #2 - 08:30': { msg: 'add the time of its end' },
        },
      },
    });
    // The error is one piece of markup. The lazy match takes its items one by one, and the escaped
    // &lt;m&gt; shows that a name can't add tags.
    const list = page.error!.match(/<li>.*?<\/li>/g);
    expect(list).toEqual([
      '<li>Program: Value required</li>',
      '<li>Depth &lt;m&gt;: Minimal value: 0, Expected integer value</li>',
      '<li>Individual count: Value required</li>',
      '<li>Operation #2 - 08:30: add the time of its end</li>',
    ]);
  });
});
