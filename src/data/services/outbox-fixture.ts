import { HttpErrorResponse, provideHttpClient } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { gql } from '@core/graphql/gql';
import { Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { AppError } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import { FakeConnection, FakeRequest } from '@core/network/connection-fixture';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { LOCAL_STORAGE_TYPE_POLICIES } from '@core/storage/entity-store-policy';
import { FakeStorage } from '@core/storage/fake-storage';
import { StorageService } from '@core/storage/storage.service';
import { TAB_LOCKS } from '@core/storage/tab-lock';
import { Outbox } from './outbox';
import { Courier, COURIER_LOADERS } from './outbox-couriers';

export const TYPE = 'LandingVO';

export interface Landing {
  id?: number;
  updateDate?: string;
  observedLocationId: number;
  vessel: string;
  comments?: string;
}

const FIND = gql`
  query Landings {
    data: landings {
      id
      updateDate
      vessel
      comments
      observedLocationId
    }
  }
`;
const SAVE = gql`
  mutation SaveLanding($data: LandingVOInput!) {
    data: saveLanding(landing: $data) {
      id
      updateDate
      vessel
      comments
      observedLocationId
    }
  }
`;

const DELETE = gql`
  mutation DeleteLanding($id: Int!) {
    deleteLanding(id: $id)
  }
`;

/** Landings as a server keeps them. */
export class LandingServer {
  records: (Landing & { id: number; by?: string })[] = [];
  /** How many of the next answers are lost after the record was saved. */
  lostAnswers = 0;
  /** How many of the next messages are lost before they arrive. */
  lostMessages = 0;
  /** Saves what has arrived without an answer, as a server that was busy. */
  saveLate?: () => void;
  isBusy = false;
  refusal?: AppError;
  private lastId = 300;
  private saves = 0;

  get content(): string[] {
    return this.records.map(({ vessel, comments }) => `${vessel} ${comments}`).sort();
  }

  answer = ({ operationName, variables, authorization }: FakeRequest): unknown => {
    if (operationName === 'Landings') return { data: this.records.map(toAnswer) };
    if (operationName === 'DeleteLanding') {
      this.records = this.records.filter(({ id }) => id !== variables['id']);
      return { deleteLanding: true };
    }
    if (operationName !== 'SaveLanding') return {};
    if (this.refusal) return this.refusal;
    if (this.lostMessages-- > 0) throw new HttpErrorResponse({ status: 0 });
    if (this.isBusy) {
      this.isBusy = false;
      this.saveLate = () => void this.answer({ operationName, variables, authorization } as never);
      throw new HttpErrorResponse({ status: 0 });
    }
    const data = variables['data'] as Landing;
    const stored = this.records.find(({ id }) => id === data.id);
    if (data.id !== undefined && !stored) return { code: 404, message: 'Unknown landing' };
    if (stored && stored.updateDate !== data.updateDate) return { code: 521, message: 'Changed' };
    const updateDate = new Date(Date.UTC(2027, 0, 1, 0, 0, ++this.saves)).toISOString();
    const record = { ...data, id: stored?.id ?? ++this.lastId, updateDate, by: authorization?.[0] };
    this.records = [...this.records.filter(({ id }) => id !== record.id), record];
    if (this.lostAnswers-- > 0) throw new HttpErrorResponse({ status: 0 });
    return { data: toAnswer(record) };
  };
}

function toAnswer({ by: _by, ...record }: LandingServer['records'][0]) {
  return { ...record, __typename: TYPE };
}

function contentOf({ vessel, comments, observedLocationId }: Landing): string {
  return [observedLocationId, vessel, comments].join();
}

/** Built only when a landing is saved or waits. */
@Injectable({ providedIn: 'root' })
class LandingService implements Courier<Landing> {
  private readonly graphql = inject(GraphqlService);
  readonly type = TYPE;

  constructor() {
    inject(Outbox).join<Landing>(this);
  }

  nameOf({ vessel }: Landing): string {
    return vessel;
  }

  isSame(sent: Landing, stored: Landing): boolean {
    return contentOf(sent) === contentOf(stored);
  }

  async findAlike({ vessel }: Landing): Promise<number[]> {
    const landings = await this.loadAll();
    return landings.filter((landing) => landing.vessel === vessel).map(({ id }) => id!);
  }

  async readStored(id: number): Promise<Landing | undefined> {
    return (await this.loadAll()).find((landing) => landing.id === id);
  }

  takeNumbers(record: Landing, { id, updateDate }: Landing): Landing {
    return { ...record, id, updateDate };
  }

  async delete(id: number, owner: string): Promise<void> {
    await this.graphql.mutate({ mutation: DELETE, variables: { id }, context: { owner } });
  }

  async send(record: Landing, owner: string): Promise<Landing> {
    const { id = -1, ...fields } = record;
    const data: Landing = id < 0 ? fields : { id, ...fields };
    const answer = await this.graphql.mutate<{ data: Landing }>({
      mutation: SAVE,
      variables: { data },
      context: { owner },
      error: { code: 252, message: 'ERROR.SAVE_ERROR' },
    });
    return answer.data;
  }

  private async loadAll(): Promise<Landing[]> {
    const answer = await this.graphql.query<{ data: Landing[] }>({
      query: FIND,
      fetchPolicy: 'no-cache',
    });
    return answer.data;
  }
}

/** Several tabs of one browser; each lock is held by one of them, until it is closed. */
export class FakeLocks {
  private readonly lines = new Map<string, Promise<unknown>>();

  request = (name: string, callback: () => Promise<unknown>): Promise<unknown> => {
    const turn = (this.lines.get(name) ?? Promise.resolve()).then(() => callback());
    this.lines.set(
      name,
      turn.catch(() => undefined),
    );
    return turn;
  };
}

const USERS = ['jane', 'john'];

/** A phone or computer on which landings are recorded, and the server that it reaches. */
export class OutboxDevice {
  readonly connection = new FakeConnection();
  readonly server = new LandingServer();
  storage = new FakeStorage();
  /** How often the service of landings was asked for. */
  loads = 0;
  /** How often its code can't be fetched. */
  missingCode = 0;
  readonly logins = new Subject<void>();
  private user = '';

  constructor() {
    this.connection.answer = this.server.answer;
  }

  /** A new run of the application. */
  async start(user = 'jane', locks: FakeLocks | null = null): Promise<void> {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        this.connection.providers(),
        { provide: StorageService, useValue: this.storage },
        { provide: TAB_LOCKS, useValue: locks },
        { provide: LOCAL_STORAGE_TYPE_POLICIES, useValue: { Waiting: { mode: 'by-id' } } },
        { provide: AccountService, useValue: this.accounts() },
        { provide: COURIER_LOADERS, useValue: { [TYPE]: () => this.loadService() } },
      ],
    });
    TestBed.inject(GraphqlService);
    await TestBed.inject(NetworkService).start();
    await TestBed.inject(ConnectionSequence).settled();
    this.login(user);
  }

  login(user: string, key = user): void {
    this.user = user;
    TestBed.inject(GraphqlService).setAuthToken(key);
    TestBed.inject(GraphqlService).setUser(key);
    this.logins.next();
  }

  /** In another tab. */
  logout(): void {
    this.user = '';
    TestBed.inject(GraphqlService).setAuthToken(null);
    TestBed.inject(GraphqlService).setUser(null);
  }

  goOffline(): void {
    this.connection.changeDevice('none');
  }

  async reconnect(): Promise<void> {
    const network = TestBed.inject(NetworkService);
    this.connection.changeDevice('wifi');
    if (this.connection.platforms.length) await network.setForceOffline(false);
    await vi.waitFor(() => expect(network.started).toBe(true));
    await TestBed.inject(ConnectionSequence).settled();
  }

  private accounts(): Partial<AccountService> {
    const { logins } = this;
    const person = () => ({ id: USERS.indexOf(this.user) + 1, lastName: this.user });
    return {
      isLogin: () => !!this.user,
      onLogin: logins,
      onLogout: new Subject<void>(),
      get person() {
        return person();
      },
    } as unknown as Partial<AccountService>;
  }

  private async loadService() {
    this.loads++;
    if (this.missingCode-- > 0) throw new TypeError('Failed to fetch');
    return LandingService;
  }
}
