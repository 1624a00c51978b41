/*
 * Checks the conversions of measured values for each type: from form to stored text, from stored
 * text to form, and to what is shown. It also covers the defaults, the test for emptiness, the
 * refusal of unknown types and the choice of the first qualitative quantity.
 */
import dayjs from 'dayjs';
import { PmfmIds } from '@core/model/model-constants';
import { Pmfm, PmfmType } from './pmfm';
import { PmfmUtils } from './pmfm-utils';
import { PmfmValueUtils } from './pmfm-value-utils';

const DAY = '2024-05-01T00:00:00.000Z';
const male = { id: 12, label: 'M', name: 'Male' };

/**
 * Each quantity gets "male" as the one value that its parameter allows, so identifier 12 is listed
 * and 13 is not.
 */
function pmfm(type: PmfmType, defaultValue?: number): Pmfm {
  return Pmfm.fromObject({ type, defaultValue, parameter: { qualitativeValues: [male] } });
}

describe('A measured value', () => {
  // A qualitative value is stored from an object's identifier, so the bare number 12 gives
  // undefined, while a false boolean and a zero are kept as text.
  it.each<[PmfmType, unknown, string | undefined]>([
    ['double', 0, '0'],
    ['double', '3,14', '3.14'],
    ['double', '', undefined],
    ['integer', 'twelve', undefined],
    ['qualitative_value', male, '12'],
    ['qualitative_value', 12, undefined],
    ['boolean', false, 'false'],
    ['boolean', 'yes', undefined],
    ['string', 'A1', 'A1'],
    ['date', dayjs(DAY), DAY],
  ])('of type %s: a form stores %o as %s', (type, value, stored) =>
    expect(PmfmValueUtils.toModelValue(value, pmfm(type))).toBe(stored),
  );

  // A stored identifier missing from the list is still read, with "13" as its label and name,
  // unless the value brings its own texts. "M" holds no number and gives null.
  it.each<[PmfmType, unknown, unknown]>([
    ['double', '3,14', 3.14],
    ['integer', '7', 7],
    ['integer', 'twelve', null],
    ['qualitative_value', '12', male],
    ['qualitative_value', '13', { id: 13, label: '13', name: '13' }],
    ['qualitative_value', { id: 13, label: 'X', name: 'Unsure' }, { label: 'X', name: 'Unsure' }],
    ['qualitative_value', 'M', null],
    ['boolean', 0, false],
    ['boolean', 'yes', null],
    ['string', '', null],
  ])('of type %s: a form reads %o as %o', (type, stored, value) => {
    const read = PmfmValueUtils.fromModelValue(stored, pmfm(type));
    // Wrapping both sides in an array lets toMatchObject take plain numbers as well as objects. An
    // expected false or null is compared exactly.
    if (value) expect([read]).toMatchObject([value]);
    else expect(read).toBe(value);
  });

  it("is the quantity's default when there is none", () => {
    expect(PmfmValueUtils.fromModelValue(null, pmfm('integer', 3))).toBe(3);
    // Zero is a value, so the default of 3 must not replace it.
    expect(PmfmValueUtils.fromModelValue(0, pmfm('integer', 3))).toBe(0);
    expect(PmfmValueUtils.fromModelValue(null, pmfm('qualitative_value', 12))).toMatchObject(male);
    // Unlike a stored value, a default that is not in the list is dropped.
    expect(PmfmValueUtils.fromModelValue(null, pmfm('qualitative_value', 13))).toBeNull();
  });

  it.each<[PmfmType, unknown, unknown]>([
    ['boolean', true, '&#x2714;'],
    ['boolean', 0, '&#x2718;'],
    ['double', 2.5, 2.5],
    ['qualitative_value', '12', 'Male'],
    ['qualitative_value', '13', '13'],
  ])('of type %s: %o is shown as %o', (type, value, text) =>
    expect(PmfmValueUtils.valueToString(value, { pmfm: pmfm(type) })).toBe(text),
  );

  // An object counts as filled through its identifier, so a label alone is empty; dates are the
  // exception.
  it.each([
    [0, false],
    [false, false],
    [male, false],
    [dayjs(DAY), false],
    ['  ', true],
    [{ label: 'M' }, true],
    [null, true],
  ])('%o is empty: %s', (value, isEmpty) => expect(PmfmValueUtils.isEmpty(value)).toBe(isEmpty));

  it('of an unknown type is refused', () => {
    const unknown = { type: 'color' };
    const message = "Unknown pmfm's type: color";
    expect(() => PmfmValueUtils.toModelValue(1, unknown)).toThrow(message);
    expect(() => PmfmValueUtils.fromModelValue(1, unknown)).toThrow(message);
    expect(() => PmfmValueUtils.valueToString(1, { pmfm: unknown })).toThrow(message);
  });
});

it('the first qualitative quantity is a visible one, with landings before discards', () => {
  const values = ['DIS', 'LAN', 'OTH'].map((label, id) => ({ id, label }));
  // This one comes before the expected quantity and has the right type, so only its hidden flag
  // makes the search pass over it.
  const hidden = Object.assign(pmfm('qualitative_value'), { id: 1, hidden: true });
  const fate = Pmfm.fromObject({
    id: PmfmIds.DISCARD_OR_LANDING,
    type: 'qualitative_value',
    qualitativeValues: values,
  });
  const first = PmfmUtils.getFirstQualitativePmfm([pmfm('double'), hidden, fate]);
  expect(first?.qualitativeValues?.map(({ label }) => label)).toEqual(['LAN', 'DIS', 'OTH']);
  // The original keeps its order, which shows that the sorting was done on a copy.
  expect(fate.qualitativeValues).toMatchObject(values);
});
