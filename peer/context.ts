import { Codes, codedError } from './errors';
import { Challenges, KeyPair } from './keys';
import type { Doc, Store } from './store';
import type { Switches } from './switches';

export interface Person extends Doc {
  firstName: string;
  lastName: string;
  email: string;
  pubkey?: string;
  profiles: string[];
  department?: { id: number };
}

export const PROFILES = ['ADMIN', 'SUPERVISOR', 'USER', 'GUEST'];
export type Profile = 'ADMIN' | 'SUPERVISOR' | 'USER' | 'GUEST';

export const Status = { DISABLE: 0, ENABLE: 1, TEMPORARY: 2 };

/** What the operations share while the peer runs. */
export interface Peer {
  store: Store;
  challenges: Challenges;
  switches: Switches;
  /** The peer's own address. */
  url: () => string;
  /** Where the application can be opened, for links in messages. */
  appUrl: () => string;
}

/** Who asks, and what they may do. */
export class Context {
  constructor(
    readonly peer: Peer,
    readonly pubkey?: string,
  ) {}

  get store(): Store {
    return this.peer.store;
  }

  get person(): Person | undefined {
    return this.pubkey
      ? this.store.find<Person>('Person', ({ pubkey }) => pubkey === this.pubkey)
      : undefined;
  }

  has(profile: Profile): boolean {
    return !!this.person?.profiles.some(
      (held) => PROFILES.includes(held) && PROFILES.indexOf(held) <= PROFILES.indexOf(profile),
    );
  }

  /** Fails unless the person is known and has the profile. Who is not confirmed yet may read, but not write. */
  require(profile: Profile, toWrite = false): void {
    const status = this.requireAccount().statusId;
    const active = status === Status.ENABLE || (status === Status.TEMPORARY && !toWrite);
    if (!active || !this.has(profile)) throw codedError(Codes.FORBIDDEN, 'Not allowed');
  }

  requireAccount(): Person {
    const { person } = this;
    if (!person) throw codedError(Codes.UNAUTHORIZED, 'Not logged in');
    return person;
  }
}

const passwordKeys = new Map<string, string>();

/** The public key behind an address and password in Base64; the slow derivation is done once for each. */
function pubkeyOfBasic(credentials: string): string {
  let pubkey = passwordKeys.get(credentials);
  if (!pubkey) {
    const [, username, password] =
      /^([^:]*):(.*)$/s.exec(Buffer.from(credentials, 'base64').toString()) ?? [];
    pubkey = KeyPair.ofPerson(username ?? '', password ?? '').pubkey;
    passwordKeys.set(credentials, pubkey);
  }
  return pubkey;
}

export interface Credentials {
  token?: string;
  basic?: string;
}

/** Reads "token …", "Basic …", or both joined by a comma. */
export function credentialsOf(header = ''): Credentials {
  return {
    token: /(?:^|,)\s*token\s+([^,\s]+)/i.exec(header)?.[1],
    basic: /(?:^|,)\s*basic\s+([^,\s]+)/i.exec(header)?.[1],
  };
}

/** The context of a request, or nothing when its credentials are refused. */
export function authenticate(peer: Peer, { token, basic }: Credentials): Context | undefined {
  if (!token && !basic) return new Context(peer);
  if (token) {
    const { refuseTokens, tokensSince } = peer.switches.values;
    const pubkey = refuseTokens ? undefined : peer.challenges.pubkeyOf(token, tokensSince);
    if (pubkey) return new Context(peer, pubkey);
  }
  const context = basic ? new Context(peer, pubkeyOfBasic(basic)) : undefined;
  return context?.person ? context : undefined;
}
