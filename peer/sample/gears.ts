/*
 * Fills the store with gear classifications, gears and metiers parsed from the text tables below.
 * Identifiers follow from the position of a line, so inserting one shifts all that come after it
 * in the same kind. Metiers are built last, from gears and taxon groups looked up by label; the
 * taxon groups must be in the store beforehand, or the lookup throws.
 */
import { TaxonGroupTypeIds } from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, idOf, lines } from './fill';

/** International codes; a third word gives the status. */
const GEARS = `
  PS  | Purse seines
  LA  | Surrounding nets without purse lines
  SB  | Beach seines
  SDN | Danish seines
  SSC | Scottish seines
  OTB | Single boat bottom otter trawls
  SPR | Pair seines
  TBB | Beam trawls
  OTT | Twin bottom otter trawls
  PTB | Bottom pair trawls
  TBN | Bottom trawls for Norway lobster | 0
  TBS | Bottom trawls for shrimp         | 0
  OTM | Single boat midwater otter trawls
  PTM | Midwater pair trawls
  DRB | Towed dredges
  DRH | Hand dredges
  HMD | Mechanized dredges
  LNP | Portable lift nets
  GNS | Set gillnets
  GND | Drift gillnets                   | 0
  GNC | Encircling gillnets
  GTR | Trammel nets
  GTN | Combined gillnets and trammel nets
  FPO | Pots
  FPN | Stationary uncovered pound nets
  FYK | Fyke nets
  LHP | Handlines and pole-and-lines
  LHM | Mechanized lines
  LLS | Set longlines
  LLD | Drifting longlines
  LL  | Longlines, not specified         | 0
  LTL | Trolling lines
  HAR | Harpoons
`;

/**
 * Same columns as above, numbered on after the 33 international gears: TRAWL70 becomes 34. Metiers
 * cannot name these, since they search the first classification only.
 */
const NATIONAL_GEARS = `
  TRAWL70   | Bottom trawl, mesh 70 to 99 mm
  TRAWL100  | Bottom trawl, mesh 100 mm and more
  NETSOLE   | Trammel net for sole
  NETMONK   | Tangle net for monkfish
  NETHAKE   | Gillnet for hake
  POTCRAB   | Pot for crab
  POTLOB    | Pot for lobster
  POTWHELK  | Pot for whelk
  LINEBASS  | Handline for seabass
  DREDGESC  | Dredge for scallop
  DREDGEOLD | Dredge without sorting grid | 0
  SEINESAR  | Purse seine for sardine
`;

/** Metiers as gear and target; a third word gives the status. */
const METIERS = `
  OTB | DEF
  OTB | CRU
  OTB | MCD
  OTB | CEP
  OTT | DEF
  OTT | CRU
  PTB | DEF
  TBB | DEF
  SDN | DEF
  OTM | SPF
  PTM | SPF
  PS  | SPF
  DRB | MOL
  GNS | DEF
  GNS | CRU
  GTR | DEF
  FPO | CRU | 0
  FPO | MOL
  FPO | CEP
  LLS | DEF
  LLS | DWS
  LHP | DEF
`;

export function fillGears(store: Store): void {
  fill(store, 'GearClassification', [
    { label: 'FAO', name: 'International gears' },
    { label: 'NATIONAL', name: 'National gears' },
  ]);
  // `levelId` is the position of the classification in the list above. `status` is taken out of
  // the record, and a line without a third word gets the status 1.
  const read = (text: string, levelId: number) =>
    lines(text, 'label', 'name', 'status').map(({ status, ...gear }) => ({
      ...gear,
      levelId,
      statusId: status === '0' ? 0 : 1,
    }));
  // Both tables go into one call because a second one would number from 1 again and reuse
  // identifiers of the first.
  fill(store, 'Gear', [...read(GEARS, 1), ...read(NATIONAL_GEARS, 2)]);

  // For example, "FPO | CRU | 0" gives the label FPO_CRU, the status 0 and the level 24, the
  // identifier of the gear FPO: the level of a metier is its gear, not a classification.
  const metiers = lines(METIERS, 'gear', 'target', 'status').map(({ gear, target, status }) => {
    const levelId = idOf(store, 'Gear', gear, 1);
    const taxonGroupId = idOf(store, 'TaxonGroup', target, TaxonGroupTypeIds.METIER);
    // Both records exist here, as idOf would have thrown otherwise.
    const names = [store.get('Gear', levelId)!.name!, store.get('TaxonGroup', taxonGroupId)!.name!];
    const name = `${names[0]} for ${names[1].toLowerCase()}`;
    const statusId = status === '0' ? 0 : 1;
    return { label: `${gear}_${target}`, name, levelId, taxonGroupId, statusId };
  });
  fill(store, 'Metier', metiers);
}
