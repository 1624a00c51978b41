import { HTTP_INTERCEPTORS, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import { EnvironmentProviders, Provider } from '@angular/core';
import { provideIonicAngular } from '@ionic/angular/provide';
import { Environment, ENVIRONMENT } from '@core/config/environment';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { StorageService } from '@core/storage/storage.service';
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
  ];
}
