import { EntitySource, ReferentialRef } from '@core/model';
import { DenormalizedPmfmStrategy } from './denormalized-pmfm-strategy';
import { MethodIds } from '@core/model/model-constants';
import { PmfmType } from './pmfm';
import { PmfmStrategy } from './pmfm-strategy';
import { StrategyEffort } from './sampling-strategy';
import { Strategy } from './strategy';

describe('A default value', () => {
  const male = ReferentialRef.fromObject({ id: 12, label: 'M' });

  it.each<[PmfmType, unknown, number | undefined]>([
    ['double', 0, 0],
    ['double', '12.5', 12.5],
    ['double', 'abc', undefined],
    ['qualitative_value', 12, 12],
    ['qualitative_value', male, 12],
    ['boolean', false, 0],
    ['boolean', 'true', 1],
    ['boolean', 1, 1],
    ['string', 'text', undefined],
    ['integer', null, undefined],
  ])('of type %s: %o is sent as %s, and a copy has it as it was', (type, defaultValue, stored) => {
    const editable = PmfmStrategy.fromObject({ pmfm: { id: 1, type }, defaultValue });
    const flat = DenormalizedPmfmStrategy.fromObject({ id: 1, type, defaultValue });
    for (const pmfm of [editable, flat]) {
      expect(pmfm.asObject()['defaultValue']).toBe(stored);
      expect(pmfm.clone().defaultValue).toBe(defaultValue);
    }
  });

  it('is not sent for a computed quantity', () => {
    const pmfm = { type: 'double', defaultValue: 1 } as const;
    const method = { id: MethodIds.CALCULATED };
    expect(PmfmStrategy.fromObject({ pmfm, defaultValue: 1, method }).asObject()).toMatchObject({
      defaultValue: undefined,
    });
  });
});

describe('PmfmStrategy', () => {
  it('is sent with the identifier of its PMFM and the label of its level', () => {
    const pmfm = PmfmStrategy.fromObject({ pmfm: { id: 5, type: 'double' } });
    pmfm.acquisitionLevel = ReferentialRef.fromObject({ id: 1, label: 'TRIP' });
    expect(pmfm.asObject({ minify: true })).toMatchObject({ pmfmId: 5, acquisitionLevel: 'TRIP' });
  });

  it('equals another one for the same quantity at the same level', () => {
    const of = (id: number, acquisitionLevel = 'TRIP') =>
      PmfmStrategy.fromObject({ strategyId: 1, acquisitionLevel, pmfm: { id } });
    expect(of(1).equals(of(1))).toBe(true);
    expect(of(1).equals(of(2))).toBe(false);
    expect(of(1).equals(of(1, 'LANDING'))).toBe(false);
  });
});

it('denormalized quantities are equal by their identifier alone', () => {
  const of = (id?: number) => DenormalizedPmfmStrategy.fromObject({ id, strategyId: 1 });
  expect([of(1).equals(of(1)), of(1).equals(of(2)), of().equals(of())]).toEqual([
    true,
    false,
    false,
  ]);
});

describe('Strategy', () => {
  const source: EntitySource<Strategy> = {
    id: 1,
    label: 'S1',
    programId: 2,
    gears: [{ id: 3, label: 'OTB' }],
    taxonNames: [{ priorityLevel: 1, taxonName: { id: 4, name: 'Solea solea' } }],
    taxonGroups: [{ priorityLevel: 1, taxonGroup: { id: 5, name: 'Soles' } }],
    appliedStrategies: [
      { location: { id: 6, label: 'XBR' }, appliedPeriods: [{ startDate: '2024-01-01' }] },
    ],
  };

  it('keeps its own lists whole when references are reduced', () => {
    const sent = Strategy.fromObject(source).asObject({ minify: true });
    expect(sent).toMatchObject({
      gears: [{ id: 3 }],
      taxonNames: [{ taxonName: { name: 'Solea solea' } }],
      taxonGroups: [{ taxonGroup: { id: 5 } }],
      appliedStrategies: [
        {
          location: { label: 'XBR' },
          appliedPeriods: [{ startDate: '2024-01-01T00:00:00.000Z' }],
        },
      ],
    });
    expect(JSON.stringify(sent)).not.toMatch(/OTB|Soles|__typename/);
  });

  it('shares no place or period with its copy', () => {
    const original = Strategy.fromObject(source);
    const copy = original.clone();
    copy.appliedStrategies[0].id = 9;
    copy.appliedStrategies[0].appliedPeriods![0].acquisitionNumber = 9;
    expect(original.appliedStrategies[0]).toMatchObject({
      id: undefined,
      appliedPeriods: [{ acquisitionNumber: undefined }],
    });
  });

  it('equals one with its label in the same program; two new ones are not the same', () => {
    const of = (label?: string, programId?: number) => Strategy.fromObject({ label, programId });
    expect(of('S1').equals(of('S1'))).toBe(true);
    expect(of('S1', 1).equals(of('S1', 2))).toBe(false);
    expect(of().equals(of())).toBe(false);
  });
});

describe('StrategyEffort', () => {
  it.each([
    ['2024-01-01', '2024-03-31', 1],
    ['2024-01-01T00:00:00+02:00', '2024-03-31T23:59:59-05:00', 1],
    ['2024-03-01', '2024-04-01', undefined],
    [undefined, undefined, undefined],
  ])('from %s to %s is of quarter %s, wherever the device is', (startDate, endDate, quarter) =>
    expect(StrategyEffort.fromObject({ startDate, endDate }).quarter).toBe(quarter),
  );

  it.each([
    [10, undefined, 10, false],
    [10, 12, 0, true],
    [0, undefined, 0, true],
    [undefined, 3, undefined, true],
  ])('with %s expected and %s done lacks %s', (expectedEffort, realizedEffort, missing, done) => {
    const effort = StrategyEffort.fromObject({ expectedEffort, realizedEffort });
    expect([effort.missingEffort, effort.realized]).toEqual([missing, done]);
  });
});
