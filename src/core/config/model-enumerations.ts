/*
 * Overwrites the members of shared constant objects in place with what a server's configuration
 * gives, so code that looks up a member afterwards gets the server's value, while a value copied
 * out earlier stays as it was. Identifiers and single labels fall back to the defaults in
 * ReferentialConfigOptions, which were taken when that module loaded. A second call with another
 * configuration therefore falls back to the built-in values and not to those of the server before.
 */
import { isNilOrBlank } from '@core/functions';
import { UserProfileLabels } from '@core/model';
import {
  LocationLevelIds,
  ParameterLabelGroups,
  PmfmIds,
  TaxonomicLevelIds,
} from '@core/model/model-constants';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { Configuration } from './configuration';
import { CoreConfigOptions } from './core-config-options';
import { optionAsNumber } from './option-values';
import { ReferentialConfigOptions } from './referential-config-options';

/** Makes the application know the records of this server's reference data by its own identifiers and labels. */
export function updateModelEnumerations(config: Configuration): void {
  /** An option that can't be read keeps its default: a wrong identifier would lose the filter that it stands in. */
  const id = (definition: FormFieldDefinition) =>
    optionAsNumber(config.getProperty(definition), Number(definition.defaultValue));
  // A blank text counts as not set, so it can't wipe out a label.
  const label = (definition: FormFieldDefinition) => {
    const value = config.getProperty(definition);
    return isNilOrBlank(value) ? String(definition.defaultValue) : value;
  };
  // An absent list becomes an empty group, not undefined.
  const labels = (definition: FormFieldDefinition) => config.getPropertyAsStrings(definition) ?? [];

  Object.assign(UserProfileLabels, {
    ADMIN: label(CoreConfigOptions.PROFILE_ADMIN_LABEL),
    SUPERVISOR: label(CoreConfigOptions.PROFILE_SUPERVISOR_LABEL),
    USER: label(CoreConfigOptions.PROFILE_USER_LABEL),
  });
  const options = ReferentialConfigOptions;
  // Members not named here keep the values they had.
  Object.assign(LocationLevelIds, {
    COUNTRY: id(options.LOCATION_LEVEL_COUNTRY_ID),
    PORT: id(options.LOCATION_LEVEL_PORT_ID),
    AUCTION: id(options.LOCATION_LEVEL_AUCTION_ID),
    ICES_RECTANGLE: id(options.LOCATION_LEVEL_ICES_RECTANGLE_ID),
    ICES_DIVISION: id(options.LOCATION_LEVEL_ICES_DIVISION_ID),
  });
  Object.assign(TaxonomicLevelIds, {
    FAMILY: id(options.TAXONOMIC_LEVEL_FAMILY_ID),
    GENUS: id(options.TAXONOMIC_LEVEL_GENUS_ID),
    SPECIES: id(options.TAXONOMIC_LEVEL_SPECIES_ID),
    SUBSPECIES: id(options.TAXONOMIC_LEVEL_SUBSPECIES_ID),
  });
  Object.assign(PmfmIds, {
    MORSE_CODE: id(options.PMFM_MORSE_CODE_ID),
    STRATEGY_LABEL: id(options.PMFM_STRATEGY_LABEL_ID),
    AGE: id(options.PMFM_AGE_ID),
    SEX: id(options.PMFM_SEX_ID),
  });
  // AGE and SEX take one label, wrapped because a group is a list: 'AGE' becomes ['AGE']. The
  // other groups are read as lists already.
  Object.assign(ParameterLabelGroups, {
    AGE: [label(options.STRATEGY_PARAMETER_AGE_LABEL)],
    SEX: [label(options.STRATEGY_PARAMETER_SEX_LABEL)],
    WEIGHT: labels(options.STRATEGY_PARAMETER_WEIGHT_LABELS),
    LENGTH: labels(options.STRATEGY_PARAMETER_LENGTH_LABELS),
    MATURITY: labels(options.STRATEGY_PARAMETER_MATURITY_LABELS),
  });
}
