import { StatusIds } from '@core/model/referential';
import {
  LocationLevelIds,
  ParameterLabelGroups,
  PmfmIds,
  TaxonomicLevelIds,
} from '@core/model/model-constants';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { defineOptions } from './define-options';

/**
 * Which records of a server's reference data the application knows by name. The defaults are the identifiers that the
 * application was built with: they stay as they are when a server's configuration overwrites the constants, else the
 * next server would inherit them.
 */
export const ReferentialConfigOptions = defineOptions({
  LOCATION_LEVEL_COUNTRY_ID: locationLevel('COUNTRY', 'LocationLevel.COUNTRY'),
  LOCATION_LEVEL_PORT_ID: locationLevel('PORT', 'LocationLevel.HARBOUR'),
  LOCATION_LEVEL_AUCTION_ID: locationLevel('AUCTION', 'locationLevel.AUCTION'),
  LOCATION_LEVEL_ICES_RECTANGLE_ID: locationLevel('ICES_RECTANGLE', 'locationLevel.RECTANGLE_ICES'),
  LOCATION_LEVEL_ICES_DIVISION_ID: locationLevel('ICES_DIVISION', 'locationLevel.ICES_DIVISION'),
  TAXONOMIC_LEVEL_FAMILY_ID: taxonomicLevel('FAMILY'),
  TAXONOMIC_LEVEL_GENUS_ID: taxonomicLevel('GENUS'),
  TAXONOMIC_LEVEL_SPECIES_ID: taxonomicLevel('SPECIES'),
  TAXONOMIC_LEVEL_SUBSPECIES_ID: taxonomicLevel('SUBSPECIES'),
  PMFM_MORSE_CODE_ID: pmfm('MORSE_CODE'),
  PMFM_STRATEGY_LABEL_ID: pmfm('STRATEGY_LABEL'),
  PMFM_AGE_ID: pmfm('AGE'),
  PMFM_SEX_ID: pmfm('SEX'),
  STRATEGY_PARAMETER_AGE_LABEL: parameter('AGE', 'LABEL'),
  STRATEGY_PARAMETER_SEX_LABEL: parameter('SEX', 'LABEL'),
  STRATEGY_PARAMETER_WEIGHT_LABELS: parameter('WEIGHT', 'LABELS'),
  STRATEGY_PARAMETER_LENGTH_LABELS: parameter('LENGTH', 'LABELS'),
  STRATEGY_PARAMETER_MATURITY_LABELS: parameter('MATURITY', 'LABELS'),
});

/** @param path part of the key; servers hold it with this very mix of cases and names */
function locationLevel(member: keyof typeof LocationLevelIds, path: string): FormFieldDefinition {
  return entityId(path, `LOCATION_LEVEL_${member}_ID`, 'LocationLevel', LocationLevelIds[member]);
}

function taxonomicLevel(member: keyof typeof TaxonomicLevelIds): FormFieldDefinition {
  return entityId(
    `taxonomicLevel.${member}`,
    `TAXONOMIC_LEVEL_${member}_ID`,
    'TaxonomicLevel',
    TaxonomicLevelIds[member],
  );
}

function pmfm(member: 'MORSE_CODE' | 'STRATEGY_LABEL' | 'AGE' | 'SEX'): FormFieldDefinition {
  return entityId(`pmfm.${member}`, `PMFM_${member}_ID`, 'Pmfm', PmfmIds[member]);
}

function entityId(
  path: string,
  label: string,
  entityName: string,
  defaultValue: number,
): FormFieldDefinition {
  return {
    key: `brenthal.enumeration.${path}.id`,
    label: `CONFIGURATION.OPTIONS.ENUMERATION.${label}`,
    type: 'entity',
    autocomplete: { filter: { entityName, statusIds: [StatusIds.DISABLE, StatusIds.ENABLE] } },
    defaultValue,
  };
}

function parameter(
  group: keyof typeof ParameterLabelGroups,
  suffix: 'LABEL' | 'LABELS',
): FormFieldDefinition {
  return {
    key: `brenthal.enumeration.parameter.${group.toLowerCase()}.${suffix.toLowerCase()}`,
    label: `CONFIGURATION.OPTIONS.ENUMERATION.STRATEGY_PARAMETER_${group}_${suffix}`,
    type: 'string',
    defaultValue: ParameterLabelGroups[group].join(','),
  };
}
