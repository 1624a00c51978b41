/*
 * Runs the fillers of the sample tables in a fixed order inside one store transaction. Later
 * fillers look up records of earlier ones by label or number, as the landings do with programs,
 * locations and species, so a new filler belongs after those whose records it names.
 */
import type { Store } from '../store';
import { fillGears } from './gears';
import { fillHelpRequests } from './help-requests';
import { fillMany } from './many';
import { fillLandedTrip } from './landed-trip';
import { fillLandings } from './landings';
import { fillLocations } from './locations';
import { fillPersons } from './persons';
import { fillPmfms } from './pmfms';
import { fillProducts } from './products';
import { fillPrograms } from './programs';
import { fillSmallTables } from './small-tables';
import { fillSoftware } from './software';
import { fillSpecies } from './species';
import { fillTrash } from './trash';
import { fillTrips } from './trips';
import { fillUnusualPrograms } from './unusual-programs';
import { fillVessels } from './vessels';

/** Fills an empty store with data that looks like that of a fisheries institute. */
export function fillWithSamples(store: Store, large = false): void {
  store.transaction(() => {
    fillSoftware(store);
    fillPersons(store);
    fillSmallTables(store);
    fillLocations(store);
    fillSpecies(store);
    fillGears(store);
    fillPmfms(store);
    fillPrograms(store);
    fillUnusualPrograms(store);
    fillVessels(store);
    fillTrips(store);
    fillLandings(store);
    fillLandedTrip(store);
    fillProducts(store);
    fillTrash(store);
    fillHelpRequests(store);
    // Has to come last: it copies a trip, a landing and vessels that exist by then, and counts how
    // many records are still lacking.
    if (large) fillMany(store);
  });
}
