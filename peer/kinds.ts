/** The tables of reference records, each with the table of its levels. */
export const LEVELS: Record<string, string | null> = {
  AcquisitionLevel: null,
  AnalyticReference: null,
  Department: null,
  DepthToCoastGradient: null,
  DistanceToCoastGradient: null,
  Fraction: 'Matrix',
  Gear: 'GearClassification',
  GearClassification: null,
  Location: 'LocationLevel',
  LocationClassification: null,
  LocationLevel: null,
  Matrix: null,
  Method: null,
  Metier: 'Gear',
  NearbySpecificArea: null,
  Parameter: null,
  Pmfm: 'Parameter',
  Program: null,
  ProgramPrivilege: null,
  QualitativeValue: 'Parameter',
  QualityFlag: null,
  SaleType: null,
  Software: null,
  Strategy: 'Program',
  TaxonGroup: 'TaxonGroupType',
  TaxonGroupType: null,
  TaxonName: 'TaxonomicLevel',
  TaxonomicLevel: null,
  Unit: null,
  VesselType: null,
};

/** Names of fields that do not tell the table of the record that they refer to. */
const SPECIAL: Record<string, string> = {
  depthGradient: 'DepthToCoastGradient',
  observer: 'Person',
  partner: 'Department',
  pmfmStrategy: '',
  privilege: 'ProgramPrivilege',
  recorderDepartment: 'Department',
  recorderPerson: 'Person',
  vesselSnapshot: 'Vessel',
};

/** The table that a field refers to, by its name: "departureLocation" and "locationIds" both give "Location". */
export function entityOf(field: string): string {
  const name = field.replace(/Ids?$|s$/, '');
  if (name in SPECIAL) return SPECIAL[name];
  return name.endsWith('Location') ? 'Location' : name.charAt(0).toUpperCase() + name.slice(1);
}

/** Whether a record, or anything inside it, refers to another one. */
export function refersTo(value: unknown, entity: string, id: number): boolean {
  if (Array.isArray(value)) return value.some((item) => refersTo(item, entity, id));
  if (value === null || typeof value !== 'object') return false;
  return Object.entries(value).some(([field, held]) => {
    if (held == null) return false;
    if (typeof held !== 'object')
      return held === id && field.endsWith('Id') && entityOf(field) === entity;
    // The quantities of a strategy have identifiers of their own, and name their PMFM inside.
    const items: unknown[] = field === 'pmfms' ? [] : Array.isArray(held) ? held : [held];
    const found = items.some((item) => item === id || (item as { id?: number } | null)?.id === id);
    return (found && entityOf(field) === entity) || refersTo(held, entity, id);
  });
}
