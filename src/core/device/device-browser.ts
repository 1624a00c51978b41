import { Injectable } from '@angular/core';
import { Browser } from '@capacitor/browser';
import { Capacitor } from '@capacitor/core';
import { isWebAddress } from '@core/functions';

/** Shows pages of others: inside the packaged application, or in a window of the browser. */
@Injectable({ providedIn: 'root' })
export class DeviceBrowser {
  open(url: string, target?: string, features?: string): void {
    if (!isAllowed(url)) return;
    if (isPackaged()) openPackaged(url);
    else window.open(url, target, features);
  }

  /** For a file that the server sends as an attachment. A window that opens long after the click would be blocked. */
  download(url: string): void {
    if (!isAllowed(url)) return;
    if (isPackaged()) return openPackaged(url);
    const frame = document.createElement('iframe');
    frame.hidden = true;
    frame.sandbox.add('allow-downloads');
    frame.src = url;
    document.body.append(frame);
  }
}

function isAllowed(url: string): boolean {
  if (isWebAddress(url)) return true;
  console.error('[platform] This is no address of the web:', url);
  return false;
}

function isPackaged(): boolean {
  return Capacitor.isNativePlatform() && Capacitor.isPluginAvailable('Browser');
}

function openPackaged(url: string): void {
  Browser.open({ url }).catch((error) => console.error('[platform] Unable to open', error));
}
