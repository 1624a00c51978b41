import { ApplicationConfig } from '@angular/core';
import { provideCore } from '@core/core.providers';
import { environment } from '@environments/environment';
import { provideAppRouter } from '@shared/routing/router.providers';
import { provideShared } from '@shared/shared.providers';
import { APP_ROUTES } from './app.routes';

export const appConfig: ApplicationConfig = {
  providers: [provideShared(environment), provideCore(), provideAppRouter(APP_ROUTES)],
};
