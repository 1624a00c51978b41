/*
 * Starts a small Angular application around the real services, with one vessel field as its whole
 * page, and offers methods that a script outside calls through the page's window. Some methods
 * time themselves and return milliseconds for writing and reading; the others only do the work,
 * and the caller takes the time. `login` comes first, as imports and queries go to the server in
 * the name of an account. The same generated records go through the entity store and through plain
 * IndexedDB, so that the two can be compared.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp } from '@ionic/angular/ion-app';
import { BehaviorSubject } from 'rxjs';
import { AccountService, AuthData } from '@core/account/account.service';
import { provideCore } from '@core/core.providers';
import { gql } from '@core/graphql/gql';
import { GraphqlService } from '@core/graphql/graphql.service';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { environment } from '@environments/environment';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { provideAppRouter } from '@shared/routing/router.providers';
import { provideShared } from '@shared/shared.providers';

interface Times {
  write: number;
  read: number;
}

/**
 * The day is a variable so that each day's result is an entry of its own in the cache.
 */
const OPERATIONS = gql`
  query Operations($day: Int) {
    data: operations(day: $day) {
      id
      comments
    }
  }
`;

/** The services at work, measured from outside as `window.bench`. */
@Component({
  selector: 'app-root',
  imports: [IonApp, MatAutocompleteField, ReactiveFormsModule],
  template: `
    <ion-app>
      <mat-autocomplete-field [formControl]="vessel" [config]="vessels" placeholder="Vessel" />
    </ion-app>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
class BenchComponent {
  private readonly platform = inject(PlatformService);
  private readonly account = inject(AccountService);
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);
  private readonly graphql = inject(GraphqlService);
  private readonly references = inject(ReferentialRefService);
  private readonly vesselService = inject(VesselSnapshotService);

  protected readonly vessel = new FormControl<unknown>(null);
  protected readonly vessels = {
    attributes: ['exteriorMarking', 'name'],
    // An arrow function, so that `this` is still the component when the field calls it.
    suggestFn: (value: unknown, filter?: object) => this.vesselService.suggest(value, filter),
  };

  constructor() {
    // Set in the constructor: once `bench` is in the window, the services are injected and can be
    // called.
    Object.assign(window, { bench: this });
  }

  async login(auth: AuthData): Promise<void> {
    await this.platform.start();
    await this.account.login(auth);
  }

  /**
   * Writing ends when `persist` has resolved, and the restart counts as reading. The total is
   * compared with the count, so that a store that lost records fails instead of looking quick.
   */
  async saveAndReadRecords(count: number): Promise<Times> {
    // Built before the clock starts, so that making the objects is not measured.
    const data = newRecords(count);
    const start = performance.now();
    await this.entities.saveAll(data, { entityName: 'BenchVO', reset: true });
    await this.entities.persist();
    const written = performance.now();
    await this.entities.restart();
    const { total } = await this.entities.loadAll('BenchVO', { size: -1 });
    if (total !== count) throw new Error(`${total} records instead of ${count}`);
    return { write: written - start, read: performance.now() - written };
  }

  async importReferences(): Promise<void> {
    // Nothing here listens to this subject; the import merely requires one.
    await this.references.executeImport(new BehaviorSubject(0));
    // Awaited, so that a caller who times the import also has the writing in it.
    await this.entities.persist();
  }

  async importVessels(): Promise<void> {
    await this.vesselService.executeImport(new BehaviorSubject(0));
    await this.entities.persist();
  }

  /** 4 MB each day, as somebody at a desk reads them, and then a new connection. */
  async readForDays(days: number): Promise<void> {
    for (let day = 0; day < days; day++) {
      // Ids of different days do not overlap: day 2 has 20,000 to 29,999. Records kept by type and
      // id therefore add up over the days instead of replacing each other.
      const data = Array.from({ length: 10_000 }, (_, i) => ({
        __typename: 'OperationVO',
        id: day * 10_000 + i,
        comments: `Operation ${i}`.padEnd(350),
      }));
      this.graphql.cache!.writeQuery({ query: OPERATIONS, variables: { day }, data: { data } });
      await this.graphql.restart();
    }
  }

  async readGears(): Promise<void> {
    const filter = { entityName: 'Gear' };
    // With 'network-only', every call asks the server, even for rows that an earlier call has
    // brought.
    await this.references.loadAll(0, 20, null, null, filter, { fetchPolicy: 'network-only' });
  }

  goOffline(): Promise<void> {
    return this.network.setForceOffline(true);
  }

  /** One plain write and read of the same records: nothing can be quicker. */
  async writeAndReadAlone(count: number): Promise<Times> {
    const records = newRecords(count);
    const opening = indexedDB.open('bench', 1);
    // Runs only when the database is new; later calls find the store in place. It has no key path,
    // so `put` is given the key.
    opening.onupgradeneeded = () => opening.result.createObjectStore('all');
    const database = await done(opening);
    const start = performance.now();
    const writing = database.transaction('all', 'readwrite');
    // The whole array is one value under one key: a single request instead of one for each record,
    // and a second call replaces it.
    writing.objectStore('all').put(records, 'records');
    // The success of `put` would come too early: only the end of the transaction tells that the
    // records are committed.
    await new Promise((resolve) => (writing.oncomplete = resolve));
    const written = performance.now();
    await done(database.transaction('all').objectStore('all').get('records'));
    return { write: written - start, read: performance.now() - written };
  }
}

function newRecords(count: number): object[] {
  return Array.from({ length: count }, (_, i) => ({
    id: i + 1,
    __typename: 'BenchVO',
    label: `LOC${i}`,
    name: `Harbour number ${i}`,
    statusId: 1,
    entityName: 'Location',
    updateDate: '2021-03-04T08:05:00.000Z',
  }));
}

/**
 * Must be called in the same turn in which the request was made, since its events come later and
 * are not repeated for handlers that are set too late.
 */
function done<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

void bootstrapApplication(BenchComponent, {
  providers: [provideShared(environment), provideCore(), provideAppRouter([])],
});
