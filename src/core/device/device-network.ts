/*
 * Reports the type of connection, once through a promise or as a stream of later changes. The
 * stream doesn't begin with the present state, so a caller who needs it asks for the type as well.
 */
import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { Network } from '@capacitor/network';
import { Observable, fromEvent, map, merge } from 'rxjs';

/**
 * The device's own connection, whatever the server does. A browser tells only whether there is one: "none" or
 * "unknown".
 */
@Injectable({ providedIn: 'root' })
export class DeviceNetwork {
  private readonly native = Capacitor.isNativePlatform();

  async type(): Promise<string> {
    return this.native ? (await Network.getStatus()).connectionType : this.browserType();
  }

  changes(): Observable<string> {
    return this.native
      ? new Observable<string>((subscriber) => {
          const listener = Network.addListener('networkStatusChange', ({ connectionType }) =>
            subscriber.next(connectionType),
          );
          // The handle arrives through a promise; chaining on it removes the listener even when
          // the subscriber leaves before registration has finished.
          return () => void listener.then((handle) => handle.remove());
        })
      : merge(fromEvent(window, 'online'), fromEvent(window, 'offline')).pipe(
          map(() => this.browserType()),
        );
  }

  private browserType(): string {
    return navigator.onLine ? 'unknown' : 'none';
  }
}
