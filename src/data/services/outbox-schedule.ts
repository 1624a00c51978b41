import { DestroyRef, inject, Injectable, Injector } from '@angular/core';
import { distinctUntilChanged, pairwise, startWith } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { isNotNilOrBlank } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { Outbox } from './outbox';
import { OutboxMessages } from './outbox-messages';
import { OutboxStore } from './outbox-store';

/** Sends what waits after each connection and login, and when this tab gets the offline data. */
@Injectable({ providedIn: 'root' })
export class OutboxSchedule {
  private readonly outbox = inject(Outbox);
  private readonly store = inject(OutboxStore);
  private readonly messages = inject(OutboxMessages);
  private readonly accounts = inject(AccountService);
  private readonly transport = inject(GraphqlTransport);
  private readonly storage = inject(EntitiesStorage);
  private readonly sequence = inject(ConnectionSequence);
  private readonly network = inject(NetworkService);
  private readonly injector = inject(Injector);
  private readonly lifetime = inject(DestroyRef);
  /** The login in which the user was told of what others have recorded. */
  private toldOwner?: string;

  start(): void {
    this.sequence.join('records', () => void this.outbox.sendAll());
    this.storage.onStart.subscribe(
      () => void this.takeOverOwn().then(() => this.sendWhenConnected()),
    );
    this.accounts.onLogout.subscribe(() => (this.toldOwner = undefined));
    this.accounts.onLogin.pipe(startWith(undefined)).subscribe(() => void this.onLogin());
    this.network.onPeerChanges
      .pipe(startWith(this.network.peer?.url), distinctUntilChanged(), pairwise())
      .subscribe(([former]) => former && void this.tellOfFormer(former));
  }

  private async onLogin(): Promise<void> {
    await this.takeOverOwn();
    void this.sendWhenConnected();
    await this.sequence.settled();
    await this.tellOfOthers().catch((error) =>
      console.error('[outbox] Cannot look for records of other users', error),
    );
  }

  /** Another tab may have kept it. */
  private async takeOverOwn(): Promise<void> {
    if (await this.store.isAvailable()) await this.store.takeOverOwn();
  }

  private async sendWhenConnected(): Promise<void> {
    await this.sequence.settled();
    await this.outbox.sendAll();
    if (await this.store.isAvailable()) await this.clearLeftovers();
  }

  private async clearLeftovers(): Promise<void> {
    try {
      const { Leftovers } = await import('./leftovers');
      if (!this.lifetime.destroyed) await this.injector.get(Leftovers).clear();
    } catch (error) {
      console.warn('[outbox] Cannot clear what earlier versions have left', error);
    }
  }

  /** No list shows them any more. */
  private async tellOfFormer(server: string): Promise<void> {
    if (!(await this.store.isAvailable())) return;
    const { length } = await this.store.findOfServer(server);
    if (length) this.messages.waitForServer(length, server);
  }

  /** On a shared device, nobody else would think of them. A reconnection counts as a login, too. */
  private async tellOfOthers(): Promise<void> {
    const owner = this.transport.owner();
    if (!this.accounts.isLogin() || this.toldOwner === owner) return;
    if (!(await this.store.isAvailable())) return;
    this.toldOwner = owner;
    const entries = await this.store.findOfOthers();
    if (!entries.length) return;
    const names = new Set(entries.map(({ ownerName }) => ownerName).filter(isNotNilOrBlank));
    this.messages.waitForOthers(entries.length, [...names]);
  }
}
