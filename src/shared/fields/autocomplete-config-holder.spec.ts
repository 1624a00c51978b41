import { MatAutocompleteFieldConfigHolder } from './autocomplete-config-holder';

describe('MatAutocompleteFieldConfigHolder', () => {
  it("prefers the user's attributes to those of the form", () => {
    const holder = new MatAutocompleteFieldConfigHolder({
      getUserAttributes: () => ['name', 'label'],
    });
    const config = holder.add('taxonGroup', { attributes: ['label'], filter: { statusId: 1 } });

    expect(config.filter).toEqual({ searchAttributes: ['name', 'label'], statusId: 1 });
    expect(config.displayWith?.({ label: 'COD', name: 'Cod' })).toBe('Cod - COD');
    expect(holder.get('taxonGroup')).toBe(config);
  });

  it.each([
    {
      case: 'a single attribute',
      options: { attributes: ['label'] },
      filter: { searchAttribute: 'label' },
    },
    {
      case: "the filter's own attribute",
      options: { attributes: ['label'], filter: { searchAttribute: 'name' } },
      filter: { searchAttribute: 'name' },
    },
    { case: 'nothing given', options: {}, filter: { searchAttributes: ['label', 'name'] } },
  ])('searches by $case', ({ options, filter }) => {
    expect(new MatAutocompleteFieldConfigHolder().add('port', options).filter).toEqual(filter);
  });

  it('takes two items for the same only when both are there', () => {
    const { compareWith } = new MatAutocompleteFieldConfigHolder().get('gear');
    expect(compareWith?.({ id: 1 }, { id: 1 })).toBe(true);
    expect(compareWith?.(null, undefined)).toBe(false);
  });

  it('refuses a field without name', () => {
    expect(() => new MatAutocompleteFieldConfigHolder().get('')).toThrow('Unable to add config');
  });
});
