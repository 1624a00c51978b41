import { Injectable } from '@angular/core';
import { createStore, get, update } from 'idb-keyval';
import { base64ToBytes, bytesToBase64 } from './base64';

const PREFIX = 'enc1:';
const IV_LENGTH = 12;
const KEY_NAME = 'account';

/**
 * Encrypts the account's secrets under a key that stays inside the browser: scripts can use it, but never read it.
 * Pages that are served neither by https nor from this computer have no such key, and may store no secret at all.
 */
@Injectable({ providedIn: 'root' })
export class SecureKeyStore {
  #key?: Promise<CryptoKey>;

  get available(): boolean {
    return !!globalThis.crypto?.subtle && !!globalThis.indexedDB;
  }

  /** Nothing when the device offers no key. The value can only be revealed again with the same context. */
  async protect(text: string, context = ''): Promise<string | null> {
    if (!this.available) return null;
    const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH));
    const cipher = await crypto.subtle.encrypt(
      cipherParams(iv, context),
      await this.#getKey(),
      new TextEncoder().encode(text),
    );
    return PREFIX + bytesToBase64(new Uint8Array([...iv, ...new Uint8Array(cipher)]));
  }

  /** Gives older, plain values back as they are, and nothing for a value that cannot be decrypted. */
  async reveal(value: string | null | undefined, context = ''): Promise<string | null> {
    if (!value) return null;
    if (!value.startsWith(PREFIX)) return value;
    try {
      const bytes = base64ToBytes(value.slice(PREFIX.length));
      const text = await crypto.subtle.decrypt(
        cipherParams(bytes.slice(0, IV_LENGTH), context),
        await this.#getKey(),
        bytes.slice(IV_LENGTH),
      );
      return new TextDecoder().decode(text);
    } catch {
      return null;
    }
  }

  #getKey(): Promise<CryptoKey> {
    this.#key ??= loadKey().catch((error) => {
      this.#key = undefined;
      throw error;
    });
    return this.#key;
  }
}

function cipherParams(iv: Uint8Array<ArrayBuffer>, context: string): AesGcmParams {
  return { name: 'AES-GCM', iv, additionalData: new TextEncoder().encode(context) };
}

/** Tabs that start together must end up with the same key: the first one stored wins. */
async function loadKey(): Promise<CryptoKey> {
  const store = createStore('brenthal-keys', 'keys');
  const known = await get<CryptoKey>(KEY_NAME, store);
  if (known) return known;
  const created = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  let kept = created;
  await update<CryptoKey>(KEY_NAME, (stored) => (kept = stored ?? created), store);
  return kept;
}
