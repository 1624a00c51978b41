import { FileSizePipe } from './file-size.pipe';

it.each<[number | null, number | undefined, string]>([
  [0, undefined, '0.00 bytes'],
  [1023, undefined, '1023.00 bytes'],
  [1536, undefined, '1.50 KB'],
  [3 * 1024 ** 2, 0, '3 MB'],
  [2048 * 1024 ** 5, 0, '2048 PB'],
  [null, undefined, '?'],
  [Infinity, undefined, '?'],
])('writes %s bytes with the precision %s as %s', (bytes, precision, text) => {
  expect(new FileSizePipe().transform(bytes, precision)).toBe(text);
});
