/*
 * Checks the names that getPmfmName builds for the flat model of a strategy's quantity, for a
 * whole PMFM and for a strategy that wraps one.
 */
import { EntitySource } from '@core/model';
import { DenormalizedPmfmStrategy } from './denormalized-pmfm-strategy';
import { Pmfm } from './pmfm';
import { getPmfmName, PmfmNameOptions } from './pmfm-name';
import { PmfmStrategy } from './pmfm-strategy';

const length: EntitySource<DenormalizedPmfmStrategy> = {
  name: 'Length / total',
  completeName: 'Length - total - measured',
  type: 'double',
  unitLabel: 'cm',
};

// The short name keeps the space before the slash, so adding " (cm)" leaves two spaces in the
// first case. The complete name comes without a unit, and the unit of "Sex" is dropped because its
// type is not numeric. In markup, name and unit are escaped but the tags around them are not.
it.each<[string | undefined, PmfmNameOptions, EntitySource<DenormalizedPmfmStrategy>]>([
  ['Length  (cm)', {}, length],
  ['Length ', { withUnit: false }, length],
  ['Length - total - measured', { withDetails: true }, length],
  ['Sex', {}, { name: 'Sex', type: 'qualitative_value', unitLabel: 'cm' }],
  ['Latitude', {}, { name: 'Latitude', type: 'double', unitLabel: 'None' }],
  // Typed as hhh:mm.
  ['Duration', {}, { name: 'Duration', type: 'double', unitLabel: 'decimal hours' }],
  [
    'a &lt; b<small><br/>(&lt;cm&gt;)</small>',
    { html: true },
    { name: 'a < b', type: 'integer', unitLabel: '<cm>' },
  ],
])('a quantity is called "%s" with %o', (name, options, source) =>
  expect(getPmfmName(DenormalizedPmfmStrategy.fromObject(source), options)).toBe(name),
);

it('a whole PMFM is called by its parameter, or by all the parts that it has', () => {
  const pmfm = Pmfm.fromObject({
    type: 'double',
    parameter: { name: 'Weight' },
    matrix: { name: 'Batch' },
    method: { name: 'Measured' },
    unit: { label: 'kg' },
  });
  expect(getPmfmName(pmfm)).toBe('Weight (kg)');
  expect(getPmfmName(PmfmStrategy.fromObject({ pmfm }))).toBe('Weight (kg)');
  // The PMFM has no fraction, and the gap leaves no empty part between the dashes.
  expect(getPmfmName(pmfm, { withDetails: true })).toBe('Weight - Batch - Measured (kg)');
});
