import {
  createCloseScrollStrategy,
  FullscreenOverlayContainer,
  OverlayContainer,
  ScrollStrategy,
} from '@angular/cdk/overlay';
import { HTTP_INTERCEPTORS, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import { EnvironmentProviders, inject, Injector, Provider } from '@angular/core';
import {
  MAT_AUTOCOMPLETE_DEFAULT_OPTIONS,
  MAT_AUTOCOMPLETE_SCROLL_STRATEGY,
} from '@angular/material/autocomplete';
import { MatPaginatorIntl } from '@angular/material/paginator';
import { MAT_SELECT_SCROLL_STRATEGY } from '@angular/material/select';
import { provideIonicAngular } from '@ionic/angular';
import { Environment, ENVIRONMENT } from '@core/config/environment';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { StorageService } from '@core/storage/storage.service';
import { MatPaginatorI18n } from './paginator-i18n';
import { ProgressInterceptor } from './progress.interceptor';

/** What all screens rely on, provided once for the whole application. */
export function provideShared(environment: Environment): (Provider | EnvironmentProviders)[] {
  console.debug('[shared] Creating module (root)');
  return [
    { provide: ENVIRONMENT, useValue: environment },
    { provide: KeyValueStorage, useExisting: StorageService },
    provideIonicAngular({
      mode: 'md',
      // Also in a browser, whose Back button closes overlays the same way.
      hardwareBackButton: true,
      // Messages hold markup; the kit sanitises it.
      innerHTMLTemplatesEnabled: true,
    }),
    provideHttpClient(withInterceptorsFromDi()),
    { provide: HTTP_INTERCEPTORS, useClass: ProgressInterceptor, multi: true },
    { provide: OverlayContainer, useClass: FullscreenOverlayContainer },
    { provide: MatPaginatorIntl, useClass: MatPaginatorI18n },
    { provide: MAT_AUTOCOMPLETE_SCROLL_STRATEGY, useFactory: closeOnScroll },
    { provide: MAT_SELECT_SCROLL_STRATEGY, useFactory: closeOnScroll },
    { provide: MAT_AUTOCOMPLETE_DEFAULT_OPTIONS, useValue: { autoActiveFirstOption: true } },
  ];
}

function closeOnScroll(): () => ScrollStrategy {
  const injector = inject(Injector);
  return () => createCloseScrollStrategy(injector);
}
