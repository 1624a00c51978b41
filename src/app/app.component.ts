import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { RouterOutlet } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { ConfigService } from '@core/config/config.service';
import { PlatformService } from '@core/platform/platform.service';

@Component({
  selector: 'app-root',
  imports: [IonApp, RouterOutlet],
  template: `
    <ion-app>
      <div id="main">
        <h1>{{ config()?.label }}</h1>
        <router-outlet />
      </div>
    </ion-app>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppComponent {
  protected readonly platform = inject(PlatformService);
  protected readonly config = toSignal(inject(ConfigService).config);
}
