import { isNotNil, noTrailingSlash } from '@core/functions';
import { Entity, EntitySource } from '@core/model/entity';
import { Reader, readerOf } from '@core/model/reader-of';

/** What a peer can be made of: its own record, or an address written in the build's settings. */
export type PeerSource = EntitySource<
  Pick<Peer, 'id' | 'updateDate' | '__typename' | 'dns' | 'ipv4' | 'ipv6' | 'pubkey' | 'path'>
> & {
  host?: string;
  port?: number | string | null;
  useSsl?: boolean;
};

/** A server node that the application can talk to. Every server address is derived from its `url`. */
export class Peer extends Entity {
  static readonly fromObject: Reader<Peer, PeerSource> = readerOf(Peer);

  /** Fails on a text that is not an absolute URL. */
  static parseUrl(text: string): Peer {
    const { protocol, hostname, port, pathname } = new URL(text);
    return Peer.fromObject({
      dns: hostname,
      port: port || null,
      useSsl: protocol === 'https:' || protocol === 'wss:',
      path: noTrailingSlash(pathname) ?? '',
    });
  }

  dns?: string;
  ipv4?: string;
  ipv6?: string;
  port?: number;
  pubkey?: string;
  useSsl = false;
  /** Under which the node's services lie. */
  path = '';

  // What a probe has learned.
  status?: 'UP' | 'DOWN';
  softwareName?: string;
  softwareVersion?: string;
  label?: string;
  name?: string;

  get hostAndPort(): string {
    const defaultPort = this.useSsl ? 443 : 80;
    return this.port && this.port !== defaultPort ? `${this.host}:${this.port}` : this.host;
  }

  get url(): string {
    return `${this.useSsl ? 'https' : 'http'}://${this.hostAndPort}${this.path}`;
  }

  get reachable(): boolean {
    return this.status === 'UP';
  }

  override fromObject(source: PeerSource): void {
    super.fromObject(source);
    this.dns = source.dns || source.host;
    this.ipv4 = source.ipv4;
    this.ipv6 = source.ipv6;
    this.pubkey = source.pubkey;
    this.port = isNotNil(source.port) ? Number(source.port) : undefined;
    this.useSsl = source.useSsl || this.port === 443;
    this.path = source.path || '';
  }

  override equals(other: Peer | null | undefined): boolean {
    return super.equals(other) && this.pubkey === other?.pubkey && this.url === other?.url;
  }

  private get host(): string {
    const { ipv6 = '' } = this;
    return (
      this.dns || this.ipv4 || (ipv6.includes(':') && !ipv6.startsWith('[') ? `[${ipv6}]` : ipv6)
    );
  }
}

/** The server at an address as a user types it, nothing when it isn't one. */
export function readPeer(address: string | null | undefined): Peer | undefined {
  if (!/^\s*https?:\/\/[^/]/i.test(address ?? '')) return undefined;
  try {
    return Peer.parseUrl(address!);
  } catch {
    return undefined;
  }
}
