import { InjectionToken } from '@angular/core';
import { FormFieldDefinitionMap } from '@core/form/form-field-definition';
import { defineOptions } from './define-options';

/** Options of the whole installation, kept by the server. */
export const CoreConfigOptions = defineOptions({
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
  APP_MIN_VERSION: {
    key: 'brenthal.app.version.min',
    label: 'CONFIGURATION.OPTIONS.APP_MIN_VERSION',
    type: 'string',
  },
  ANDROID_INSTALL_URL: {
    key: 'brenthal.android.install.url',
    label: 'CONFIGURATION.OPTIONS.ANDROID_INSTALL_URL',
    type: 'string',
  },
  FAVICON: {
    key: 'brenthal.favicon',
    label: 'CONFIGURATION.OPTIONS.FAVICON',
    type: 'string',
  },
  HOME_PARTNERS_DEPARTMENTS: {
    key: 'brenthal.home.partners.departments',
    label: 'CONFIGURATION.OPTIONS.HOME.PARTNER_DEPARTMENTS',
    type: 'string',
  },
  COLOR_PRIMARY: {
    key: 'brenthal.color.primary',
    label: 'CONFIGURATION.OPTIONS.COLORS.PRIMARY',
    type: 'color',
  },
  COLOR_SECONDARY: {
    key: 'brenthal.color.secondary',
    label: 'CONFIGURATION.OPTIONS.COLORS.SECONDARY',
    type: 'color',
  },
  COLOR_TERTIARY: {
    key: 'brenthal.color.tertiary',
    label: 'CONFIGURATION.OPTIONS.COLORS.TERTIARY',
    type: 'color',
  },
  COLOR_SUCCESS: {
    key: 'brenthal.color.success',
    label: 'CONFIGURATION.OPTIONS.COLORS.SUCCESS',
    type: 'color',
  },
  COLOR_WARNING: {
    key: 'brenthal.color.warning',
    label: 'CONFIGURATION.OPTIONS.COLORS.WARNING',
    type: 'color',
  },
  COLOR_ACCENT: {
    key: 'brenthal.color.accent',
    label: 'CONFIGURATION.OPTIONS.COLORS.ACCENT',
    type: 'color',
  },
  COLOR_DANGER: {
    key: 'brenthal.color.danger',
    label: 'CONFIGURATION.OPTIONS.COLORS.DANGER',
    type: 'color',
  },
  PROFILE_ADMIN_LABEL: {
    key: 'brenthal.enumeration.userProfile.ADMIN.label',
    label: 'CONFIGURATION.OPTIONS.PROFILE.ADMIN',
    type: 'string',
    defaultValue: 'ADMIN',
  },
  PROFILE_SUPERVISOR_LABEL: {
    key: 'brenthal.enumeration.userProfile.SUPERVISOR.label',
    label: 'CONFIGURATION.OPTIONS.PROFILE.SUPERVISOR',
    type: 'string',
    defaultValue: 'SUPERVISOR',
  },
  PROFILE_USER_LABEL: {
    key: 'brenthal.enumeration.userProfile.USER.label',
    label: 'CONFIGURATION.OPTIONS.PROFILE.USER',
    type: 'string',
    defaultValue: 'USER',
  },
  VESSEL_DEFAULT_STATUS: {
    key: 'brenthal.vessel.status.default',
    label: 'CONFIGURATION.OPTIONS.VESSEL.DEFAULT_NEW_VESSEL_STATUS',
    type: 'integer',
  },
  TESTING: {
    key: 'brenthal.testing.enable',
    label: 'CONFIGURATION.OPTIONS.TESTING',
    type: 'boolean',
  },
});

/** Options that the application's features add for the configuration editor; the same member replaces a core one. */
export const EXTRA_CONFIG_OPTIONS = new InjectionToken<FormFieldDefinitionMap>('defaultOptions');
