import { ApplicationConfig } from '@angular/core';
import { provideCore } from '@core/core.providers';
import { environment } from '@environments/environment';
import { provideShared } from '@shared/shared.providers';

export const appConfig: ApplicationConfig = {
  providers: [provideShared(environment), provideCore()],
};
