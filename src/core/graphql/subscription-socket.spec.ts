import { createClient } from 'graphql-ws';
import { subscriptionSocket } from './subscription-socket';

interface Message {
  type: string;
  id?: string;
  payload?: unknown;
}

/** A server that picks one of the offered protocols. */
class FakeSocket extends EventTarget {
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  static readonly CLOSING = 2;
  static readonly CLOSED = 3;
  static latest: FakeSocket;
  static picked: string;

  readonly protocol = FakeSocket.picked;
  readonly sent: Message[] = [];
  readonly readyState = FakeSocket.OPEN;
  declare onopen: () => void;
  declare onmessage: (event: { data: string }) => void;

  constructor(
    readonly url: string,
    readonly offered: string[],
  ) {
    super();
    FakeSocket.latest = this;
    setTimeout(() => this.onopen());
  }

  send(text: string): void {
    this.sent.push(JSON.parse(text));
  }

  close(): void {
    // The test ends here.
  }

  answer(message: Message): void {
    Object.getOwnPropertyDescriptor(this, 'onmessage')?.value({ data: JSON.stringify(message) });
  }
}

describe('A subscription', () => {
  it.each([
    ['graphql-transport-ws', 'subscribe', 'next', 'complete'],
    ['graphql-ws', 'start', 'data', 'stop'],
  ])('speaks %s when the server picks it', async (protocol, start, next, stop) => {
    FakeSocket.picked = protocol;
    const client = createClient({
      url: 'ws://node',
      webSocketImpl: subscriptionSocket(FakeSocket as unknown as typeof WebSocket),
      connectionParams: { authToken: 'abc' },
    });
    const received: unknown[] = [];
    const unsubscribe = client.subscribe(
      { query: 'subscription { changes }' },
      { next: (value) => received.push(value), error: vi.fn(), complete: vi.fn() },
    );
    await vi.waitFor(() => expect(FakeSocket.latest?.sent).toHaveLength(1));
    const socket = FakeSocket.latest;
    expect(socket.offered).toEqual(['graphql-transport-ws', 'graphql-ws']);
    expect(socket.sent[0]).toEqual({ type: 'connection_init', payload: { authToken: 'abc' } });

    if (protocol === 'graphql-ws') socket.answer({ type: 'ka' });
    socket.answer({ type: 'connection_ack' });
    await vi.waitFor(() => expect(socket.sent).toHaveLength(2));
    expect(socket.sent[1].type).toBe(start);
    const { id } = socket.sent[1];
    socket.answer({ type: next, id, payload: { data: { changes: 1 } } });
    expect(received).toEqual([{ data: { changes: 1 } }]);
    unsubscribe();
    await vi.waitFor(() => expect(socket.sent.at(-1)).toEqual({ type: stop, id }));
  });

  it('fails with what an older server says', async () => {
    FakeSocket.picked = 'graphql-ws';
    const error = vi.fn();
    const client = createClient({
      url: 'ws://node',
      webSocketImpl: subscriptionSocket(FakeSocket as unknown as typeof WebSocket),
    });
    client.subscribe(
      { query: 'subscription { changes }' },
      { next: vi.fn(), error, complete: vi.fn() },
    );
    await vi.waitFor(() => expect(FakeSocket.latest.sent).toHaveLength(1));
    FakeSocket.latest.answer({ type: 'connection_ack' });
    await vi.waitFor(() => expect(FakeSocket.latest.sent).toHaveLength(2));
    const { id } = FakeSocket.latest.sent[1];
    FakeSocket.latest.answer({ type: 'error', id, payload: { message: 'Refused' } });
    await vi.waitFor(() => expect(error).toHaveBeenCalledWith([{ message: 'Refused' }]));
  });
});
