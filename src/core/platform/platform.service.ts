import { Injectable } from '@angular/core';
import { Platform } from '@ionic/angular';
import { ShowToastOptions } from '@core/messages/toasts';

export type PlatformName = Parameters<Platform['is']>[0];

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Brings the application from a blank page to a usable state, and answers questions on the device. */
@Injectable({ providedIn: 'root' })
export class PlatformService {
  get started(): boolean {
    return soon();
  }
  get mobile(): boolean {
    return soon();
  }
  get touchUi(): boolean {
    return soon();
  }
  start(): Promise<void> {
    return soon();
  }
  /** Never resolves when the start has failed. */
  ready(_options?: { checkPeriod?: number }): Promise<void> {
    return soon();
  }
  is(_platform: PlatformName): boolean {
    return soon();
  }
  isWebOrDesktop(): boolean {
    return soon();
  }
  width(): number {
    return soon();
  }
  height(): number {
    return soon();
  }
  open(_url: string, _target?: string, _features?: string, _replace?: boolean): void {
    soon();
  }
  configureCache(_online?: boolean): void {
    soon();
  }
  showToast(_options: ShowToastOptions): Promise<HTMLIonToastElement> {
    return soon();
  }
}
