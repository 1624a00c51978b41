import { Dayjs } from 'dayjs';
import { fromDateISOString } from '@core/functions';
import { AsObjectOptions, Entity, EntitySource, PlainObject, Reader, readerOf } from '@core/model';

export const UserEventTypes = {
  DEBUG_DATA: 'DEBUG_DATA',
  INBOX_MESSAGE: 'INBOX_MESSAGE',
} as const;

export type UserEventType = (typeof UserEventTypes)[keyof typeof UserEventTypes];

/** A message kept on the server: a request for help with the data of an error, or a message to one user. */
export class UserEvent extends Entity {
  static readonly TYPE_NAME = 'UserEventVO';

  static readonly fromObject: Reader<UserEvent> = readerOf(UserEvent);

  override __typename?: string = UserEvent.TYPE_NAME;
  /** Public key of the sender. */
  issuer?: string;
  /** Public key of the addressee; empty for the administrators. */
  recipient?: string;
  eventType?: UserEventType;
  creationDate?: Dayjs;
  content?: string | PlainObject;
  hash?: string;
  signature?: string;
  readSignature?: string;

  override asObject(options?: AsObjectOptions): PlainObject {
    const { content } = this;
    return {
      ...super.asObject(options),
      content: content && typeof content === 'object' ? JSON.stringify(content) : content,
    };
  }

  override fromObject(source: EntitySource<UserEvent>): void {
    Object.assign(this, source);
    super.fromObject(source);
    this.creationDate = fromDateISOString(source.creationDate);
    this.content = parseObject(source.content);
    if (this.content && typeof this.content === 'object' && this.content['context']) {
      this.content = { ...this.content, context: parseObject(this.content['context']) };
    }
  }
}

/** Only the text of a JSON object is parsed; anything else stays as it is. */
function parseObject<T>(value: T): T | PlainObject {
  if (typeof value !== 'string' || !value.startsWith('{')) return value;
  try {
    return JSON.parse(value);
  } catch (error) {
    console.error('Error during UserEvent deserialization', error);
    return value;
  }
}
