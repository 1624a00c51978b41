/*
 * Fills the small reference tables of the store. Flags, sale types, privileges and acquisition
 * levels are derived from the constants of the model, so their ids or codes agree with it; the
 * other rows are written out here.
 */
import {
  AcquisitionLevelCodes,
  ProgramPrivilegeIds,
  QualityFlagIds,
  SaleTypeIds,
} from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { fill, lines } from './fill';

/**
 * The first label is also written into strategies by fillPrograms, so the two have to change
 * together.
 */
const ANALYTIC_REFERENCES = `
  P101-0001-01-DF | Data collection, demersal fish
  P101-0002-01-DF | Data collection, small pelagic fish
  P101-0003-01-DF | Data collection, crustaceans
  P205-0011-02-RE | Recruitment of seabass
  P307-0004-01-RE | Survival of discards
`;

const DISTANCES = `
  0-3   | Less than 3 miles
  3-12  | 3 to 12 miles
  12-20 | 12 to 20 miles
  20+   | More than 20 miles
`;

const DEPTHS = `
  0-20   | Less than 20 m
  20-100 | 20 to 100 m
  100+   | More than 100 m
`;

const AREAS = `
  WIND    | Wind farm
  WRECK   | Wreck
  RESERVE | Marine reserve
`;

/** "NOT_QUALIFIED" becomes "Not qualified". */
const nameOf = (code: string) =>
  (code.charAt(0) + code.slice(1).toLowerCase()).replaceAll('_', ' ');

/**
 * Each key becomes the label and its number the id, with a readable name made from the key.
 */
const fromIds = (ids: Record<string, number>) =>
  Object.entries(ids).map(([label, id]) => ({ id, label, name: nameOf(label) }));

export function fillSmallTables(store: Store): void {
  fill(store, 'QualityFlag', fromIds(QualityFlagIds));
  fill(store, 'SaleType', fromIds(SaleTypeIds));
  fill(store, 'ProgramPrivilege', fromIds(ProgramPrivilegeIds));
  const levels = Object.values(AcquisitionLevelCodes);
  fill(
    store,
    'AcquisitionLevel',
    levels.map((label) => ({ label, name: nameOf(label) })),
  );
  fill(store, 'AnalyticReference', lines(ANALYTIC_REFERENCES, 'label', 'name'));
  // The rank comes from the position in the text: "0-3" gets 1 and "20+" gets 4. A row inserted in
  // between renumbers those after it.
  const inOrder = (text: string) =>
    lines(text, 'label', 'name').map((item, index) => ({ ...item, rankOrder: index + 1 }));
  fill(store, 'DistanceToCoastGradient', inOrder(DISTANCES));
  fill(store, 'DepthToCoastGradient', inOrder(DEPTHS));
  fill(store, 'NearbySpecificArea', inOrder(AREAS));
  fill(store, 'VesselType', [
    { label: 'FISHING', name: 'Fishing vessel' },
    { label: 'RESEARCH', name: 'Research vessel' },
    { label: 'RECREATIONAL', name: 'Recreational boat' },
  ]);
}
