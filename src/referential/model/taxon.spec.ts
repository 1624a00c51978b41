import { TaxonName, TaxonUtils } from './taxon';

it.each([
  ['Solea solea', 'SOLESOL'],
  ['gadus morhua', 'GADUMOR'],
  ['Raja', undefined],
  ['Raja clavata var', undefined],
  ['Raja  clavata', undefined],
  ['Zeu faber', undefined],
  ['Raja clavata-b', undefined],
  [null, undefined],
])('the code of "%s" is %s', (name, code) => expect(TaxonUtils.rubinCode(name)).toBe(code));

it('takes synonyms for the same taxon, but not names whose taxon is unknown', () => {
  const [a, b] = [1, 2].map((id) => TaxonName.fromObject({ id, referenceTaxonId: 7 }));
  expect(TaxonName.equalsOrSameReferenceTaxon(a, b)).toBe(true);
  a.referenceTaxonId = b.referenceTaxonId = undefined;
  expect(TaxonName.equalsOrSameReferenceTaxon(a, b)).toBe(false);
});
