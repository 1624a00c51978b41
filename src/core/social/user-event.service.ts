import { inject, Injectable, signal } from '@angular/core';
import { ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { bug } from 'ionicons/icons';
import { EMPTY, map, Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import {
  AppError,
  escapeHtml,
  isNil,
  isNilOrBlank,
  ListArguments,
  LoadResult,
  messageOf,
  SortDirection,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { CachedItem } from '@core/graphql/cached-lists';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { escapeMessageParams, MessageParams } from '@core/messages/message-params';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { Entity, EntitySource, EntityUtils, PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { DataServiceOptions, TableDataService } from '@core/services/data-service';
import { UserEvent, UserEventTypes } from './user-event';
import {
  DELETE_USER_EVENTS_MUTATION,
  SAVE_USER_EVENT_MUTATION,
  USER_EVENTS_QUERY,
  USER_EVENTS_WITH_CONTENT_QUERY,
} from './user-event.queries';

export interface UserEventFilter {
  recipient?: string | null;
}

export interface UserEventPage {
  offset?: number;
  size?: number;
  sortBy?: string | null;
  sortDirection?: SortDirection | null;
}

export interface UserEventWatchOptions extends DataServiceOptions {
  withContent?: boolean;
  fetchPolicy?: FetchPolicy;
}

/** What the user events table offers on events whose context is of the given type. */
export interface UserEventAction<C = PlainObject> {
  /** Type of the context. */
  __typename: string;
  name: string;
  /** Translation key. */
  title: string;
  icon?: string;
  matIcon?: string;
  color?: string;
  executeAction: (event: UserEvent, context: C) => unknown;
}

export interface ErrorWithContext {
  error?: AppError | Error | string;
  /** Translation key; by default the error's message. */
  message?: string;
  messageParams?: MessageParams;
  /**
   * The data concerned, or a function that gives it: it is asked only when the user sends it. Each record of a list goes in a
   * request of its own, which offers what can be done with its type.
   */
  context?: unknown;
}

export interface DebugData {
  message?: string;
  error?: unknown;
  /** JSON text. */
  context?: string;
}

interface UserEventsResult {
  userEvents?: EntitySource<UserEvent>[] | null;
  userEventCount?: number;
}

const ERROR_TOAST_MS = 15_000;

/** Messages kept on the server, and the way to send the administrators the data of an error. */
@Injectable({ providedIn: 'root' })
export class UserEventService
  extends BaseGraphqlService
  implements TableDataService<UserEvent, UserEventFilter>
{
  private readonly account = inject(AccountService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastController, { optional: true });
  private readonly translate = inject(TranslateService);
  /** A signal: features register theirs when they are first loaded, with the list perhaps on screen. */
  private readonly actions = signal<UserEventAction[]>([]);

  constructor() {
    super();
    addIcons({ bug });
  }

  watchAll(
    ...args: ListArguments<UserEventFilter, UserEventWatchOptions>
  ): Observable<LoadResult<UserEvent>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    return this.watchPage({ offset, size, sortBy, sortDirection }, filter, options);
  }

  watchPage(
    page: UserEventPage,
    filter?: UserEventFilter | null,
    options?: UserEventWatchOptions,
  ): Observable<LoadResult<UserEvent>> {
    const withContent = !!options?.withContent;
    return this.mutableWatchQuery<UserEventsResult>({
      queryName: withContent ? 'LoadAllWithContent' : 'LoadAll',
      query: withContent ? USER_EVENTS_WITH_CONTENT_QUERY : USER_EVENTS_QUERY,
      arrayFieldName: 'userEvents',
      variables: {
        page: {
          ...page,
          sortBy: page.sortBy || 'updateDate',
          sortDirection: (page.sortDirection || 'desc').toUpperCase(),
        },
        filter: this.restrict(filter),
      },
      fetchPolicy: options?.fetchPolicy,
      error: { code: 50000, message: 'SOCIAL.ERROR.LOAD_USER_EVENTS_ERROR' },
    }).pipe(
      map((result) => {
        const data = (result?.userEvents ?? []).map((source) => UserEvent.fromObject(source));
        return { data, total: result?.userEventCount ?? countSoFar(data.length, page) };
      }),
    );
  }

  async save(event: UserEvent): Promise<UserEvent> {
    event.issuer = this.account.account?.pubkey;
    const isNew = isNil(event.id);
    await this.graphql.mutate<{ saveUserEvent?: EntitySource<UserEvent> | null }>({
      mutation: SAVE_USER_EVENT_MUTATION,
      variables: { userEvent: event.asObject() },
      error: { code: 50001, message: 'SOCIAL.ERROR.SAVE_USER_EVENT_ERROR' },
      update: (cache, { data }) => {
        const saved = data?.saveUserEvent;
        if (!saved) return;
        EntityUtils.copyIdAndUpdateDate(saved, event);
        if (!isNew) return;
        const { content: _content, hash: _hash, signature: _signature, ...light } = saved;
        this.insertIntoMutableCachedQuery(cache, {
          query: USER_EVENTS_QUERY,
          data: light as CachedItem,
        });
        this.insertIntoMutableCachedQuery(cache, {
          query: USER_EVENTS_WITH_CONTENT_QUERY,
          data: saved as CachedItem,
        });
      },
    });
    return event;
  }

  saveAll(events: UserEvent[]): Promise<UserEvent[]> {
    return Promise.all(events.map((event) => this.save(event)));
  }

  async delete(event: UserEvent): Promise<void> {
    await this.deleteAll([event]);
  }

  async deleteAll(events: UserEvent[]): Promise<void> {
    const ids = events.map(({ id }) => id).filter((id) => id !== undefined);
    if (!ids.length) return;
    await this.graphql.mutate({
      mutation: DELETE_USER_EVENTS_MUTATION,
      variables: { ids },
      update: (cache) => {
        const queries = [USER_EVENTS_QUERY, USER_EVENTS_WITH_CONTENT_QUERY];
        this.removeFromMutableCachedQueryByIds(cache, { queries, ids });
      },
    });
  }

  /** The server sends no notification of events. */
  listenChanges(_id?: number, _options?: DataServiceOptions): Observable<UserEvent> {
    return EMPTY;
  }

  registerAction<C = PlainObject>(action: UserEventAction<C>): void {
    console.info(`[user-event-service] Registering action ${action.name} for ${action.__typename}`);
    const added = action as UserEventAction<never> as UserEventAction;
    this.actions.update((actions) => [...actions, added]);
  }

  getActionsByTypename(typename: string): UserEventAction[] {
    return this.actions().filter((action) => action.__typename === typename);
  }

  /** Offers to send the administrators what the error happened to. */
  async showToastErrorWithContext(options: ErrorWithContext): Promise<void> {
    const key = textOf(options);
    const params = escapeMessageParams(options.messageParams);
    const translated: string = this.translate.instant(key, params);
    // Only translations may hold markup.
    const message = translated === key ? escapeHtml(key) : translated;
    if (this.network.offline) {
      await this.showToast({ type: 'error', message });
      return;
    }
    const result = await this.showToast({
      type: 'error',
      duration: ERROR_TOAST_MS,
      layout: 'stacked', // on a phone, the button would leave no room for the message
      message: `${withoutSmallPart(message)}<br/><br/><b>${this.translate.instant('CONFIRM.SEND_DEBUG_DATA')}</b>`,
      buttons: [
        {
          icon: 'bug',
          text: this.translate.instant('CONFIRM.BTN_SEND_DEBUG_DATA'),
          role: 'send',
        },
      ],
    });
    if (result?.role === 'send') await this.askForHelp(options);
  }

  /** Sends the administrators what the error happened to, and tells whether they have it. */
  async askForHelp(options: ErrorWithContext): Promise<void> {
    const text: string = this.translate.instant(textOf(options), options.messageParams);
    try {
      // Else it would wait without a word, and be lost with the application.
      await requireOnline(this.network);
      for (const context of [await contextOf(options.context)].flat()) {
        await this.sendDataForDebug({
          message: withoutSmallPart(text),
          error: toErrorRecord(options.error),
          context: toContextText(context),
        });
      }
      await this.showToast({
        type: 'info',
        message: 'INFO.DEBUG_DATA_SEND',
        showCloseButton: true,
      });
    } catch (error) {
      console.error('[user-event-service] Cannot send the data of the error', error);
      await this.showToast({ type: 'error', message: messageOf(error), showCloseButton: true });
    }
  }

  sendDataForDebug(data: DebugData): Promise<UserEvent> {
    const event = new UserEvent();
    event.eventType = UserEventTypes.DEBUG_DATA;
    event.content = JSON.stringify(data);
    return this.save(event);
  }

  showToast(options: ShowToastOptions): Promise<ToastResult | void> {
    if (!this.toasts) throw new Error("Missing toastController in component's constructor");
    return Toasts.show(this.toasts, this.translate, options);
  }

  /** Only administrators see the events of others. */
  private restrict(filter: UserEventFilter | null | undefined): UserEventFilter {
    const recipient = filter?.recipient;
    if (!isNilOrBlank(recipient) && this.account.isAdmin()) return { ...filter };
    const pubkey = this.account.account?.pubkey;
    if (recipient && recipient !== pubkey) {
      console.warn(`[user-events-service] Force user event filter.recipient=${pubkey}`);
    }
    return { ...filter, recipient: pubkey };
  }
}

/** The server doesn't tell how many there are: after a full page there may be another one. */
function countSoFar(received: number, { offset = 0, size = Infinity }: UserEventPage): number {
  return offset + received + (received >= size ? 1 : 0);
}

/** Drops the advice that follows the message in small type, and the line break before it. */
function withoutSmallPart(text: string): string {
  return text.replace(/(\s|<br\s*\/?>)*<small>.*$/s, '');
}

function textOf({ message, error }: ErrorWithContext): string {
  const text = message || (typeof error === 'string' ? error : error?.message);
  return typeof text === 'string' && text ? text : 'ERROR.UNKNOWN_TECHNICAL_ERROR';
}

/** Errors hold what JSON cannot: stacks, responses, references to themselves. */
function toErrorRecord(error: ErrorWithContext['error']): unknown {
  if (!error || typeof error === 'string') return error;
  const { code, message, details } = error as AppError;
  const reason = (details as Error | undefined)?.message ?? details;
  return { code, message, details: isNil(reason) ? undefined : String(reason) };
}

function contextOf(context: unknown): unknown {
  return typeof context === 'function' ? context() : context;
}

function toContextText(context: unknown): string | undefined {
  if (isNil(context) || typeof context === 'string') return context ?? undefined;
  return JSON.stringify(context instanceof Entity ? toRecord(context) : context);
}

function toRecord(entity: Entity): PlainObject {
  return entity.asObject({ keepTypename: true, keepLocalId: true, minify: false });
}
