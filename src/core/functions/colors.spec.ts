/*
 * Checks colour blending and the choice of a text colour against fixed hex values.
 */
import { contrastColor, hexToRgbArray, mixHexColors, shadeColor, tintColor } from '.';

it('blends colours, the weight being the share of the first', () => {
  // Red: 20 + (255 - 20) * 10 / 100 = 43.5, rounded to 44, which is 2c.
  expect(mixHexColors('#ffffff', '#144391', 10)).toBe('#2c569c');
  expect(hexToRgbArray(shadeColor('#144391'))).toEqual([18, 59, 128]);
  expect(tintColor('#000000')).toBe('#1a1a1a');
});

it('writes on dark colours in white and on light ones in black', () => {
  expect(
    ['#144391', '#f53d3d', '#ffce00', '#75c4fd'].map((color) => contrastColor(color, true)),
  ).toEqual(['#ffffff', '#000000', '#000000', '#000000']);
});
