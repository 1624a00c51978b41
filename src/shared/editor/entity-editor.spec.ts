import { Location } from '@angular/common';
import { Component, inject, Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { MatTab, MatTabChangeEvent, MatTabGroup } from '@angular/material/tabs';
import { RouterTestingHarness } from '@angular/router/testing';
import { AlertController, AlertOptions } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { firstValueFrom, NEVER, Observable, Subject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { sleep } from '@core/functions';
import { Entity, EntitySource } from '@core/model/entity';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { Peer } from '@core/network/peer';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { AppForm } from '@shared/forms/app-form';
import { provideAppRouter } from '@shared/routing/router.providers';
import { confirmUnsavedChanges } from '@shared/routing/unsaved-changes.guard';
import { AppEntityEditor } from './entity-editor';

class Trip extends Entity {
  name?: string;
  /** The page has no control for them. */
  comments?: string;
  program?: string;

  override fromObject(source: EntitySource<Trip>): void {
    super.fromObject(source);
    this.name = source.name;
    this.comments = source.comments;
    this.program = source.program;
  }
}

function trip(id: number, name: string, day = 1): Trip {
  return Object.assign(new Trip(), { id, name, updateDate: dayjs(`2026-03-0${day}`) });
}

/** A server that keeps its trips in memory. */
@Injectable()
class TripService implements EditorDataService<Trip> {
  readonly trips = new Map([[5, trip(5, 'Spring')]]);
  readonly loads: (DataServiceOptions | undefined)[] = [];
  readonly changes = new Subject<Trip>();
  readonly saved: Trip[] = [];
  readonly deleted: Trip[] = [];
  failure?: unknown;
  answered?: () => Promise<unknown>;

  async load(id: number, options?: DataServiceOptions): Promise<Trip | undefined> {
    this.loads.push(options);
    return this.trips.get(id)?.clone();
  }
  async save(data: Trip): Promise<Trip> {
    await this.answered?.();
    if (this.failure) throw this.failure;
    this.saved.push(data);
    const saved = trip(data.id ?? 100 + this.trips.size, data.name!, 2);
    this.trips.set(saved.id!, saved);
    return saved.clone();
  }
  async delete(data: Trip): Promise<void> {
    this.deleted.push(data);
    this.trips.delete(data.id!);
  }
  listenChanges(): Observable<Trip> {
    return this.changes;
  }
}

@Component({
  selector: 'app-trip-form',
  template: '',
})
class TripForm extends AppForm<Trip> {
  constructor() {
    super(
      new FormGroup({
        id: new FormControl(),
        updateDate: new FormControl(),
        name: new FormControl('', Validators.required),
        program: new FormControl(),
      }),
    );
  }
}

@Component({
  imports: [MatTab, MatTabGroup],
  template: `
    <mat-tab-group
      #tabGroup
      [(selectedIndex)]="selectedTabIndex"
      (selectedTabChange)="onTabChange($event)"
    >
      <mat-tab label="Trip" />
      <mat-tab label="Gears" [disabled]="data?.name === 'Without gears'" />
    </mat-tab-group>
  `,
})
class TripPage extends AppEntityEditor<Trip> {
  readonly tripForm = TestBed.createComponent(TripForm).componentInstance;
  override defaultBackHref = '/trips?tab=3';
  onSaved?: () => void | Promise<void>;
  titleComplete = Promise.resolve();

  constructor() {
    super(Trip, inject(TripService), { pathIdAttribute: 'tripId', tabCount: 2 });
  }
  get form(): FormGroup {
    return this.tripForm.form;
  }
  protected registerForms(): void {
    this.addChildForm(this.tripForm);
  }
  protected setValue(data: Trip): void {
    this.tripForm.setValue(data);
  }
  protected canUserWrite(): boolean {
    return true;
  }
  protected async computeTitle({ name }: Trip): Promise<string> {
    await this.titleComplete;
    return name ?? 'New';
  }
  protected override getFirstInvalidTabIndex(): number {
    return this.tripForm.invalid ? 0 : -1;
  }
  protected override async onEntitySaved(): Promise<void> {
    await this.onSaved?.();
  }
  type(name: string): void {
    this.form.patchValue({ name });
    this.form.markAsDirty();
  }
}

@Component({ template: '' })
class OtherPage {}

describe('AppEntityEditor', () => {
  let answer: string | undefined;
  let questions: AlertOptions[];
  let harness: RouterTestingHarness;
  let service: TripService;
  const takeOvers = new Subject<void>();
  const settings = {
    isOnFieldMode: () => false,
    isUsageMode: () => false,
    addToPageHistory: vi.fn(async () => undefined),
    removePageHistory: vi.fn(async () => true),
  };

  beforeEach(() => {
    vi.clearAllMocks();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.spyOn(window, 'scrollTo').mockReturnValue();
    answer = undefined;
    questions = [];
    const alerts = {
      create: async (options: AlertOptions) => {
        questions.push(options);
        return {
          present: async () => undefined,
          onDidDismiss: async () => ({ role: answer }),
        };
      },
    };
    TestBed.configureTestingModule({
      providers: [
        TripService,
        provideTranslateService(),
        provideAppRouter([
          { path: '', pathMatch: 'full', component: OtherPage },
          { path: 'trips', component: OtherPage },
          {
            path: 'trips/:tripId',
            data: { pathIdParam: 'tripId' },
            component: TripPage,
            canDeactivate: [confirmUnsavedChanges],
          },
        ]),
        { provide: ENVIRONMENT, useValue: { listenRemoteChanges: true } },
        { provide: EntitiesStorage, useValue: { onTakeOver: takeOvers } },
        { provide: LocalSettingsService, useValue: settings },
        { provide: AlertController, useValue: alerts },
      ],
    });
    service = TestBed.inject(TripService);
  });

  async function open(url: string): Promise<TripPage> {
    harness = await RouterTestingHarness.create();
    const page = await harness.navigateByUrl(url, TripPage);
    await vi.waitFor(() => expect(page.loading).toBe(false));
    return page;
  }
  const url = () => TestBed.inject(Location).path();

  it('gives a new entity its own address and the next tab, on the same page', async () => {
    const page = await open('/trips/new');
    page.type('Autumn');

    expect(await page.save()).toBe(true);
    expect(url()).toBe('/trips/101?tab=1');
    expect(harness.routeDebugElement?.componentInstance).toBe(page);
    expect(settings.addToPageHistory).toHaveBeenLastCalledWith(
      expect.objectContaining({ path: '/trips/101', title: 'Autumn' }),
      expect.anything(),
    );
  });

  it('shows an empty form to nobody, and a record in the frame in which it is drawn', async () => {
    const page = await open('/trips/5');
    const hides = () => harness.routeNativeElement!.classList.contains('without-record');
    page.unload();
    expect(hides()).toBe(true);
    void page.updateView(trip(5, 'Spring'));
    expect(hides()).toBe(false);
  });

  it('leads nobody back who types elsewhere when its record gets another number', async () => {
    const left = await open('/trips/5');
    await harness.navigateByUrl('/trips/new');
    const page = harness.routeDebugElement!.componentInstance as TripPage;
    await vi.waitFor(() => expect(page.loading).toBe(false));
    page.type('Autumn');
    await left.updateView(trip(101, 'Spring'), { updateRoute: true });
    expect([url(), questions]).toEqual(['/trips/new', []]);
  });

  it('keeps what was typed when the save fails, and shows the answer of the server literally', async () => {
    const page = await open('/trips/5');
    page.type('Winter');
    service.failure = {
      code: 521,
      message: 'ERROR.SAVE',
      details: `<img src="x"> ${'-'.repeat(70)}`,
    };

    expect(await page.save()).toBe(false);
    expect(page).toMatchObject({ dirty: true, enabled: true, submitted: true, saving: false });
    expect(page.form.value.name).toBe('Winter');
    expect(page.error).toContain(
      '>&lt;img src=&quot;x&quot;&gt; ' + '-'.repeat(53) + '...</small>',
    );
    // A concurrent change: a reload of the page must find the server's copy.
    expect(service.loads.at(-1)).toEqual({ fetchPolicy: 'network-only' });
  });

  it('says which record a refusal is about, in the language of the user', async () => {
    const page = await open('/trips/5');
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('fr', {
      USED: '<b>{{name}}</b> est utilisé',
      ERROR: { DENY_DELETION: 'Suppression impossible' },
    });
    translate.use('fr');
    page.setError({ code: 7, message: 'USED', messageParams: { name: '<i>OTB</i>' } });
    expect(page.error).toBe('<b>&lt;i&gt;OTB&lt;/i&gt;</b> est utilisé');
    page.setError({ code: 902, message: 'DELETE_ERROR', serverCode: 522, details: 'in use' });
    expect(page.error).toMatch(/^Suppression impossible<br\/>.*in use/);
    page.setError({ code: 210, message: 'SEND_ERROR', details: 'ERROR.DENY_DELETION' });
    expect(page.error).toMatch(/^SEND_ERROR<br\/>.*Suppression impossible/);
  });

  it('never creates an entity twice, whatever fails once the server has saved it', async () => {
    const page = await open('/trips/new');
    page.type('Autumn');
    page.onSaved = () => {
      throw new Error('Broken hook');
    };
    expect(await page.save()).toBe(true);
    expect(page).toMatchObject({ dirty: false, enabled: true, error: 'Broken hook' });

    page.onSaved = undefined;
    page.type('Winter');
    expect(await page.save()).toBe(true);
    expect([...service.trips.keys()]).toEqual([5, 101]);
    expect(url()).toBe('/trips/101?tab=1');
  });

  it('saves once when it is asked twice while a field is still being checked', async () => {
    const page = await open('/trips/new');
    const checked = new Subject<null>();
    page.form.controls['program'].setAsyncValidators(() => checked);
    page.form.controls['program'].updateValueAndValidity();
    page.type('Autumn');

    const saves = [page.save(), page.save()];
    checked.next(null);
    checked.complete();
    await Promise.all(saves);
    expect(service.saved).toHaveLength(1);
  });

  it('takes the next save while the page still waits for its title', async () => {
    const page = await open('/trips/5');
    page.titleComplete = new Promise(() => undefined);
    page.type('Summer');
    void page.save();
    await vi.waitFor(() => expect(page.enabled).toBe(true));
    page.type('Winter');
    void page.save();
    await vi.waitFor(() => expect(service.trips.get(5)?.name).toBe('Winter'));
  });

  it.each([
    { failure: undefined, asked: 0 },
    { failure: new Error('Refused'), asked: 1 },
  ])('waits for a save under way before it is left: $failure', async ({ failure, asked }) => {
    const page = await open('/trips/new');
    const answered = new Subject<void>();
    service.answered = () => firstValueFrom(answered);
    page.type('Autumn');
    void page.save();
    const left = harness.navigateByUrl('/trips');
    await vi.waitFor(() => expect(answered.observed).toBe(true));
    if (failure) answered.error(failure);
    else answered.next();
    await left;
    expect(questions).toHaveLength(asked);
    expect(url()).toBe(failure ? '/trips/new' : '/trips');
  });

  it('saves what its form does not show, or shows without letting it be changed', async () => {
    Object.assign(service.trips.get(5)!, { comments: 'Windy', program: 'BIO' });
    const page = await open('/trips/5');
    page.form.controls['program'].disable();
    page.type('Winter');

    expect(await page.save()).toBe(true);
    expect(service.saved).toMatchObject([
      { id: 5, name: 'Winter', comments: 'Windy', program: 'BIO' },
    ]);
  });

  it('leaves the tab of the address when it is disabled for this entity', async () => {
    service.trips.set(6, trip(6, 'Without gears'));
    const page = await open('/trips/6?tab=1');
    await vi.waitFor(() => expect(url()).toBe('/trips/6?tab=0'));
    expect(page.selectedTabIndex).toBe(0);
  });

  it('stays on the tab that a refused save has opened, though the address names the other one later', async () => {
    const page = await open('/trips/5');
    page.selectedTabIndex = 1;
    page.onTabChange({ index: 1 } as MatTabChangeEvent);
    page.selectedTabIndex = 0;
    await vi.waitFor(() => expect(url()).toBe('/trips/5?tab=1'));
    expect(page.selectedTabIndex).toBe(0);
  });

  it('saves nothing that is invalid, and shows where', async () => {
    const page = await open('/trips/5?tab=1');
    page.error = 'Refused before';
    page.type('');

    expect(await page.save()).toBe(false);
    expect(page).toMatchObject({
      selectedTabIndex: 0,
      submitted: true,
      enabled: true,
      error: null,
    });
    expect(page.form.get('name')?.touched).toBe(true);
    expect(service.trips.get(5)?.name).toBe('Spring');
  });

  it.each([
    { role: 'confirm', failure: undefined, left: true, kept: 'Winter' },
    { role: 'confirm', failure: new Error('Refused'), left: false, kept: 'Spring' },
    { role: 'abort', failure: undefined, left: true, kept: 'Spring' },
    { role: 'cancel', failure: undefined, left: false, kept: 'Spring' },
    { role: 'backdrop', failure: undefined, left: false, kept: 'Spring' },
  ])('asks before changes are lost: $role, $failure', async ({ role, failure, left, kept }) => {
    const page = await open('/trips/5');
    page.type('Winter');
    answer = role;
    service.failure = failure;

    await harness.navigateByUrl('/trips');
    expect(questions).toHaveLength(1);
    expect(url()).toBe(left ? '/trips' : '/trips/5');
    expect(service.trips.get(5)?.name).toBe(kept);
  });

  it('finds a new entity again that was saved on the way to another page', async () => {
    const page = await open('/trips/new');
    page.type('Autumn');
    answer = 'confirm';
    await harness.navigateByUrl('/trips');
    TestBed.inject(Location).back();
    await vi.waitFor(() => expect(url()).toBe('/trips/101'));
  });

  it('leaves a page once that was left while it was saved to be closed', async () => {
    const page = await open('/trips/5');
    page.type('Autumn');
    let arrive = (): void => undefined;
    service.answered = () => new Promise<void>((resolve) => (arrive = resolve));
    const closing = page.saveAndClose();
    await vi.waitFor(() => expect(page.enabled).toBe(false));
    const leaving = harness.navigateByUrl('/trips');
    await sleep(1);
    arrive();
    await Promise.all([closing, leaving]);
    expect(url()).toBe('/trips');
  });

  it('checks a record as its user sees it, and shows only then what others have changed', async () => {
    const page = await open('/trips/5');
    await vi.waitFor(() => expect(service.changes.observed).toBe(true));
    service.trips.set(5, trip(5, 'Changed', 3));
    const seen = await page.whileClosed(async () => {
      service.changes.next(trip(5, 'Only a part', 3));
      await sleep(20);
      return [page.enabled, page.data?.name];
    });
    expect(seen).toEqual([false, 'Spring']);
    await vi.waitFor(() => expect([page.enabled, page.data?.name]).toEqual([true, 'Changed']));
  });

  it('loads what others have changed, unless the user is changing it', async () => {
    const page = await open('/trips/5?tab=1');
    await vi.waitFor(() => expect(service.changes.observed).toBe(true));
    service.trips.set(5, trip(5, 'Changed', 3));
    service.changes.next(trip(5, 'Old news', 1));
    expect(service.loads).toHaveLength(1);

    service.changes.next(trip(5, 'Only a part', 3));
    await vi.waitFor(() => expect(page.form.value.name).toBe('Changed'));
    expect(service.loads.at(-1)).toEqual({ tripId: '5', fetchPolicy: 'network-only' });
    expect(url()).toBe('/trips/5?tab=1');

    page.type('Mine');
    service.changes.next(trip(5, 'Again', 4));
    expect(service.loads).toHaveLength(2);
  });

  it.each([
    {
      case: 'has no notifications',
      listen: () => {
        throw new Error('Not implemented!');
      },
    },
    { case: 'never answers', listen: () => NEVER },
  ])('works with a service that $case', async ({ listen }) => {
    service.listenChanges = listen;
    const page = await open('/trips/5');
    page.type('Winter');
    expect([page.error, await page.save()]).toEqual([null, true]);
  });

  it('shows that an entity does not exist, and looks for the same one on reload', async () => {
    const page = await open('/trips/6');
    expect(page).toMatchObject({ error: 'ERROR.DATA_NO_FOUND', enabled: false });

    service.trips.set(6, trip(6, 'Found'));
    await page.reload();
    expect(page).toMatchObject({ error: null, enabled: true });
    expect(page.form.value.name).toBe('Found');

    await page.reload();
    expect(service.loads.at(-1)).toEqual({ tripId: '6' });
  });

  it('still checks changes that could not be given up, as the reload has failed', async () => {
    const page = await open('/trips/5');
    page.type('');
    service.trips.clear();
    await page.reloadWithConfirmation(true);
    expect(page).toMatchObject({ error: 'ERROR.DATA_NO_FOUND', enabled: true });
    expect([await page.save(), service.saved]).toEqual([false, []]);
  });

  const connect = async () => {
    const connection = TestBed.inject(ConnectionSequence);
    connection.join('peer', async () => new Peer());
    await connection.connect(undefined, () => true);
  };

  it.each([
    ['a server answers', connect],
    ['the other tab with the offline data is closed', async () => takeOvers.next()],
  ])(
    'loads what could not be loaded when the user asks for it, and once %s',
    async (_, becomeReadable) => {
      const load = vi.spyOn(service, 'load').mockRejectedValueOnce('ERROR.NETWORK_REQUIRED');
      const page = await open('/trips/5?tab=1');
      // The first tab tells why.
      const shown = { error: 'ERROR.NETWORK_REQUIRED', selectedTabIndex: 0 };
      expect(page).toMatchObject({ canReset: true, ...shown });
      load.mockRejectedValueOnce('ERROR.NETWORK_REQUIRED');
      await page.cancel();
      expect(page).toMatchObject({ canReset: true, data: null });

      for (let time = 0; time < 2; time++) await becomeReadable();
      await vi.waitFor(() => expect(page.form.value.name).toBe('Spring'));
      expect(page).toMatchObject({
        canReset: false,
        error: null,
        enabled: true,
        selectedTabIndex: 1,
      });
      // Once it is there, another connection only asks for news.
      const loads = load.mock.calls.filter(([, options]) => !options?.fetchPolicy);
      expect(loads).toHaveLength(3);
    },
  );

  it('leaves the page of a deleted entity without a question about its changes', async () => {
    const page = await open('/trips/5?tab=1');
    page.type('Winter');
    answer = 'confirm';

    await page.delete();
    await vi.waitFor(() => expect(url()).toBe(''));
    expect(service.deleted).toMatchObject([{ id: 5, name: 'Spring' }]);
    expect(settings.removePageHistory).toHaveBeenCalledWith('/trips/5');
    expect(questions).toHaveLength(1);
  });
});
