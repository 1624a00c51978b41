import { KeyPair } from './keys';
import { settings } from './settings';

export interface Answer {
  data?: Record<string, unknown> | null;
  errors?: { message: string }[];
}

/** Speaks to a peer as the application does: for tests, and for scripts that prepare or check data. */
export class TestClient {
  private constructor(
    readonly url: string,
    readonly token?: string,
  ) {}

  static anonymous(url: string): TestClient {
    return new TestClient(url);
  }

  static async login(
    url: string,
    email: string,
    password = settings.password,
  ): Promise<TestClient> {
    const keys = KeyPair.ofPerson(email, password);
    const { challenge } = await new TestClient(url).read<{ challenge: string }>(
      '{ authChallenge { challenge } }',
    );
    const token = `${keys.pubkey}:${challenge}|${keys.sign(challenge)}`;
    if (!(await new TestClient(url).read(`{ authenticate(token: "${token}") }`))) {
      throw new Error(`The peer refuses ${email}`);
    }
    return new TestClient(url, token);
  }

  /** The same person at another peer, or at one that was started again. */
  at(url: string): TestClient {
    return new TestClient(url, this.token);
  }

  async send(query: string, variables: Record<string, unknown> = {}): Promise<Answer> {
    const response = await fetch(`${this.url}/graphql`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        ...(this.token ? { Authorization: `token ${this.token}` } : {}),
      },
      body: JSON.stringify({ query, variables }),
    });
    return (await response.json()) as Answer;
  }

  /** The answer of the operation's first field. Fails with the message of the first error. */
  async read<T>(query: string, variables?: Record<string, unknown>): Promise<T> {
    const { data, errors } = await this.send(query, variables);
    if (errors?.length || !data) throw new Error(errors?.[0].message ?? 'No answer');
    return Object.values(data)[0] as T;
  }

  /** Uses what a peer started for tests offers under /test/. */
  async test<T>(action: string, body?: object): Promise<T> {
    const method = body || !/^(log|messages)$/.test(action) ? 'POST' : 'GET';
    const response = await fetch(`${this.url}/test/${action}`, {
      method,
      body: method === 'POST' ? JSON.stringify(body ?? {}) : undefined,
    });
    const answer = (await response.json()) as { message?: string };
    if (!response.ok) throw new Error(answer.message);
    return answer as T;
  }
}
