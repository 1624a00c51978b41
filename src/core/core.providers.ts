/*
 * Gathers the providers for storage, settings, configuration options, cache policies and
 * translations in one list for the application's start. Options and policies that are defined
 * apart are merged here into one object per token, so a service that injects the token sees them
 * together. The last entry holds the start until the fallback texts have loaded or failed.
 */
import { EnvironmentProviders, inject, provideAppInitializer, Provider } from '@angular/core';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { provideTranslateHttpLoader } from '@ngx-translate/http-loader';
import { catchError, Observable, of } from 'rxjs';
import {
  TRIP_GRAPHQL_TYPE_POLICIES,
  TRIP_LOCAL_STORAGE_TYPE_POLICIES,
  TripConfigOptions,
  TripSettingsOptions,
} from '@core/config/trip-config';
import { EXTRA_CONFIG_OPTIONS } from './config/core-config-options';
import { ENVIRONMENT } from './config/environment';
import {
  EXTRACTION_GRAPHQL_TYPE_POLICIES,
  GRAPHQL_TYPE_POLICIES,
  REFERENTIAL_GRAPHQL_TYPE_POLICIES,
} from './config/graphql-type-policies';
import { ReferentialConfigOptions } from './config/referential-config-options';
import { ReferentialLocalSettingsOptions } from './config/referential-settings-options';
import { APP_LOCALES, AppLocale, LOCAL_SETTINGS_OPTIONS } from './settings/local-settings';
import { LOCAL_STORAGE_TYPE_POLICIES } from './storage/entity-store-policy';
import { KeyValueStorage } from './storage/key-value-storage';
import { StorageService } from './storage/storage.service';

const LOCALES: AppLocale[] = [
  { key: 'fr', value: 'Français' },
  { key: 'en', value: 'English (UK)' },
  { key: 'en-US', value: 'English (US)' },
];

/** What the application-wide services are built with. */
export function provideCore(): (Provider | EnvironmentProviders)[] {
  // In each merge a later spread replaces a member of the same name whole: a GraphQL type named in
  // two policy lists would keep the last policy alone, not a mix of both.
  return [
    { provide: KeyValueStorage, useExisting: StorageService },
    { provide: APP_LOCALES, useValue: LOCALES },
    {
      provide: LOCAL_SETTINGS_OPTIONS,
      useValue: { ...ReferentialLocalSettingsOptions, ...TripSettingsOptions },
    },
    {
      provide: EXTRA_CONFIG_OPTIONS,
      useValue: { ...ReferentialConfigOptions, ...TripConfigOptions },
    },
    {
      provide: GRAPHQL_TYPE_POLICIES,
      useValue: {
        ...REFERENTIAL_GRAPHQL_TYPE_POLICIES,
        ...TRIP_GRAPHQL_TYPE_POLICIES,
        ...EXTRACTION_GRAPHQL_TYPE_POLICIES,
      },
    },
    { provide: LOCAL_STORAGE_TYPE_POLICIES, useValue: TRIP_LOCAL_STORAGE_TYPE_POLICIES },
    provideTranslateService({
      loader: provideTranslateHttpLoader({
        prefix: 'assets/i18n/',
        useHttpBackend: true,
        failOnError: true,
      }),
    }),
    provideAppInitializer(loadDefaultTexts),
  ];
}

/** Before the first page, which would else show the keys of its texts. */
function loadDefaultTexts(): Observable<unknown> {
  // Both inject calls run before anything asynchronous, while the initializer's injection context
  // still exists.
  return inject(TranslateService)
    .setFallbackLang(inject(ENVIRONMENT).defaultLocale)
    .pipe(
      catchError((error) => {
        console.error('[platform] Unable to load the texts', error);
        // Emits once and completes, so the application starts without the texts; an error passed
        // on would make the initializer fail and stop the start.
        return of(undefined);
      }),
    );
}
