import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { IonApp } from '@ionic/angular';
import { ConfigService } from '@core/config/config.service';
import { PlatformService } from '@core/platform/platform.service';

@Component({
  selector: 'app-root',
  imports: [IonApp],
  template: `<ion-app
    ><h1>{{ config()?.label }}</h1></ion-app
  >`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppComponent {
  protected readonly platform = inject(PlatformService);
  protected readonly config = toSignal(inject(ConfigService).config);
}
