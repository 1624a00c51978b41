/*
 * Starts the application in the browser and logs a failed start to the console.
 */
import { bootstrapApplication } from '@angular/platform-browser';
import { AppComponent } from '@app/app.component';
import { AppModule } from '@app/app.config';

bootstrapApplication(AppComponent, AppModule).catch((error) => console.error(error));
