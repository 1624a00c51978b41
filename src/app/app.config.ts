import { ApplicationConfig, ErrorHandler, provideBrowserGlobalErrorListeners } from '@angular/core';
import { provideServiceWorker } from '@angular/service-worker';
import { Capacitor } from '@capacitor/core';
import { provideCore } from '@core/core.providers';
import { TRASH_KEEPER } from '@data/services/trash-keeper';
import { COURIER_LOADERS } from '@data/services/outbox-couriers';
import { environment } from '@environments/environment';
import { provideAppRouter } from '@shared/routing/router.providers';
import { provideShared } from '@shared/shared.providers';
import { APP_COURIERS, APP_TRASH_KEEPER } from './app-couriers';
import { AppRoutingModule } from './app.routes';
import { HOME_BUTTON } from './home/home-button';
import { MissingCodeHandler } from './install/missing-code';
import { APP_HOME_BUTTONS, APP_MENU_ITEMS } from './menu/app-menu-items';
import { MENU_ITEMS } from './menu/menu-items';

export const AppModule: ApplicationConfig = {
  providers: [
    provideShared(environment),
    provideCore(),
    provideAppRouter(AppRoutingModule),
    // Opens the application without network. The Android application has its files on the device already.
    provideServiceWorker('service-worker.js', {
      enabled: environment.production && !Capacitor.isNativePlatform(),
    }),
    provideBrowserGlobalErrorListeners(),
    { provide: ErrorHandler, useClass: MissingCodeHandler },
    { provide: MENU_ITEMS, useValue: APP_MENU_ITEMS },
    { provide: HOME_BUTTON, useValue: APP_HOME_BUTTONS },
    { provide: COURIER_LOADERS, useValue: APP_COURIERS },
    { provide: TRASH_KEEPER, useValue: APP_TRASH_KEEPER },
  ],
};
