/*
 * Turns the text tables below into the taxon groups, taxonomic levels and taxon names of the
 * sample store. The species table is read once into groups, which serve twice: as TaxonGroup
 * records, and as the source of the names that point back to those groups by id. Names are
 * gathered in one array, species and synonyms first, then genera, then families, and are stored
 * together at the end. Ids mostly follow from positions, so inserting a row shifts the ids after
 * it.
 */
import { TaxonGroupTypeIds, TaxonomicLevelIds } from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, lines } from './fill';

/** Commercial species with the scientific names that they cover; a synonym follows its name after "=". */
const SPECIES = `
  ANE | European anchovy          | Engraulis encrasicolus
  BIB | Pouting                   | Trisopterus luscus
  BLL | Brill                     | Scophthalmus rhombus
  BRB | Black seabream            | Spondyliosoma cantharus
  BSS | European seabass          | Dicentrarchus labrax
  COD | Atlantic cod              | Gadus morhua
  COE | European conger           | Conger conger
  CRE | Edible crab               | Cancer pagurus
  CTC | Common cuttlefish         | Sepia officinalis
  DAB | Common dab                | Limanda limanda
  GUR | Red gurnard               | Chelidonichthys cuculus = Aspitrigla cuculus
  GUU | Tub gurnard               | Chelidonichthys lucerna = Trigla lucerna
  HAD | Haddock                   | Melanogrammus aeglefinus
  HKE | European hake             | Merluccius merluccius
  HOM | Atlantic horse mackerel   | Trachurus trachurus
  JOD | John dory                 | Zeus faber
  LBE | European lobster          | Homarus gammarus
  LEM | Lemon sole                | Microstomus kitt
  LEZ | Megrims nei               | Lepidorhombus whiffiagonis, Lepidorhombus boscii
  LIN | Ling                      | Molva molva
  MAC | Atlantic mackerel         | Scomber scombrus
  MNZ | Monkfishes nei            | Lophius piscatorius, Lophius budegassa
  MUR | Surmullet                 | Mullus surmuletus
  MZZ | Marine fishes nei         |
  NEP | Norway lobster            | Nephrops norvegicus
  OCC | Common octopus            | Octopus vulgaris
  PIL | European pilchard         | Sardina pilchardus
  PLE | European plaice           | Pleuronectes platessa
  POK | Saithe                    | Pollachius virens
  POL | Pollack                   | Pollachius pollachius
  SBR | Blackspot seabream        | Pagellus bogaraveo
  SCE | Great Atlantic scallop    | Pecten maximus
  SCR | Spinous spider crab       | Maja brachydactyla = Maja squinado
  SKA | Raja rays nei             | Raja clavata, Leucoraja naevus = Raja naevus, Raja montagui, Raja undulata, Raja brachyura
  SOL | Common sole               | Solea solea = Solea vulgaris
  SQC | Common squids nei         | Loligo vulgaris, Loligo forbesii
  SYC | Small-spotted catshark    | Scyliorhinus canicula
  TUR | Turbot                    | Scophthalmus maximus = Psetta maxima
  WHE | Whelk                     | Buccinum undatum
  WHG | Whiting                   | Merlangius merlangus
`;

/** Example catches name these by their identifiers. */
const FIXED_IDS: Record<string, number> = {
  MNZ: 1122,
  'Lophius piscatorius': 1033,
  'Lophius budegassa': 1034,
};

/**
 * The codes are also the endings of metier labels in the sample, such as DEF in OTB_DEF.
 */
const TARGETS = `
  CEP | Cephalopods
  CRU | Crustaceans
  DEF | Demersal fish
  DWS | Deep-water species
  MCD | Mixed crustaceans and demersal fish
  MOL | Molluscs
  SPF | Small pelagic fish
`;

/**
 * Families are listed by hand because the species table doesn't name them; no record links a genus
 * or a species to its family.
 */
const FAMILIES = ['Gadidae', 'Merlucciidae', 'Rajidae', 'Soleidae', 'Sparidae', 'Triglidae'];

/**
 * Groups get their ids before the names are built, since each species name stores the id of its
 * group.
 */
export function fillSpecies(store: Store): void {
  fill(store, 'TaxonGroupType', [
    { id: TaxonGroupTypeIds.FAO, label: 'FAO', name: 'Commercial species' },
    { id: TaxonGroupTypeIds.METIER, label: 'METIER', name: 'Target species of metiers' },
  ]);
  // The id is the row number unless FIXED_IDS has one: ANE gets 1, MNZ in row 22 gets 1122, and
  // MUR after it gets 23, so 22 stays free. Taxa is kept here for the names and left out of the
  // stored groups.
  const groups = lines(SPECIES, 'label', 'name', 'taxa').map(({ label, name, taxa }, index) => ({
    id: FIXED_IDS[label] ?? index + 1,
    label,
    name,
    taxa,
  }));
  // Both kinds of group go into one TaxonGroup list and are told apart by levelId alone.
  fill(store, 'TaxonGroup', [
    ...groups.map(({ id, label, name }) => ({ id, label, name, levelId: TaxonGroupTypeIds.FAO })),
    ...lines(TARGETS, 'label', 'name').map((target) => ({
      ...target,
      levelId: TaxonGroupTypeIds.METIER,
    })),
  ]);

  fill(store, 'TaxonomicLevel', [
    { id: TaxonomicLevelIds.FAMILY, label: 'FAMILY', name: 'Family' },
    { id: TaxonomicLevelIds.GENUS, label: 'GENUS', name: 'Genus' },
    { id: TaxonomicLevelIds.SPECIES, label: 'SPECIES', name: 'Species' },
    { id: TaxonomicLevelIds.SUBSPECIES, label: 'SUBSPECIES', name: 'Subspecies' },
  ]);
  // The length of this array also numbers the names, so each name must be pushed before the next
  // one is added.
  const names: object[] = [];
  // Adds one name and returns its id, so that a synonym can refer to the name just added. Without
  // a reference the name is a referent and refers to itself.
  const add = (name: string, levelId: number, groupIds: number[], referenceTaxonId?: number) => {
    const id = FIXED_IDS[name] ?? names.length + 1;
    const referent = referenceTaxonId === undefined;
    // Four letters of the genus and three of the species make the label: "Gadus morhua" gives
    // GADUMOR. A single word doesn't match the pattern and is only put in capitals, as in GADUS.
    const label = name.replace(/^(\w{4})\w* (\w{3})\w*$/, '$1$2').toUpperCase();
    names.push({
      id,
      label,
      name,
      levelId,
      taxonGroupIds: groupIds,
      isReferent: referent,
      referenceTaxonId: referenceTaxonId ?? id,
    });
    return id;
  };
  // A set, because genera recur: Pollachius comes from both POK and POL but must be added once.
  const genera = new Set<string>();
  groups.forEach(({ id: groupId, taxa }) => {
    // MZZ covers no taxa, and splitting an empty text still gives one empty item; the filter keeps
    // it from becoming a nameless taxon.
    for (const taxon of taxa.split(', ').filter((text) => text)) {
      const [name, synonym] = taxon.split(' = ');
      const id = add(name, TaxonomicLevelIds.SPECIES, [groupId]);
      if (synonym) add(synonym, TaxonomicLevelIds.SPECIES, [groupId], id);
      // Only the accepted name counts, so Aspitrigla, known here just from a synonym, gets no
      // genus record.
      genera.add(name.split(' ')[0]);
    }
  });
  genera.forEach((genus) => add(genus, TaxonomicLevelIds.GENUS, []));
  FAMILIES.forEach((family) => add(family, TaxonomicLevelIds.FAMILY, []));
  fill(store, 'TaxonName', names);
}
