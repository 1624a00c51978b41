/*
 * Fills the Software kind of the store with three records, each with a label, a name and a map of
 * options. The first carries CONFIGURATION_ID and the long map that configurationOptions builds
 * from the shared constants, the favicon and the partners. The other two have maps written out by
 * hand, one of them empty. Whatever type a constant has, its option ends up as text.
 */
import { readFileSync } from 'node:fs';
import {
  LocationLevelIds,
  ParameterLabelGroups,
  PmfmIds,
  TaxonomicLevelIds,
} from '../../src/core/model/model-constants';
import { CONFIGURATION_ID, PARTNERS_OPTION } from '../operations/configuration';
import type { Store } from '../store';
import { fill } from './fill';

/** Servers have written them in each of these ways. */
const PARTNERS = ['department:1', '{"id":2,"label":"OBS"}', { id: 5, label: 'UNIV' }];

/** The configuration names the identifiers of the shared constants, so that changing them here changes the application. */
function configurationOptions(): Record<string, string> {
  // The path is resolved against this module, not the working directory. A missing icon throws
  // here, before any software is stored.
  const icon = readFileSync(new URL('../images/favicon.svg', import.meta.url), 'utf8');
  // The icon is percent-encoded because a bare # in its markup would end the data URL and start a
  // fragment. The partners become one JSON text; their second item is itself a string, so after
  // one parse it is still JSON text and needs another parse to give its id 2. HARBOUR takes its id
  // from the constant called PORT.
  const options = {
    'brenthal.favicon': `data:image/svg+xml,${encodeURIComponent(icon)}`,
    [PARTNERS_OPTION]: JSON.stringify(PARTNERS),
    'brenthal.auth.token.type': 'token',
    'brenthal.app.version.min': '1.0.0',
    'brenthal.android.install.url': 'https://example.org/brenthal.apk',
    'brenthal.color.primary': '#144391',
    'brenthal.color.secondary': '#a9cbee',
    'brenthal.color.tertiary': '#1d6fb8',
    'brenthal.color.accent': '#0f766e',
    'brenthal.color.danger': '#c62828',
    'brenthal.trip.enable': 'true',
    'brenthal.observedLocation.enable': 'true',
    'brenthal.enumeration.LocationLevel.COUNTRY.id': LocationLevelIds.COUNTRY,
    'brenthal.enumeration.LocationLevel.HARBOUR.id': LocationLevelIds.PORT,
    'brenthal.enumeration.locationLevel.AUCTION.id': LocationLevelIds.AUCTION,
    'brenthal.enumeration.locationLevel.RECTANGLE_ICES.id': LocationLevelIds.ICES_RECTANGLE,
    'brenthal.enumeration.locationLevel.ICES_DIVISION.id': LocationLevelIds.ICES_DIVISION,
    'brenthal.enumeration.taxonomicLevel.FAMILY.id': TaxonomicLevelIds.FAMILY,
    'brenthal.enumeration.taxonomicLevel.GENUS.id': TaxonomicLevelIds.GENUS,
    'brenthal.enumeration.taxonomicLevel.SPECIES.id': TaxonomicLevelIds.SPECIES,
    'brenthal.enumeration.taxonomicLevel.SUBSPECIES.id': TaxonomicLevelIds.SUBSPECIES,
    'brenthal.enumeration.pmfm.MORSE_CODE.id': PmfmIds.MORSE_CODE,
    'brenthal.enumeration.pmfm.STRATEGY_LABEL.id': PmfmIds.STRATEGY_LABEL,
    'brenthal.enumeration.pmfm.AGE.id': PmfmIds.AGE,
    'brenthal.enumeration.pmfm.SEX.id': PmfmIds.SEX,
    'brenthal.enumeration.parameter.age.label': ParameterLabelGroups.AGE,
    'brenthal.enumeration.parameter.sex.label': ParameterLabelGroups.SEX,
    'brenthal.enumeration.parameter.weight.labels': ParameterLabelGroups.WEIGHT,
    'brenthal.enumeration.parameter.length.labels': ParameterLabelGroups.LENGTH,
    'brenthal.enumeration.parameter.maturity.labels': ParameterLabelGroups.MATURITY,
  };
  // The return type promises text, so a number 7 becomes "7" and a list of "A" and "B" becomes
  // "A,B".
  return Object.fromEntries(Object.entries(options).map(([key, value]) => [key, String(value)]));
}

/**
 * The third record repeats some keys of the first with values of its own, and wraps ids in String
 * itself because nothing here converts them afterwards.
 */
export function fillSoftware(store: Store): void {
  fill(store, 'Software', [
    {
      id: CONFIGURATION_ID,
      label: 'WSFI',
      name: 'Western Seas Fisheries Institute',
      smallLogo: '/api/images/logo.svg',
      largeLogo: '/api/images/logo-large.svg',
      backgroundImages: ['/api/images/sea.svg', '/api/images/sea-at-night.svg'],
      properties: configurationOptions(),
    },
    { label: 'OBSMER', name: 'Observer logbook', properties: {} },
    {
      label: 'AUCTION-APP',
      name: 'Auction terminal',
      description: 'An option of every type, a long key, and a value above 100',
      properties: {
        'brenthal.trip.enable': 'true',
        'brenthal.auth.token.type': 'token',
        'brenthal.color.primary': '#0a7d5a',
        'brenthal.enumeration.LocationLevel.HARBOUR.id': String(LocationLevelIds.PORT),
        'brenthal.enumeration.locationLevel.RECTANGLE_ICES.id': String(
          LocationLevelIds.ICES_RECTANGLE,
        ),
        'brenthal.enumeration.parameter.weight.labels': 'WEIGHT',
        'brenthal.vessel.status.default': '150',
      },
    },
  ]);
}
