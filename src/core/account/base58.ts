/**
 * Converts bytes to Base58 text and back by treating them as one large number. That number cannot
 * show leading zeros, so encode and decode count them separately and put them in front, one '1'
 * for each zero byte.
 */
const ALPHABET = '123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz';

let digits: Map<string, number> | undefined;

function digitOf(character: string): number {
  digits ??= new Map([...ALPHABET].map((letter, index) => [letter, index]));
  const digit = digits.get(character);
  if (digit === undefined) throw new Error(`Invalid Base58 character: ${character}`);
  return digit;
}

/** Writes the number held in `source` (most significant digit first) in another base. Leading zeros are dropped. */
function convert(source: Iterable<number>, from: number, to: number): number[] {
  // Least significant digit first while working, hence the final reverse. For [1, 0] from 256 to
  // 58, the 1 gives [1]; the 0 then makes 256, stored as 24 with carry 4, so [4, 24], written
  // '5R'.
  const result: number[] = [];
  for (const digit of source) {
    let carry = digit;
    for (let i = 0; i < result.length; i++) {
      carry += result[i] * from;
      result[i] = carry % to;
      carry = Math.floor(carry / to);
    }
    for (; carry > 0; carry = Math.floor(carry / to)) result.push(carry % to);
  }
  return result.reverse();
}

function countLeading<T>(values: ArrayLike<T>, zero: T): number {
  let count = 0;
  while (count < values.length && values[count] === zero) count++;
  return count;
}

/** Text form of public and secret keys. */
export class Base58 {
  static encode(bytes: Uint8Array): string {
    const zeros = ALPHABET[0].repeat(countLeading(bytes, 0));
    return (
      zeros +
      convert(bytes, 256, 58)
        .map((digit) => ALPHABET[digit])
        .join('')
    );
  }

  /**
   * Fails on a character outside the alphabet; empty text gives no bytes.
   */
  static decode(text: string): Uint8Array {
    const zeros = new Array<number>(countLeading(text, ALPHABET[0])).fill(0);
    return Uint8Array.from([...zeros, ...convert([...text].map(digitOf), 58, 256)]);
  }
}
