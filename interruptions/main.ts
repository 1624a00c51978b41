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
import { firstValueFrom, lastValueFrom } from 'rxjs';
import { APP_COURIERS } from '@app/app-couriers';
import { AccountService, AuthData } from '@core/account/account.service';
import { provideCore } from '@core/core.providers';
import { EntitySource } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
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
import type { Kind, NewRecord } from './steps';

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
}

interface Page {
  service: Type<unknown>;
  loading?: object;
  saving?: object;
  create(record: NewRecord, parent?: Form): Form;
}

const PORT = { id: 17, label: 'FRGVC', entityName: 'Location' };
const PARTS = { withLanding: true, withOperationGroup: true };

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
        gears: [{ rankOrder: 1, gear: { id: 1, label: 'OTB' } }],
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
          children: [{ label: 'SORTING_BATCH#1', rankOrder: 1, individualCount: 7 }],
        },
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
        measurementValues: {},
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
        measurementValues: {},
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
  /** The pages that are open. */
  private readonly forms = new Map<string, Form>();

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

  /** Types into the page that is still open, or opens it anew. */
  async change(kind: Kind, title: string, id: number, word: string, anew: boolean): Promise<void> {
    if (anew || !this.forms.has(title)) this.forms.set(title, await this.load(kind, id));
    const form = this.forms.get(title)!;
    form.comments = `${form.comments} ${word}`;
  }

  /** Gives the number that the record has now. */
  async save(kind: Kind, title: string): Promise<number> {
    // Each try begins with what the form holds, and a failed one leaves that as it was.
    const form = this.forms.get(title)!;
    const saved = await this.records(kind).save(form.clone(), { ...PAGES[kind].saving, form });
    this.forms.set(title, saved);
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
    return records.find((record) => wordsOf(record).includes(title))?.id;
  }

  async send(kind: Kind, id: number): Promise<void> {
    const service = this.records(kind) as unknown as TripService;
    const sender = runInInjectionContext(this.injector, () => new DeviceRecordsSender(service));
    await sender.synchronize([id]);
  }

  /** What waits is on its way, or has arrived. */
  settle(): Promise<void> {
    return this.outbox.sendAll();
  }

  /**
   * Answers truly what only a person can. Of two texts, it takes what others have written into the own one.
   * @param givesWay or takes theirs alone
   */
  private async judge(entry: Waiting<Form>, givesWay: boolean): Promise<void> {
    const { type, record, alike, error } = entry;
    const isConflict = !!error && refusalOf(error) !== 'other';
    if (!alike && !isConflict) return;
    if (!alike && givesWay && record.id >= 0)
      return void (await this.outbox.delete(type, record.id, true));
    const [title] = wordsOf(record);
    const theirs = alike
      ? alike.find((other) => wordsOf(other).includes(title))
      : ((await this.outbox.readStored(entry)) as Saved<Form> | undefined);
    if (!theirs) return alike && this.outbox.isAnother(entry);
    // People say so at once, and put no texts together before.
    if (alike) return this.outbox.isSame(entry, theirs);
    const comments = [...new Set([...wordsOf(theirs), ...wordsOf(record)])].join(' ');
    await this.outbox.save(type, { ...record, comments }).catch(() => undefined);
    const latest = await this.outbox.load(type, record.id);
    if (latest && !latest.sent) await this.outbox.replace(latest, theirs);
  }

  /** Sends all there is, as its user does in the end, and tells what is on the device still. */
  async sendAll(givesWay: boolean): Promise<string[]> {
    await this.outbox.sendAll();
    for (const entry of await this.readWaiting()) await this.judge(entry, givesWay);
    for (const kind of SENT_BY_USER) {
      for (const { id } of await this.read(STORES[kind])) await this.send(kind, id!);
    }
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
    return [...waiting, ...stored.flat()];
  }

  /** What gave way to the server's texts, and can be read still. */
  async findTrashed(): Promise<string[]> {
    const trashed = await firstValueFrom(this.trash.watch());
    const gaveWay = trashed.filter(({ note }) => note.gaveWay);
    return gaveWay.flatMap(({ record }) => wordsOf(record as Pick<Form, 'comments'>));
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
  private async readWaiting(): Promise<Waiting<Form>[]> {
    const filter = ({ sent }: Waiting<Form>) => !sent;
    return (await this.entities.loadAll<Waiting<Form>>('Waiting', { filter })).data;
  }

  private async read(store: string): Promise<Form[]> {
    return (await this.entities.loadAll<Form>(store, {}, { fullLoad: true })).data;
  }
}

function wordsOf({ comments }: Pick<Form, 'comments'>): string[] {
  return comments?.split(' ') ?? [];
}

void bootstrapApplication(DeviceComponent, {
  providers: [
    provideShared(environment),
    provideCore(),
    provideAppRouter([]),
    { provide: COURIER_LOADERS, useValue: APP_COURIERS },
    { provide: BUSY_MS, useValue: 2000 },
    { provide: FORM_PATIENCE_MS, useValue: 500 },
  ],
});
