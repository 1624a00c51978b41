import {
  HTTP_INTERCEPTORS,
  provideHttpClient,
  withInterceptorsFromDi,
  withXhr,
} from '@angular/common/http';
import { EnvironmentProviders, provideEnvironmentInitializer, Provider } from '@angular/core';
import { provideIonicAngular } from '@ionic/angular/provide';
import { Environment, ENVIRONMENT } from '@core/config/environment';
import { PLATFORM_TESTS } from '@core/device/touch-interface';
import { keepBrowserFromSavingItsPage } from './hotkeys/browser-save';
import { letMaterialPanelsOpenOverIonic } from './modals/overlay-guard';
import { ProgressInterceptor } from './progress.interceptor';

/** What all screens rely on, provided once for the whole application. */
export function provideShared(environment: Environment): (Provider | EnvironmentProviders)[] {
  console.debug('[shared] Creating module (root)');
  return [
    { provide: ENVIRONMENT, useValue: environment },
    provideIonicAngular({
      mode: 'md',
      platform: PLATFORM_TESTS,
      // Also in a browser, whose Back button closes overlays the same way.
      hardwareBackButton: true,
      // Messages hold markup; the kit sanitises it.
      innerHTMLTemplatesEnabled: true,
    }),
    provideEnvironmentInitializer(() => letMaterialPanelsOpenOverIonic(window)),
    provideEnvironmentInitializer(() => keepBrowserFromSavingItsPage(document)),
    // It tells how much of a message has left, which the default one can't.
    provideHttpClient(withInterceptorsFromDi(), withXhr()),
    { provide: HTTP_INTERCEPTORS, useClass: ProgressInterceptor, multi: true },
  ];
}
