import {
  createHash,
  createHmac,
  createPrivateKey,
  createPublicKey,
  randomBytes,
  scryptSync,
  sign,
  timingSafeEqual,
  verify,
} from 'node:crypto';

const ALPHABET = '123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz';
const PRIVATE_KEY_HEADER = Buffer.from('302e020100300506032b657004220420', 'hex');
const PUBLIC_KEY_HEADER = Buffer.from('302a300506032b6570032100', 'hex');

export function encodeBase58(bytes: Buffer): string {
  const zeros = bytes.findIndex((byte) => byte !== 0);
  let rest = BigInt('0x' + (bytes.toString('hex') || '0'));
  let text = '';
  for (; rest > 0n; rest /= 58n) text = ALPHABET[Number(rest % 58n)] + text;
  return '1'.repeat(zeros < 0 ? bytes.length : zeros) + text;
}

export function decodeBase58(text: string): Buffer {
  let value = 0n;
  for (const character of text) {
    const digit = ALPHABET.indexOf(character);
    if (digit < 0) throw new Error('Not a Base58 text');
    value = value * 58n + BigInt(digit);
  }
  const hex = value === 0n ? '' : value.toString(16);
  const zeros = text.length - text.replace(/^1+/, '').length;
  return Buffer.concat([
    Buffer.alloc(zeros),
    Buffer.from(hex.padStart(hex.length + (hex.length % 2), '0'), 'hex'),
  ]);
}

/** An Ed25519 key pair made from a seed of 32 bytes. */
export class KeyPair {
  readonly pubkey: string;
  private readonly privateKey;

  constructor(seed: Buffer) {
    this.privateKey = createPrivateKey({
      key: Buffer.concat([PRIVATE_KEY_HEADER, seed]),
      format: 'der',
      type: 'pkcs8',
    });
    const publicKey = createPublicKey(this.privateKey).export({ format: 'der', type: 'spki' });
    this.pubkey = encodeBase58(publicKey.subarray(PUBLIC_KEY_HEADER.length));
  }

  /** The key pair that the application derives from what a person types. */
  static ofPerson(username: string, password: string): KeyPair {
    return new KeyPair(scryptSync(password, username, 32, { N: 4096, r: 16, p: 1 }));
  }

  sign(text: string): string {
    return sign(null, Buffer.from(text), this.privateKey).toString('base64');
  }
}

export function isSignedBy(pubkey: string, text: string, signature: string): boolean {
  try {
    const key = createPublicKey({
      key: Buffer.concat([PUBLIC_KEY_HEADER, decodeBase58(pubkey)]),
      format: 'der',
      type: 'spki',
    });
    return verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'));
  } catch {
    return false;
  }
}

/**
 * Challenges, and the tokens made from them: "public key:challenge|signature". A challenge carries its own proof that
 * this peer gave it, so that an accepted token stays good after a restart.
 */
export class Challenges {
  readonly keys: KeyPair;

  constructor(private readonly secret: string) {
    this.keys = new KeyPair(createHash('sha256').update(secret).digest());
  }

  create(): { challenge: string; pubkey: string; signature: string } {
    const time = Date.now().toString(16).padStart(12, '0');
    const text = time + randomBytes(18).toString('hex');
    const challenge = `${text}-${this.proof(text)}`;
    return { challenge, pubkey: this.keys.pubkey, signature: this.keys.sign(challenge) };
  }

  /** The public key of whom the token belongs to, when the token is good, and made since the given time. */
  pubkeyOf(token: string, since = 0): string | undefined {
    const [, pubkey, text, proof, signature] =
      /^([^:]+):([0-9a-f]{48})-([0-9a-f]{64})\|(.+)$/.exec(token) ?? [];
    if (!pubkey || !timingSafeEqual(Buffer.from(proof), Buffer.from(this.proof(text))))
      return undefined;
    if (parseInt(text.slice(0, 12), 16) < since) return undefined;
    return isSignedBy(pubkey, `${text}-${proof}`, signature) ? pubkey : undefined;
  }

  private proof(text: string): string {
    return createHmac('sha256', this.secret).update(text).digest('hex');
  }
}
