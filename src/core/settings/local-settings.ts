import { InjectionToken } from '@angular/core';
import { Dayjs } from 'dayjs';
import { LatLongFormat } from '@core/config/environment';
import { FormFieldDefinitionMap } from '@core/form/form-field-definition';

/** FIELD is work on board or in an auction hall, DESK is work at a computer. */
export type UsageMode = 'FIELD' | 'DESK';

/** A page that was opened, with the pages opened below it. */
export interface HistoryPageReference {
  /** May hold markup. */
  title: string;
  /** Translation key, or markup. */
  subtitle?: string;
  /** Route address without its query. */
  path: string;
  /** ISO 8601 text once it has been stored. */
  time?: Dayjs | string;
  icon?: string;
  matIcon?: string;
  children?: HistoryPageReference[];
}

/** A set of data that was imported for work without network. */
export interface OfflineFeature<F = Record<string, unknown>> {
  /** Lower case. */
  name: string;
  /** ISO 8601 date and time of the last import. */
  lastSyncDate?: string;
  filter?: F;
}

export type PageSettings = Record<string, unknown>;

/** What one installation of the application remembers about its use. */
export interface LocalSettings {
  accountInheritance?: boolean;
  locale?: string;
  /** The account whose language was taken over last, and that language. */
  inheritedLocale?: string;
  latLongFormat?: LatLongFormat;
  pageHistoryMaxSize?: number;
  usageMode?: UsageMode;
  mobile?: boolean;
  touchUi?: boolean;
  peerUrl?: string;
  properties?: Record<string, string | null | undefined>;
  /** Settings of each page, by the page's identifier with "/" written "__". */
  pages?: Record<string, PageSettings>;
  pageHistory?: HistoryPageReference[];
  /** Older records hold "name#date" texts. */
  offlineFeatures?: (OfflineFeature | string)[];
}

/** Key of the stored record, a JSON text. */
export const SETTINGS_STORAGE_KEY = 'settings';

/** Device options that the settings page offers. */
export const LOCAL_SETTINGS_OPTIONS = new InjectionToken<FormFieldDefinitionMap>(
  'LocalSettingsOptions',
);

/** Overrides some of the built-in defaults. */
export const DEFAULT_LOCAL_SETTINGS = new InjectionToken<Partial<LocalSettings>>(
  'DefaultLocalSettings',
);

export interface AppLocale {
  key: string;
  /** Name of the language, in that language. */
  value: string;
}

/** The languages offered to the user. */
export const APP_LOCALES = new InjectionToken<AppLocale[]>('APP_LOCALES');
