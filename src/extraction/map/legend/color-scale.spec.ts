/*
 * Checks that the labels, class bounds and colours of a scale agree with each other, using numbers
 * worked out by hand. Scales are built from legend options or straight from a count, then asked
 * for their items or for the colour of single values. The last cases read colour texts. No case
 * depends on the state of another.
 */
import { Color } from './color';
import { ColorScale } from './color-scale';
import { createLegendScale, DEFAULT_LEGEND, toLegendMax } from './legend-options';

const labelsOf = (scale: ColorScale) => scale.legend.items.map(({ label }) => label);

it('divides the range into classes of the colours between the first and the last', () => {
  const { items } = createLegendScale({ ...DEFAULT_LEGEND, max: 1000 }).legend;
  expect(items).toHaveLength(10);
  // The first class is already one step of ten away from the start colour: red goes from 255
  // towards 150, so by 10.5 to 244.5, written as 245.
  expect(items[0]).toEqual({ color: 'rgb(245,233,174)', label: '0 - 100' });
  expect(items[8]).toEqual({ color: 'rgb(165,57,46)', label: '800 - 900' });
  expect(items[9]).toEqual({ color: 'rgb(150,30,30)', label: ' >= 900' });
});

it.each([
  { largest: 1, labels: ['0 - 1', '1 - 2', '2 - 3'], classes: [0, 0, 1, 9] },
  { largest: 13.4, labels: ['0 - 1', '1 - 3', '3 - 4'], classes: [0, 0, 1, 9] },
  { largest: 1235, labels: ['0 - 124', '124 - 247', '247 - 371'], classes: [0, 0, 1, 9] },
  { min: 100, max: 1000, labels: [' < 190', '190 - 280', '280 - 370'], classes: [0, 0, 1, 9] },
  { max: 1, labels: ['0 - 0.5', ' >= 0.5'], classes: [0, 0, 1, 1] },
])(
  'gives each value the colour of its class, up to $largest$max',
  ({ largest, min = 0, max = toLegendMax(largest!), labels, classes }) => {
    const scale = createLegendScale({ ...DEFAULT_LEGEND, min, max });
    expect(labelsOf(scale).slice(0, 3)).toEqual(labels);
    // The number that ends the first label is where the second class begins. For a largest value
    // of 13.4 the maximum is 14 and the width 1.4, rounded to 1: 0.99 keeps the first colour, the
    // text "1" gets the second.
    const start = Number(/[\d.]+$/.exec(labels[0].replace(' <', ''))![0]);
    const values = [0, start - 0.01, String(start), max * 2];
    expect(values.map((value) => scale.getValueColor(value))).toEqual(
      classes.map((index) => scale.colorArray[index]),
    );
  },
);

it('has no colour for a missing value', () => {
  const scale = ColorScale.default();
  expect([null, undefined, '', 'n/a'].map((value) => scale.getValueColor(value))).toEqual(
    Array(4).fill(undefined),
  );
});

it('goes by a main colour', () => {
  const options = { mainColor: [0, 0, 0] as [number, number, number], mainColorIndex: 18 };
  // Nineteen colours lead up to the main one at index 18 and two more go on to red, which makes
  // 21.
  const { colorArray } = ColorScale.custom(20, options);
  expect([colorArray.length, colorArray[18], colorArray[20]]).toEqual([
    21,
    'rgb(0,0,0)',
    'rgb(255,0,0)',
  ]);
});

it.each([
  ['rgba(255,255,190,0.5)', 'rgba(255,255,190,0.5)'],
  ['rgb(0, 0, 0)', 'rgba(0,0,0,1)'],
  ['#ffffff', undefined],
  ['rgb(1,2)', undefined],
])('reads the colour %s', (text, read) => expect(Color.parseRgba(text)?.rgba()).toBe(read));
