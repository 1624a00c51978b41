/*
 * Checks the text form of keys, the key derivation with its signatures, and the encryption of
 * stored secrets. Fixed expected values pin the formats that must stay the same between devices.
 */
import { Base58 } from './base58';
import { CryptoService } from './crypto.service';
import { SecureKeyStore } from './secure-key-store';

describe('Base58', () => {
  // Covers empty input, a lone zero, leading zeros, and a carry into a second digit.
  it.each([
    [[], ''],
    [[0], '1'],
    [[0, 0, 1], '112'],
    [[1, 0], '5R'],
  ])('writes %j as "%s" and reads it back', (bytes, text) => {
    expect(Base58.encode(Uint8Array.from(bytes))).toBe(text);
    expect([...Base58.decode(text)]).toEqual(bytes);
  });
});

describe('CryptoService', () => {
  const crypto = new CryptoService();

  it('derives the keys that every device derives, and signs with them', async () => {
    const keypair = await crypto.scryptKeypair('jane@example.org', 'correct horse');
    const pubkey = Base58.encode(keypair.publicKey);
    // Changing the default scrypt parameters breaks this line, and would give users another key
    // for the same password.
    expect(pubkey).toBe('BB8jHJVL69vBeryJ3F3FqnW2iahmDUE5pw6yaVNpAySS');
    const signature = await crypto.sign('abc', keypair);
    expect(signature).toMatch(/^2KtVSKcWcAgZ/);
    expect(await crypto.verify('abc', signature, pubkey)).toBe(true);
    expect(await crypto.verify('abd', signature, pubkey)).toBe(false);
    // Too short to be a signature, so it rejects instead of answering false.
    await expect(crypto.verify('abc', 'AAAA', pubkey)).rejects.toThrow();
  });

  it('computes digests and Base64 of texts in UTF-8', () => {
    expect(crypto.sha256('abc')).toBe(
      'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
    );
    expect(crypto.encodeBase64('né@é:€')).toBe('bsOpQMOpOuKCrA==');
  });
});

describe('SecureKeyStore', () => {
  it('encrypts for one context, and gives older plain values back', async () => {
    const store = new SecureKeyStore();
    const value = await store.protect('secret', 'https://a');
    expect(value).not.toContain('secret');
    // Each call draws a new IV, so equal texts encrypt differently.
    expect(value).not.toBe(await store.protect('secret', 'https://a'));
    // A new instance has to load the key from IndexedDB, as after a page reload.
    expect(await new SecureKeyStore().reveal(value, 'https://a')).toBe('secret');
    expect(await store.reveal(value, 'https://b')).toBeNull();
    expect(await store.reveal('enc1:damaged')).toBeNull();
    expect(await store.reveal('plain')).toBe('plain');
  });
});
