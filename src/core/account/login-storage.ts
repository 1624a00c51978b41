import { inject, Injectable } from '@angular/core';
import { EntitySource } from '@core/model';
import { StorageService } from '@core/storage/storage.service';
import { Account } from './account';
import { Base58 } from './base58';
import type { KeyPair } from './crypto.service';
import { SecureKeyStore } from './secure-key-store';

const PUBKEY_KEY = 'pubkey';
const TOKEN_KEY = 'token';
const SECRET_KEY_KEY = 'seckey';
/** Where older versions kept the account record. */
const OLD_ACCOUNT_KEY = 'account';

const SECRET_KEY_LENGTH = 64;

export interface StoredLogin {
  pubkey: string;
  keypair: KeyPair | null;
  authToken: string | null;
}

type AccountRecord = EntitySource<Account>;

/** What the device remembers of the user who is logged in. Secrets are encrypted, or not stored at all. */
@Injectable({ providedIn: 'root' })
export class LoginStorage {
  private readonly storage = inject(StorageService);
  private readonly keyStore = inject(SecureKeyStore);

  /**
   * Values that cannot be read count as absent.
   * @param peerUrl a token is given back only for the server that it was made for
   */
  async read(peerUrl: string | undefined): Promise<StoredLogin | null> {
    const [pubkey, authToken, secretKey] = await Promise.all([
      this.readUser(),
      this.readToken(peerUrl),
      this.storage.get<string>(SECRET_KEY_KEY),
    ]);
    if (!pubkey) return null;
    const keypair = toKeyPair(pubkey, await this.keyStore.reveal(secretKey));
    const token = authToken?.startsWith(`${pubkey}:`) ? authToken : null;
    return keypair || token ? { pubkey, keypair, authToken: token } : null;
  }

  /** Public key of the user. */
  readUser(): Promise<string | null> {
    return this.storage.get<string>(PUBKEY_KEY);
  }

  async readToken(peerUrl: string | undefined): Promise<string | null> {
    return this.keyStore.reveal(await this.storage.get<string>(TOKEN_KEY), peerUrl);
  }

  async readAccount(pubkey: string): Promise<AccountRecord | null> {
    const record =
      parse(await this.storage.get(accountKey(pubkey))) ??
      parse(await this.storage.get(OLD_ACCOUNT_KEY));
    return record?.pubkey === pubkey ? record : null;
  }

  /** @param isAllowed asked at the last moment, when the secrets have been encrypted */
  async write(
    login: StoredLogin,
    account: Account,
    peerUrl: string | undefined,
    isAllowed: () => boolean,
  ): Promise<void> {
    const { pubkey, authToken, keypair } = login;
    const [token, secretKey] = await Promise.all([
      authToken && this.keyStore.protect(authToken, peerUrl),
      keypair && this.keyStore.protect(Base58.encode(keypair.secretKey)),
    ]);
    if (!isAllowed()) return;
    await Promise.all([
      this.storage.set(PUBKEY_KEY, pubkey),
      this.storage.set(TOKEN_KEY, token || ''),
      this.storage.set(accountKey(pubkey), toStored(account)),
      secretKey ? this.storage.set(SECRET_KEY_KEY, secretKey) : this.storage.remove(SECRET_KEY_KEY),
      this.storage.remove(OLD_ACCOUNT_KEY),
    ]);
  }

  /** @param keepForOffline what the same user needs to log in later without network stays */
  async remove(keepForOffline: boolean, pubkey?: string | null): Promise<void> {
    const stored = await this.readUser();
    const keys = [PUBKEY_KEY, SECRET_KEY_KEY, OLD_ACCOUNT_KEY];
    if (!keepForOffline) {
      keys.push(TOKEN_KEY);
      for (const key of new Set([stored, pubkey])) if (key) keys.push(accountKey(key));
    }
    await Promise.all(keys.map((key) => this.storage.remove(key)));
  }
}

function accountKey(pubkey: string): string {
  return `account#${pubkey}`;
}

/** Dates as text, absent values left out: not every device store takes other values. */
function toStored(account: Account): AccountRecord {
  return JSON.parse(JSON.stringify(account.asObject({ keepTypename: true })));
}

function parse(record: AccountRecord | string | null): AccountRecord | null {
  if (typeof record !== 'string') return record;
  try {
    return JSON.parse(record);
  } catch {
    return null;
  }
}

function toKeyPair(pubkey: string, secretKey: string | null): KeyPair | null {
  if (!secretKey) return null;
  try {
    const pair = { publicKey: Base58.decode(pubkey), secretKey: Base58.decode(secretKey) };
    const matches = Base58.encode(pair.secretKey.subarray(32)) === pubkey;
    return pair.secretKey.length === SECRET_KEY_LENGTH && matches ? pair : null;
  } catch {
    return null;
  }
}
