/** A server node that the application can talk to. Every server address is derived from its `url`. */
export class Peer {
  static fromObject(_source: unknown): Peer | undefined {
    throw new Error('to come');
  }

  /** Fails on a text that is not an absolute URL. */
  static parseUrl(_url: string): Peer {
    throw new Error('to come');
  }

  dns?: string;
  ipv4?: string;
  ipv6?: string;
  port?: number;
  pubkey?: string;
  useSsl = false;
  path = '';

  status?: 'UP' | 'DOWN';
  softwareName?: string;
  softwareVersion?: string;
  label?: string;
  name?: string;

  get hostAndPort(): string {
    throw new Error('to come');
  }

  get url(): string {
    throw new Error('to come');
  }

  get reachable(): boolean {
    return this.status === 'UP';
  }
}
