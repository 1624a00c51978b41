import {
  ChangeDetectionStrategy,
  Component,
  inject,
  Injector,
  runInInjectionContext,
  Type,
} from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp } from '@ionic/angular/ion-app';
import { debounceTime, filter, firstValueFrom, lastValueFrom, Observable, switchMap } from 'rxjs';
import { APP_COURIERS } from '@app/app-couriers';
import { AccountService, AuthData } from '@core/account/account.service';
import { provideCore } from '@core/core.providers';
import { LoadResult } from '@core/functions';
import { EntitySource } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { StorageService } from '@core/storage/storage.service';
import { Outbox } from '@data/services/outbox';
import { Waiting } from '@data/services/outbox-waiting';
import { DeviceTrash } from '@data/services/device-trash';
import { FORM_PATIENCE_MS } from '@data/services/form-patience';
import { COURIER_LOADERS } from '@data/services/outbox-couriers';
import { OutboxSchedule } from '@data/services/outbox-schedule';
import { Saved } from '@data/services/outbox-waiting';
import { refusalOf } from '@data/services/refusal';
import { BUSY_MS } from '@data/services/sending-journal';
import { DeviceRecordsSender } from '@data/table/device-records-sender';
import { environment } from '@environments/environment';
import { provideAppRouter } from '@shared/routing/router.providers';
import { provideShared } from '@shared/shared.providers';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { LandingService } from '@trip/services/landing.service';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { OperationService } from '@trip/services/operation.service';
import { TripService } from '@trip/services/trip.service';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { FragileStorage } from './fragile-storage';
import { Kind, NewRecord, wordsOf } from './steps';

/** What a page does with its record, whatever the type. */
interface Form {
  id?: number;
  comments?: string | null;
  clone(): Form;
}

interface Records {
  load(id: number, options?: object): Promise<Form | undefined>;
  save(record: Form, options?: object): Promise<Form>;
  delete(record: Form): Promise<unknown>;
  listenChanges(id: number): Observable<Form | undefined>;
}

/** A row of a list. */
export interface Shown {
  kind: Kind;
  comments?: string | null;
}

/** A record in the trash of the device, with all that lies beneath it. */
export interface Trashed {
  words: string[];
  gaveWay: boolean;
}

/** What became of all there was to send. */
export interface Sent {
  /** What is on the device still. */
  left: string[];
  /** Words of the server that its user has seen, and replaced. */
  replaced: string[];
  /** The comments of what its user has sent as complete. */
  complete: string[];
  /** What has arrived is still to be completed. */
  isCompleting: boolean;
}

interface Page {
  service: Type<unknown>;
  loading?: object;
  saving?: object;
  create(record: NewRecord, parent?: Form): Form;
}

const PORT = { id: 17, label: 'FRGVC', entityName: 'Location' };
const PARTS = { withLanding: true, withOperationGroup: true };
const MEASURED = { measurementValues: { 2: '12.5' } };
const MEASUREMENTS = { measurements: [{ pmfmId: 2, rankOrder: 1, numericalValue: 12.5 }] };
const SAMPLES = [
  { label: '#1', rankOrder: 1, ...MEASURED, children: [{ label: '#1.1', rankOrder: 1 }] },
];

const newTrip = ({ title, start, vesselId }: NewRecord, others: object) =>
  Trip.fromObject({
    comments: title,
    vesselSnapshot: { id: vesselId },
    departureDateTime: start,
    departureLocation: PORT,
    returnDateTime: start,
    returnLocation: PORT,
    ...others,
  } as unknown as EntitySource<Trip>);

const PAGES: Record<Kind, Page> = {
  trip: {
    service: TripService,
    create: (record) =>
      newTrip(record, {
        program: { id: 1, label: 'SEA-OBS' },
        gears: [1, 2].map((rankOrder) => ({
          ...{ rankOrder, gear: { id: 1, label: 'OTB' } },
          ...MEASURED,
        })),
        ...MEASUREMENTS,
      }),
  },
  operation: {
    service: OperationService,
    create: ({ title, start }, trip) =>
      Operation.fromObject({
        comments: title,
        tripId: trip!.id,
        startDateTime: start,
        endDateTime: start,
        physicalGear: (trip as Trip).gears![0],
        metier: { id: 1, entityName: 'Metier' },
        catchBatch: {
          label: 'CATCH_BATCH',
          rankOrder: 1,
          children: [{ label: 'SORTING_BATCH#1', rankOrder: 1, individualCount: 7, ...MEASURED }],
        },
        samples: SAMPLES,
        ...MEASUREMENTS,
      } as unknown as EntitySource<Operation>),
  },
  visit: {
    service: ObservedLocationService,
    create: ({ title, start }) =>
      ObservedLocation.fromObject({
        comments: title,
        program: { id: 3, label: 'AUCTION' },
        location: PORT,
        startDateTime: start,
        ...MEASURED,
      } as unknown as EntitySource<ObservedLocation>),
  },
  landing: {
    service: LandingService,
    create: ({ title, vesselId }, visit) => {
      const { program, startDateTime: dateTime, location } = visit as ObservedLocation;
      return Landing.fromObject({
        comments: title,
        observedLocationId: visit!.id,
        vesselSnapshot: { id: vesselId },
        samples: SAMPLES,
        ...MEASURED,
        ...{ program, dateTime, location },
      } as unknown as EntitySource<Landing>);
    },
  },
  'landed trip': {
    service: TripService,
    loading: { isLandedTrip: true },
    saving: PARTS,
    create: (record, visit) =>
      newTrip(record, {
        program: (visit as ObservedLocation).program,
        observedLocationId: visit!.id,
        landing: { id: record.landingId, rankOrderOnVessel: 1 },
        // What is above it has to be sent first.
        synchronizationStatus: visit!.id! < 0 || (record.landingId ?? 0) < 0 ? 'DIRTY' : undefined,
        operationGroups: [
          {
            rankOrderOnPeriod: 1,
            metier: { id: 1, entityName: 'Metier' },
            products: [{ rankOrder: 1, taxonGroup: { id: 1, label: 'ANE' }, weight: 7 }],
          },
        ],
      }),
  },
  vessel: {
    service: VesselService,
    create: ({ title, start }) =>
      Vessel.fromObject({
        comments: title,
        vesselType: { id: 1 },
        features: { name: title, exteriorMarking: title, startDate: start, basePortLocation: PORT },
      } as unknown as EntitySource<Vessel>),
  },
};

/** Where the device keeps them. */
const STORES: Record<Kind, string> = {
  vessel: 'VesselVO',
  visit: 'ObservedLocationVO',
  landing: 'LandingVO',
  trip: 'TripVO',
  'landed trip': 'TripVO',
  operation: 'OperationVO',
};
/** What is sent from the lists of the device, in this order. */
const SENT_BY_USER: Kind[] = ['vessel', 'visit', 'trip'];

/** The services at work for a user who needs no pages: `window.device`. */
@Component({
  selector: 'app-root',
  imports: [IonApp],
  template: `<ion-app />`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DeviceComponent {
  private readonly injector = inject(Injector);
  private readonly platform = inject(PlatformService);
  private readonly accounts = inject(AccountService);
  private readonly entities = inject(EntitiesStorage);
  private readonly outbox = inject(Outbox);
  private readonly trash = inject(DeviceTrash);
  private readonly storage = inject(StorageService) as FragileStorage;
  /** The pages that are open. */
  private readonly forms = new Map<string, Form>();
  /** Those into which somebody is typing. */
  private readonly typed = new Set<string>();

  constructor() {
    Object.assign(window, { device: this });
  }

  async start(auth: AuthData): Promise<void> {
    await this.platform.start();
    await this.accounts.restored();
    if (!this.accounts.isLogin()) await this.accounts.login(auth);
    this.injector.get(OutboxSchedule).start();
    await this.injector.get(ConnectionSequence).settled();
  }

  /** Takes along what work without network needs. */
  async prepare(): Promise<void> {
    for (const service of [TripService, ObservedLocationService]) {
      await lastValueFrom(this.injector.get<TripService>(service as never).executeImport());
    }
    await this.injector.get(LocalSettingsService).persistLocally(true);
  }

  async create(record: NewRecord): Promise<void> {
    const { kind, parentKind, parentId, title } = record;
    const parent = parentKind && (await this.load(parentKind, parentId!));
    this.forms.set(title, PAGES[kind].create(record, parent));
  }

  /** The page shows what others save, as long as nobody types there. */
  async open(kind: Kind, title: string, id: number): Promise<void> {
    this.forms.set(title, await this.load(kind, id));
    this.typed.delete(title);
    if (id < 0) return;
    this.records(kind)
      .listenChanges(id)
      .pipe(
        filter((change) => !!change && !this.typed.has(title)),
        switchMap(() => this.load(kind, id)),
        filter(() => !this.typed.has(title)),
      )
      .subscribe({
        next: (latest) => this.forms.set(title, latest),
        error: (error) => console.warn('Stopped listening', error),
      });
  }

  /** Types into the page that is still open, or opens it anew. */
  async change(kind: Kind, title: string, id: number, word: string, anew: boolean): Promise<void> {
    if (anew || !this.forms.has(title)) await this.open(kind, title, id);
    this.typed.add(title);
    const form = this.forms.get(title)!;
    form.comments = `${form.comments} ${word}`;
  }

  /** Gives the number that the record has now. */
  async save(kind: Kind, title: string): Promise<number> {
    // Each try begins with what the form holds, and a failed one leaves that as it was.
    const form = this.forms.get(title)!;
    const saved = await this.records(kind).save(form.clone(), { ...PAGES[kind].saving, form });
    this.forms.set(title, saved);
    this.typed.delete(title);
    return saved.id!;
  }

  async delete(kind: Kind, id: number): Promise<void> {
    await this.records(kind).delete(await this.load(kind, id));
  }

  async validate(kind: Kind, id: number): Promise<void> {
    const service = this.records(kind) as unknown as TripService;
    await service.validate(await service.terminate((await this.load(kind, id)) as Trip));
  }

  /** The number of a record that is in a list of the device. */
  async find(kind: Kind, title: string): Promise<number | undefined> {
    const records = await this.read(STORES[kind]);
    return records.find(({ comments }) => wordsOf(comments).includes(title))?.id;
  }

  /** One, or several that are selected in a list. */
  async send(kind: Kind, ids: number[]): Promise<void> {
    const service = this.records(kind) as unknown as TripService;
    const sender = runInInjectionContext(this.injector, () => new DeviceRecordsSender(service));
    await sender.synchronize(ids);
  }

  /** Selects all that its lists of trips and visits have on the device. Gives their comments. */
  async sendLists(): Promise<string[]> {
    const complete: string[] = [];
    for (const kind of SENT_BY_USER) {
      const records = await this.read(STORES[kind]);
      complete.push(...records.map(({ comments }) => comments ?? ''));
      if (records.length)
        await this.send(
          kind,
          records.map(({ id }) => id!),
        );
    }
    return complete;
  }

  /** Until the application ends. */
  fill(): void {
    this.storage.isFull = true;
  }

  endAfterWrite(count: number): void {
    this.storage.writesLeft = count;
  }

  /** What its lists show of a day, with what lies beneath each row. */
  async list(day: string): Promise<Shown[]> {
    const period = { startDate: day, endDate: day };
    const rowsOf = async <T extends Form>(kind: Kind, list: Observable<LoadResult<T>>) =>
      // What was on screen before comes first.
      (await firstValueFrom(list.pipe(debounceTime(100)))).data.map(({ id, comments }) => ({
        ...{ kind, id, comments },
      }));
    const options = { fetchPolicy: 'network-only' } as const;
    const roots = [0, 100, null, null, period, options] as const;
    const [trips, visits] = await Promise.all([
      rowsOf('trip', this.injector.get(TripService).watchAll(...roots)),
      rowsOf('visit', this.injector.get(ObservedLocationService).watchAll(...roots)),
    ]);
    const operations = this.injector.get(OperationService);
    const landings = this.injector.get(LandingService);
    const beneath = await Promise.all([
      ...trips.map(({ id }) =>
        rowsOf('operation', operations.watchAllByTrip({ tripId: id }, options)),
      ),
      ...visits.map(({ id }) =>
        rowsOf('landing', landings.watchAllByObservedLocation({ observedLocationId: id }, options)),
      ),
    ]);
    return [...trips, ...visits, ...beneath.flat()];
  }

  /** What waits is on its way, or has arrived. */
  settle(): Promise<void> {
    return this.outbox.sendAll();
  }

  /**
   * Answers truly what only a person can, at once, as people do: nobody puts two texts together first. Gives the words of
   * the server that its user has seen, and replaced by the own ones.
   * @param givesWay or takes the server's
   */
  private async judge(entry: Waiting<Form>, givesWay: boolean): Promise<string[]> {
    const { type, record, alike, error } = entry;
    if (alike) {
      const [title] = wordsOf(record.comments);
      const same = alike.find(({ comments }) => wordsOf(comments).includes(title));
      await (same ? this.outbox.isSame(entry, same) : this.outbox.isAnother(entry));
    } else if (error && refusalOf(error) === 'changed' && record.id >= 0) {
      if (givesWay) await this.outbox.delete(type, record.id, true);
      else return this.sendMine(entry);
    }
    return [];
  }

  private async sendMine(entry: Waiting<Form>): Promise<string[]> {
    const theirs = (await this.outbox.readStored(entry)) as Saved<Form> | undefined;
    if (!theirs) return [];
    await this.outbox.replace(entry, theirs);
    const mine = wordsOf(entry.record.comments);
    return wordsOf(theirs.comments).filter((word) => !mine.includes(word));
  }

  /** Sends all there is, as its user does in the end, and tells what is on the device still. */
  async sendAll(givesWay: boolean): Promise<Sent> {
    await this.outbox.sendAll();
    const replaced: string[] = [];
    for (const entry of await this.readWaiting())
      replaced.push(...(await this.judge(entry, givesWay)));
    const complete = await this.sendLists();
    await this.outbox.sendAll();
    const waiting = (await this.readWaiting()).map(({ type, record, alike, error, deleted }) => {
      const reason = alike ? 'looks alike' : (error?.serverCode ?? error?.message ?? '');
      return `${type} ${record.comments} waits: ${deleted ? 'deleted' : reason}`;
    });
    const stores = [...new Set(Object.values(STORES))];
    const stored = await Promise.all(
      stores.map(async (type) =>
        (await this.read(type)).map(({ comments }) => `${type} ${comments}`),
      ),
    );
    const left = [...waiting, ...stored.flat()];
    return { left, replaced, complete, isCompleting: await this.isCompleting() };
  }

  /** What its user has sent as complete has arrived, and is not complete there yet. */
  async isCompleting(): Promise<boolean> {
    return !!(await this.readWaiting(({ sent, toComplete }) => !!sent && !!toComplete)).length;
  }

  async findTrashed(): Promise<Trashed[]> {
    const trashed = await firstValueFrom(this.trash.watch());
    return trashed.map(({ record, note }) => ({
      words: JSON.stringify(record).match(/\w+/g) ?? [],
      gaveWay: !!note.gaveWay,
    }));
  }

  private async load(kind: Kind, id: number): Promise<Form> {
    const record = await this.records(kind).load(id, { ...PAGES[kind].loading });
    if (!record) throw new Error(`No ${kind} ${id}`);
    return record;
  }

  private records(kind: Kind): Records {
    return this.injector.get(PAGES[kind].service) as Records;
  }

  /** Also what was deleted here, as long as the server may have it. */
  private async readWaiting(
    filter = ({ sent }: Waiting<Form>): boolean => !sent,
  ): Promise<Waiting<Form>[]> {
    return (await this.entities.loadAll<Waiting<Form>>('Waiting', { filter })).data;
  }

  private async read(store: string): Promise<Form[]> {
    return (await this.entities.loadAll<Form>(store, {}, { fullLoad: true })).data;
  }
}

void bootstrapApplication(DeviceComponent, {
  providers: [
    provideShared(environment),
    provideCore(),
    provideAppRouter([]),
    { provide: StorageService, useClass: FragileStorage },
    { provide: COURIER_LOADERS, useValue: APP_COURIERS },
    { provide: BUSY_MS, useValue: 2000 },
    { provide: FORM_PATIENCE_MS, useValue: 500 },
  ],
});
