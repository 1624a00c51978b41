import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { ShowToastOptions, ToastResult } from '@core/messages/toasts';
import { DataServiceOptions } from '@core/services/data-service';
import { FormFieldDefinition } from '@shared/fields/form-field-definition';
import { Configuration } from './configuration';
import { SoftwareService } from './software.service';

const soon = (): never => {
  throw new Error('Not written yet');
};

/** What a server tells of one of its caches. */
export interface CacheStatistics {
  size: number;
  heapSize: number;
  offHeapSize: number;
  diskSize: number;
}

/** Publishes the server's configuration, from the device while the server does not answer. */
@Injectable({ providedIn: 'root' })
export class ConfigService extends SoftwareService<Configuration> {
  readonly optionDefs: FormFieldDefinition[] = [];

  /** The current configuration first, never an empty one. */
  get config(): Observable<Configuration> {
    return soon();
  }
  get started(): boolean {
    return soon();
  }
  start(): Promise<void> {
    return soon();
  }
  ready(): Promise<void> {
    return soon();
  }
  stop(): void {
    soon();
  }
  restart(): Promise<void> {
    return soon();
  }
  loadDefault(_options?: DataServiceOptions): Promise<Configuration | undefined> {
    return soon();
  }
  getCacheStatistics(): Promise<Record<string, CacheStatistics>> {
    return soon();
  }
  clearCache(_options?: { cacheName?: string }): Promise<unknown> {
    return soon();
  }
  showToast(_options: ShowToastOptions): Promise<ToastResult | void> {
    return soon();
  }
}
