/*
 * Fills the classifications, the levels and then the locations themselves, from small text tables
 * and from a computed grid of rectangles. A port names its country by label and an auction its
 * port, and these labels are turned into ids by looking in the store. That is why countries go in
 * before ports, and ports before auctions.
 */
import { LocationLevelIds } from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, idOf, lines } from './fill';

const COUNTRIES = `
  FRA | France
  BEL | Belgium
  DNK | Denmark
  ESP | Spain
  GBR | United Kingdom
  IRL | Ireland
  NLD | Netherlands
  PRT | Portugal
`;

/**
 * The third column is the label of a country in the table above; a port of a new country needs a
 * row there first.
 */
const PORTS = `
  FRBES | Brest                | FRA
  FRBOL | Boulogne-sur-Mer     | FRA
  FRCER | Cherbourg            | FRA
  FRCOC | Concarneau           | FRA
  FRDPE | Dieppe               | FRA
  FRDRZ | Douarnenez           | FRA
  FRFEC | Fécamp               | FRA
  FRGFR | Granville            | FRA
  FRGVC | Le Guilvinec         | FRA
  FRLOC | Loctudy              | FRA
  FRLRT | Lorient              | FRA
  FRLRH | La Rochelle          | FRA
  FRLSO | Les Sables-d'Olonne  | FRA
  FROUI | Ouistreham           | FRA
  FRPBE | Port-en-Bessin       | FRA
  FRROS | Roscoff              | FRA
  FRSML | Saint-Malo           | FRA
  FRSGR | Saint-Guénolé        | FRA
  FRSJL | Saint-Jean-de-Luz    | FRA
  FRQUI | Quiberon             | FRA
  BEOST | Oostende             | BEL
  BEZEE | Zeebrugge            | BEL
  DKHAN | Hanstholm            | DNK
  DKSKA | Skagen               | DNK
  ESLCG | A Coruña             | ESP
  ESOND | Ondarroa             | ESP
  ESVGO | Vigo                 | ESP
  GBBXM | Brixham              | GBR
  GBNYL | Newlyn               | GBR
  GBPHD | Peterhead            | GBR
  IECTB | Castletownbere       | IRL
  IEDUN | Dunmore East         | IRL
  IEKBS | Killybegs            | IRL
  NLIJM | IJmuiden             | NLD
  NLURK | Urk                  | NLD
  PTPEN | Peniche              | PRT
`;

const AUCTIONS = `
  CR-BOL | Boulogne-sur-Mer auction | FRBOL
  CR-CON | Concarneau auction       | FRCOC
  CR-ERQ | Granville auction        | FRGFR
  CR-GVC | Le Guilvinec auction     | FRGVC
  CR-LRT | Lorient auction          | FRLRT
  CR-PBE | Port-en-Bessin auction   | FRPBE
  CR-ROS | Roscoff auction          | FRROS
  CR-SJL | Saint-Jean-de-Luz auction| FRSJL
`;

const DIVISIONS = `
  27.4.a | Northern North Sea
  27.4.b | Central North Sea
  27.4.c | Southern North Sea
  27.6.a | West of Scotland
  27.6.b | Rockall
  27.7.a | Irish Sea
  27.7.b | West of Ireland
  27.7.c | Porcupine Bank
  27.7.d | Eastern English Channel
  27.7.e | Western English Channel
  27.7.f | Bristol Channel
  27.7.g | Celtic Sea North
  27.7.h | Celtic Sea South
  27.7.j | Southwest of Ireland, east
  27.7.k | Southwest of Ireland, west
  27.8.a | Bay of Biscay, north
  27.8.b | Bay of Biscay, central
  27.8.c | Bay of Biscay, south
  27.8.d | Bay of Biscay, offshore
  27.9.a | Portuguese waters, east
`;

/** Rectangles of half a degree by one degree, named by row and column: 25E5 lies off Brest. */
export function rectangles(rows: [number, number], columns: [number, number]): object[] {
  // Both bounds are included, so rows 16 to 34 and columns -12 to 1 give 19 * 14 = 266 rectangles.
  const found: object[] = [];
  for (let row = rows[0]; row <= rows[1]; row++) {
    for (let west = columns[0]; west <= columns[1]; west++) {
      // Each letter covers ten degrees, counted from 40° W, and the digit is the degree within
      // them. West -5 gives 35, so letter E and digit 5. Columns have to lie between -40 and 29,
      // because outside of that no letter is found.
      const letter = 'BCDEFGH'[Math.floor((west + 40) / 10)];
      const label = `${row}${letter}${(west + 40) % 10}`;
      // The southern edge: row 25 gives 35.5 + 12.5 = 48.
      const south = 35.5 + row / 2;
      found.push({
        label,
        name: `${label} (${south}° N, ${Math.abs(west)}° ${west < 0 ? 'W' : 'E'})`,
      });
    }
  }
  return found;
}

export function fillLocations(store: Store): void {
  fill(store, 'LocationClassification', [
    { label: 'SEA', name: 'Maritime' },
    { label: 'LAND', name: 'Terrestrial' },
  ]);
  // The levels take their ids from the constants, since other code picks locations by comparing
  // levelId with them.
  fill(store, 'LocationLevel', [
    { id: LocationLevelIds.COUNTRY, label: 'COUNTRY', name: 'Country' },
    { id: LocationLevelIds.PORT, label: 'PORT', name: 'Port' },
    { id: LocationLevelIds.AUCTION, label: 'AUCTION', name: 'Auction' },
    { id: LocationLevelIds.ICES_RECTANGLE, label: 'ICES_RECTANGLE', name: 'Statistical rectangle' },
    { id: LocationLevelIds.ICES_DIVISION, label: 'ICES_DIVISION', name: 'Division' },
  ]);
  // Stores one level, with ids counted on from the next free one. The parent's label is taken out
  // of the record and replaced by parentId, which stays undefined for countries, divisions and
  // rectangles. Parents are looked up before the batch is stored, so a parent must come from an
  // earlier call and not from the same list.
  const add = (levelId: number, records: Record<string, unknown>[]) => {
    const first = store.nextId('Location');
    const located = records.map(({ parent, ...record }, index) => ({
      ...record,
      id: first + index,
      levelId,
      parentId: parent && idOf(store, 'Location', String(parent)),
    }));
    fill(store, 'Location', located);
  };
  add(LocationLevelIds.COUNTRY, lines(COUNTRIES, 'label', 'name'));
  add(LocationLevelIds.PORT, lines(PORTS, 'label', 'name', 'parent'));
  add(LocationLevelIds.AUCTION, lines(AUCTIONS, 'label', 'name', 'parent'));
  add(LocationLevelIds.ICES_DIVISION, lines(DIVISIONS, 'label', 'name'));
  add(LocationLevelIds.ICES_RECTANGLE, rectangles([16, 34], [-12, 1]) as Record<string, unknown>[]);
}
