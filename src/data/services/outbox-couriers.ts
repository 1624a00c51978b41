import { InjectionToken, Type } from '@angular/core';
import type { StoreChange } from '@core/storage/entities-storage';
import type { Saved } from './outbox-waiting';
import type { Numbers } from './named-records';

/** Records that are saved one by one, beneath a parent. */
export interface ChildRecords {
  type: string;
  /** Where each of them has the number of its parent. */
  parentKey: string;
  /** Where a parent has them in its trash, and on its way to the server. */
  listKey: string;
}

/** New records of a type that lie in its store, with others beneath them, until the server has them. */
export interface RecordsOfDevice {
  readonly children: ChildRecords;
  /** How a child reaches the server when its parent is there. */
  readonly childCourier: Courier;
  /** Whoever logs in finds the record, but only some may write it on the server. */
  canUserWrite(record: object): boolean;
  /** Sends what the record names, which then has its new number here. False as long as that waits. */
  prepare(id: number): Promise<boolean>;
  /** What the server has beneath the record, in the form in which children wait. */
  readChildren(id: number): Promise<Saved[]>;
  /** Whether a child is there, though others have corrected it. */
  isLike?(sent: object, stored: object): boolean;
  /** What else changes with the new numbers. Whatever names the records is called by them anyway. */
  findNaming?(id: number, numbers: Numbers): Promise<StoreChange>;
}

/** How one type of record reaches the server. It sends, and saves nothing here: the outbox would wait for itself. */
export interface Courier<R extends object = object> {
  /** Type name of the server, which also names the trash and the sequence of its numbers. */
  readonly type: string;
  /** Gives the record as it will be sent, once what it depends on is there, such as a new vessel. */
  prepare?(record: R): Promise<R>;
  /** Gives the record as the server has saved it. Each mutation names the owner in its context. */
  send(record: R, owner: string): Promise<R>;
  /** Types of which several can be changed in one message. Answers in the same order. */
  sendAll?(records: R[], owner: string): Promise<R[]>;
  /**
   * A record of the server as it is there now, in the form in which records wait. Also for the client's cache, which may have
   * a shorter answer.
   */
  readStored(id: number): Promise<R | undefined>;
  /** Without network: the state of the server that is being changed, in the same form. */
  readBase?(record: R): Promise<R | undefined>;
  /** Whether the server's record holds what was sent, and nothing else. */
  isSame(sent: R, stored: R): boolean;
  /** Gives the record the date of its saved state, and all numbers, also those of what it contains. */
  takeNumbers(record: R, saved: R): R;
  /** Whether it holds what can leave only once the server has numbered the rest of it. */
  waitsForNumbers?(record: R): boolean;
  /** Types of which new records are sent: the numbers of those on the server that a person could take for this one. */
  findAlike?(record: R): Promise<number[]>;
  /** Types of which new records are sent. */
  delete?(id: number, owner: string): Promise<unknown>;
  readonly ofDevice?: RecordsOfDevice;
  /** Its user has sent it as complete, and it has arrived. */
  complete?(sent: R): Promise<unknown>;
  /** After a record has replaced that of the server: what lies beneath it may have to follow. */
  afterReplacing?(sent: R): Promise<void>;
  /** After a change that had to wait has arrived: what lies beneath the record may have waited for it. */
  afterArrival?(sent: R): Promise<void>;
  /** How the user knows the record. */
  nameOf?(record: R): string;
}

/** For each type, the service whose constructor joins its courier to the outbox. */
export type CourierLoaders = Record<string, () => Promise<Type<unknown>>>;

/** The services of features come only when something of their type waits. */
export const COURIER_LOADERS = new InjectionToken<CourierLoaders>('COURIER_LOADERS', {
  factory: () => ({}),
});
