import { provideHttpClient } from '@angular/common/http';
import { ApplicationConfig } from '@angular/core';
import { provideIonicAngular } from '@ionic/angular';
import { ENVIRONMENT } from '@core/config/environment';
import { environment } from '@environments/environment';

export const appConfig: ApplicationConfig = {
  providers: [
    provideHttpClient(),
    provideIonicAngular({ mode: 'md' }),
    { provide: ENVIRONMENT, useValue: environment },
  ],
};
