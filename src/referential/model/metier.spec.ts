/*
 * Checks how a metier takes over the texts of its gear or taxon group, and how its plain form
 * completes the gear.
 */
import { Metier } from './metier';

describe('Metier', () => {
  const source = {
    id: 1,
    label: 'OTB_DEF',
    name: 'Bottom trawl for fish',
    gear: { id: 2, label: 'OTB' },
    taxonGroup: { id: 3, label: 'DEF', name: 'Demersal fish' },
  };

  it('can show itself under its taxon group or gear, as far as these have texts', () => {
    expect(Metier.fromObject(source, { useChildAttributes: 'TaxonGroup' })).toMatchObject({
      label: 'DEF',
      name: 'Demersal fish',
    });
    // The gear has a label but no name, so only the label changes.
    expect(Metier.fromObject(source, { useChildAttributes: 'Gear' })).toMatchObject({
      label: 'OTB',
      name: 'Bottom trawl for fish',
    });
  });

  it('names the table of a gear that lacks it', () => {
    // The mock keeps the expected warning off the console and records it for the last check.
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    expect(Metier.fromObject(source).asObject()).toMatchObject({
      gear: { id: 2, entityName: 'Gear' },
    });
    expect(warn).toHaveBeenCalledWith('Missing gear.entityName in Metier instance');
  });
});
