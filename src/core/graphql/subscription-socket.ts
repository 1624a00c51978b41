/** Message types of the older protocol and their names in the newer one. */
const NEWER_TYPES: Record<string, string> = { data: 'next' };
const OLDER_TYPES: Record<string, string> = { subscribe: 'start', complete: 'stop' };

const FORBIDDEN = 4403;

interface Message {
  type: string;
  payload?: unknown;
}

/**
 * A WebSocket that offers both common protocols of GraphQL subscriptions. Whatever the server picks, its user speaks the
 * newer one, "graphql-transport-ws".
 */
export function subscriptionSocket(Socket: typeof WebSocket): typeof WebSocket {
  return class extends Socket {
    constructor(url: string | URL) {
      super(url, ['graphql-transport-ws', 'graphql-ws']);
    }

    override send(text: string): void {
      if (!this.isOlder) return super.send(text);
      const message: Message = JSON.parse(text);
      if (message.type === 'ping' || message.type === 'pong') return;
      super.send(JSON.stringify({ ...message, type: OLDER_TYPES[message.type] ?? message.type }));
    }

    override set onmessage(listener: ((event: MessageEvent) => void) | null) {
      super.onmessage = listener && ((event) => this.receive(event, listener));
    }

    private get isOlder(): boolean {
      return this.protocol === 'graphql-ws';
    }

    private receive(event: MessageEvent, listener: (event: MessageEvent) => void): void {
      if (!this.isOlder) return listener(event);
      const message: Message = JSON.parse(event.data);
      if (message.type === 'connection_error') return this.close(FORBIDDEN, 'Forbidden');
      const newer = toNewer(message);
      if (newer) listener(new MessageEvent('message', { data: JSON.stringify(newer) }));
    }
  };
}

/** Signs of life have no use here. An operation fails with one error there, with a list here. */
function toNewer(message: Message): Message | undefined {
  const { type, payload } = message;
  if (type === 'ka') return undefined;
  if (type === 'error') return { ...message, payload: [payload].flat() };
  return { ...message, type: NEWER_TYPES[type] ?? type };
}
