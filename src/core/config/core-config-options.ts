/*
 * Declares the options that an installation keeps on its server, each with its property key and
 * type and, where needed, a label, values and a default. ConfigService joins them with
 * EXTRA_CONFIG_OPTIONS for the editor, and the getters of Configuration take such a definition to
 * look up the value. Two helpers build the entries that differ only by name.
 */
import { InjectionToken } from '@angular/core';
import { FormFieldDefinition, FormFieldDefinitionMap } from '@core/form/form-field-definition';
import { StatusIds, StatusList } from '@core/model/referential';
import { defineNamedOptions } from './define-options';

/** Options of the whole installation, kept by the server. */
export const CoreConfigOptions = defineNamedOptions('CONFIGURATION.OPTIONS', {
  AUTH_TOKEN_TYPE: {
    key: 'brenthal.auth.token.type',
    label: 'CONFIGURATION.OPTIONS.AUTH_TOKEN_TYPE_PLACEHOLDER',
    type: 'enum',
    values: [
      { key: 'token', value: 'CONFIGURATION.OPTIONS.AUTH_TOKEN_TYPE.TOKEN' },
      { key: 'basic', value: 'CONFIGURATION.OPTIONS.AUTH_TOKEN_TYPE.BASIC' },
      { key: 'basic-and-token', value: 'CONFIGURATION.OPTIONS.AUTH_TOKEN_TYPE.BASIC_AND_TOKEN' },
    ],
    defaultValue: 'token',
  },
  APP_MIN_VERSION: { key: 'brenthal.app.version.min', type: 'string' },
  ANDROID_INSTALL_URL: { key: 'brenthal.android.install.url', type: 'string' },
  FAVICON: { key: 'brenthal.favicon', type: 'string' },
  HOME_PARTNERS_DEPARTMENTS: {
    key: 'brenthal.home.partners.departments',
    label: 'CONFIGURATION.OPTIONS.HOME.PARTNER_DEPARTMENTS',
    type: 'string',
  },
  COLOR_PRIMARY: color('PRIMARY'),
  COLOR_SECONDARY: color('SECONDARY'),
  COLOR_TERTIARY: color('TERTIARY'),
  COLOR_SUCCESS: color('SUCCESS'),
  COLOR_WARNING: color('WARNING'),
  COLOR_ACCENT: color('ACCENT'),
  COLOR_DANGER: color('DANGER'),
  PROFILE_ADMIN_LABEL: profile('ADMIN'),
  PROFILE_SUPERVISOR_LABEL: profile('SUPERVISOR'),
  PROFILE_USER_LABEL: profile('USER'),
  VESSEL_DEFAULT_STATUS: {
    key: 'brenthal.vessel.status.default',
    label: 'CONFIGURATION.OPTIONS.VESSEL.DEFAULT_NEW_VESSEL_STATUS',
    type: 'enum',
    // Nobody could choose a disabled one.
    values: StatusList.filter(({ id }) => id !== StatusIds.DISABLE).map(({ id, label }) => ({
      key: String(id),
      value: label,
    })),
  },
  TESTING: { key: 'brenthal.testing.enable', type: 'boolean' },
});

/** Options that the application's features add for the configuration editor; the same member replaces a core one. */
export const EXTRA_CONFIG_OPTIONS = new InjectionToken<FormFieldDefinitionMap>('defaultOptions');

/**
 * Has to stay a function declaration, like profile(): CoreConfigOptions calls both further up
 * while the module loads, which works only through hoisting.
 */
function color(name: string): FormFieldDefinition {
  const label = `CONFIGURATION.OPTIONS.COLORS.${name}`;
  // PRIMARY gives the key brenthal.color.primary, while the label keeps the capitals. No default
  // is set here.
  return { key: `brenthal.color.${name.toLowerCase()}`, label, type: 'color' };
}

/** What the server calls it. */
function profile(name: string): FormFieldDefinition {
  // The key keeps the capitals, as in brenthal.enumeration.userProfile.ADMIN.label. With the name
  // as default, getProperty() gives ADMIN as long as the server has no value for it.
  return {
    key: `brenthal.enumeration.userProfile.${name}.label`,
    label: `CONFIGURATION.OPTIONS.PROFILE.${name}`,
    type: 'string',
    defaultValue: name,
  };
}
