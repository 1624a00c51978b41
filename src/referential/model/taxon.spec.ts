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

it.each([
  ['a single name', [[1, 1]], 1],
  [
    'the valid one of synonyms',
    [
      [2, 1],
      [1, 1],
    ],
    1,
  ],
  [
    'none of two species',
    [
      [1, 1],
      [3, 3],
    ],
    undefined,
  ],
  ['nothing where there is none', [], undefined],
])('needs no choice of a name: %s', (_, names, id) => {
  const taxa = names.map(([id, referenceTaxonId]) =>
    TaxonName.fromObject({ id, referenceTaxonId } as never),
  );
  expect(TaxonName.onlyOneOf(taxa)?.id).toBe(id);
});
