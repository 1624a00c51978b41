import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { errorToMarkup, getErrorText } from '@app/form-error.component';
import { AccountService } from '@core/account/account.service';
import { escapeHtml, isNotNil, isString } from '@core/functions';
import { escapeMessageParams, MessageParams } from '@core/messages/message-params';
import { Entity, EntitySource, personToString, PlainObject } from '@core/model';
import { UserEvent, UserEventTypes } from '@core/social/user-event';
import {
  UserEventAction,
  UserEventFilter,
  UserEventService,
  UserEventWatchOptions,
} from '@core/social/user-event.service';
import { PersonService } from '@referential/services/person.service';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';

/** What a request for help tells, and what can be done with the data that came with it. */
export interface UserEventDetail {
  /** Markup, as the description. */
  title?: string;
  description?: string;
  actions: UserEventAction[];
}

/** Names in the material icon font. */
const ICONS: Record<string, string> = {
  [UserEventTypes.DEBUG_DATA]: 'bug_report',
  [UserEventTypes.INBOX_MESSAGE]: 'mail',
};

/** The messages to one recipient, such as the requests for help to the administrators. */
@Component({
  selector: 'app-user-events-table',
  templateUrl: './user-events.table.html',
  styleUrl: './user-events.table.scss',
  imports: [TABLE_IMPORTS],
})
export class UserEventsTable extends AppTable<UserEvent, UserEventFilter> implements OnInit {
  @Input() recipient?: string;
  /** Without it, nothing but date and type of the events is known. */
  @Input({ transform: booleanAttribute }) withContent = false;

  isAdmin = false;
  canEdit = false;
  canDelete = false;

  private readonly accountService = inject(AccountService);
  private readonly userEventService = inject(UserEventService);
  private readonly persons = inject(PersonService);
  /** Names by public key. */
  private readonly issuers = new Map<string, Promise<string>>();

  constructor() {
    super([
      ...RESERVED_START_COLUMNS,
      'creationDate',
      'icon',
      'eventType',
      'issuer',
      'message',
      ...RESERVED_END_COLUMNS,
    ]);
    this.i18nColumnPrefix = 'SOCIAL.USER_EVENT.';
    this.defaultSortBy = 'creationDate';
    this.defaultSortDirection = 'desc';
    this.autoLoad = false;
    this.allowRowDetail = false;
    // Events are never changed here: a save would send them back to the server.
    this.saveBeforeDelete = false;
    this.saveBeforeSort = false;
    this.saveBeforeFilter = false;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.isAdmin = this.accountService.isAdmin();
    this.canEdit = this.isAdmin || this.accountService.account?.pubkey === this.recipient;
    this.canDelete = this.canEdit;
    this.setShowColumn('select', this.canEdit);
    this.setShowColumn('id', this.isAdmin);

    const dataServiceOptions: UserEventWatchOptions = {
      withContent: this.withContent,
      fetchPolicy: 'cache-and-network',
    };
    this.setDatasource(
      new EntitiesTableDataSource(UserEvent, this.userEventService, null, { dataServiceOptions }),
    );
    // Older events take the places of the deleted ones.
    this.follow(this.onAfterDeletedRows, () => this.onRefresh.emit(undefined));
    void this.setFilter({ ...this.filter, recipient: this.recipient });
  }

  getIcon(event: UserEvent): string | undefined {
    return ICONS[event.eventType ?? ''];
  }

  /** Events hold no more of their sender than the public key. */
  getIssuer({ issuer }: UserEvent): Promise<string> | undefined {
    if (issuer && !this.issuers.has(issuer)) this.issuers.set(issuer, this.loadName(issuer));
    return this.issuers.get(issuer ?? '');
  }

  getDetail({ eventType, content }: UserEvent): UserEventDetail {
    if (eventType !== UserEventTypes.DEBUG_DATA || !content) return { actions: [] };
    if (isString(content)) return { title: this.toMarkup(content), actions: [] };
    const error = (content['error'] ?? {}) as { message?: string; details?: string };
    const record = content['context'] as EntitySource<Entity> | undefined;
    const type = record?.__typename;
    // A copy of what the server has would be a second one, without all that lies beneath it.
    const isOfServer = isNotNil(record?.id) && record.id >= 0;
    return {
      title: this.toMarkup(error.message || content['message']),
      description: this.toMarkup(error.details),
      actions:
        isString(type) && !isOfServer ? this.userEventService.getActionsByTypename(type) : [],
    };
  }

  async doAction(action: UserEventAction, row: TableElement<UserEvent>): Promise<void> {
    const event = row.currentData;
    this.resetError();
    this.markAsLoading();
    try {
      await action.executeAction(event, (event.content as PlainObject)['context'] as PlainObject);
    } catch (error) {
      console.error(`[user-event] Failed to execute action ${action.name}:`, error);
      const { messageParams } = (error ?? {}) as { messageParams?: MessageParams };
      this.setError(this.toMarkup(getErrorText(error), messageParams));
    } finally {
      this.markAsLoaded();
    }
  }

  private async loadName(pubkey: string): Promise<string> {
    try {
      const { data } = await this.persons.loadAll(0, 1, null, null, { pubkey });
      return personToString(data.find((person) => person.pubkey === pubkey));
    } catch (error) {
      console.error('[user-event] Cannot read who has sent an event', error);
      return '';
    }
  }

  /** Only translations may hold markup: all other texts come from the devices of users. */
  private toMarkup(text: unknown, params?: MessageParams): string {
    if (!isString(text) || !text) return '';
    // The name of a group of translations gives the group.
    const translation: unknown = this.translate.instant(text, escapeMessageParams(params));
    return isString(translation) ? errorToMarkup(text, translation) : escapeHtml(text);
  }
}
