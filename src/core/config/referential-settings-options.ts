/*
 * Defines enum options whose choices name item attributes: the key of a choice is one attribute or
 * several joined by commas, and its value is the translation key of its caption. Vessels have
 * choices of their own; the other fields share one list through attributesOf.
 */
import { FormFieldDefinition, FormFieldValue } from '@core/form/form-field-definition';
import { defineOptions } from './define-options';

/**
 * Shared by six options, so a change made to this array shows in each of them. It must stand above
 * the options, which read it while the module loads.
 */
const GENERIC_VALUES: FormFieldValue[] = [
  { key: 'label,name', value: 'SETTINGS.FIELDS.ATTRIBUTES.LABEL_NAME' },
  { key: 'name', value: 'SETTINGS.FIELDS.ATTRIBUTES.NAME' },
  { key: 'name,label', value: 'SETTINGS.FIELDS.ATTRIBUTES.NAME_LABEL' },
  { key: 'label', value: 'SETTINGS.FIELDS.ATTRIBUTES.LABEL' },
];

/** Device options that choose what a list field shows of its items. */
export const ReferentialLocalSettingsOptions = defineOptions({
  FIELD_VESSEL_SNAPSHOT_ATTRIBUTES: {
    key: 'brenthal.field.vesselSnapshot.attributes',
    label: 'SETTINGS.FIELDS.VESSEL.NAME',
    type: 'enum',
    values: [
      {
        key: 'exteriorMarking,name',
        value: 'SETTINGS.FIELDS.VESSEL.ATTRIBUTES.EXTERIOR_MARKING_NAME',
      },
      {
        key: 'registrationCode,name',
        value: 'SETTINGS.FIELDS.VESSEL.ATTRIBUTES.REGISTRATION_CODE_NAME',
      },
    ],
  },
  FIELD_DEPARTMENT_ATTRIBUTES: attributesOf('department', 'DEPARTMENT'),
  FIELD_LOCATION_ATTRIBUTES: attributesOf('location', 'LOCATION'),
  FIELD_QUALITATIVE_VALUE_ATTRIBUTES: attributesOf('qualitativeValue', 'QUALITATIVE_VALUE'),
  FIELD_TAXON_GROUP_ATTRIBUTES: attributesOf('taxonGroup', 'TAXON_GROUP'),
  FIELD_TAXON_NAME_ATTRIBUTES: attributesOf('taxonName', 'TAXON_NAME'),
  FIELD_GEAR_ATTRIBUTES: attributesOf('gear', 'GEAR'),
});

/**
 * 'gear' and 'GEAR' give the key 'brenthal.field.gear.attributes' and the label
 * 'SETTINGS.FIELDS.GEAR'.
 */
function attributesOf(fieldName: string, label: string): FormFieldDefinition {
  return {
    key: `brenthal.field.${fieldName}.attributes`,
    label: `SETTINGS.FIELDS.${label}`,
    type: 'enum',
    values: GENERIC_VALUES,
  };
}
