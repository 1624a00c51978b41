import { Injectable } from '@angular/core';
import { sha256, sha512 } from '@noble/hashes/sha2.js';
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { Base58 } from './base58';
import { base64ToBytes, bytesToBase64 } from './base64';

export interface KeyPair {
  publicKey: Uint8Array;
  /** The 32-byte seed followed by the public key. */
  secretKey: Uint8Array;
}

export interface ScryptParams {
  /** Cost. */
  N: number;
  /** Block size. */
  r: number;
  /** Parallelism. */
  p: number;
}

const SEED_LENGTH = 32;

/** Derives the account's key pair from what the user types, and signs and verifies texts with such keys. */
@Injectable({ providedIn: 'root' })
export class CryptoService {
  static readonly crypto_sign_BYTES = 64;
  static readonly SEED_LENGTH = SEED_LENGTH;
  static readonly SCRYPT_PARAMS = Object.freeze({
    SIMPLE: { N: 2048, r: 8, p: 1 },
    DEFAULT: { N: 4096, r: 16, p: 1 },
    SECURE: { N: 16384, r: 32, p: 2 },
    HARDEST: { N: 65536, r: 32, p: 4 },
    EXTREME: { N: 262144, r: 64, p: 8 },
  } satisfies Record<string, ScryptParams>);

  /** The same salt and password give the same key pair on every device. */
  async scryptKeypair(
    salt: string,
    password: string,
    params?: Partial<ScryptParams>,
  ): Promise<KeyPair> {
    const { N, r, p } = CryptoService.SCRYPT_PARAMS.DEFAULT;
    const { scryptAsync } = await import('@noble/hashes/scrypt.js');
    const ed25519 = await loadEd25519();
    const seed = await scryptAsync(utf8ToBytes(password), utf8ToBytes(salt), {
      N: params?.N ?? N,
      r: params?.r ?? r,
      p: params?.p ?? p,
      dkLen: SEED_LENGTH,
    });
    const publicKey = ed25519.getPublicKey(seed);
    return { publicKey, secretKey: concatBytes(seed, publicKey) };
  }

  async sign(message: string, keypair: KeyPair): Promise<string> {
    const seed = keypair.secretKey.subarray(0, SEED_LENGTH);
    const ed25519 = await loadEd25519();
    return bytesToBase64(ed25519.sign(utf8ToBytes(message), seed));
  }

  /** False when a well-formed signature does not match; a malformed signature or key fails. */
  async verify(message: string, signature: string, pubkey: string): Promise<boolean> {
    const signatureBytes = base64ToBytes(signature);
    const publicKey = Base58.decode(pubkey);
    if (signatureBytes.length !== CryptoService.crypto_sign_BYTES) {
      throw new Error('Invalid signature length');
    }
    if (publicKey.length !== 32) throw new Error('Invalid public key length');
    const ed25519 = await loadEd25519();
    return ed25519.verify(signatureBytes, utf8ToBytes(message), publicKey);
  }

  sha256(text: string): string {
    return bytesToHex(sha256(utf8ToBytes(text)));
  }

  sha512(text: string): string {
    return bytesToHex(sha512(utf8ToBytes(text)));
  }

  encodeBase64(text: string): string {
    return bytesToBase64(utf8ToBytes(text));
  }
}

/** Only who logs in needs it: visitors start without. */
async function loadEd25519() {
  return (await import('@noble/curves/ed25519.js')).ed25519;
}
