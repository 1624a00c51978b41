import { Injectable } from '@angular/core';
import { Browser } from '@capacitor/browser';
import { Capacitor } from '@capacitor/core';
import { isWebAddress } from '@core/functions';

/** Shows pages of others: inside the packaged application, or in a window of the browser. */
@Injectable({ providedIn: 'root' })
export class DeviceBrowser {
  open(url: string, target?: string, features?: string): void {
    if (!isWebAddress(url)) {
      console.error('[platform] This is no address of the web:', url);
      return;
    }
    if (Capacitor.isNativePlatform() && Capacitor.isPluginAvailable('Browser')) {
      Browser.open({ url }).catch((error) => console.error('[platform] Unable to open', error));
    } else {
      window.open(url, target, features);
    }
  }
}
