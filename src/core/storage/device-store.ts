import { InjectionToken } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { DeviceDatabaseDriver } from './device-database-driver';
import { IndexedDbDriver } from './indexed-db-driver';
import { LocalStorageDriver } from './local-storage-driver';
import { StorageDriver } from './storage-driver';

export interface DeviceStore {
  current: StorageDriver;
  /** Where earlier versions kept the data of this device. */
  older?: StorageDriver;
}

/** Where this device keeps the application's data. */
export const DEVICE_STORE = new InjectionToken<DeviceStore>('DEVICE_STORE', {
  providedIn: 'root',
  factory: chooseDeviceStore,
});

const DATABASE_NAME = 'brenthal';

function chooseDeviceStore(): DeviceStore {
  const browserStore =
    typeof indexedDB === 'undefined'
      ? new LocalStorageDriver(DATABASE_NAME)
      : new IndexedDbDriver(DATABASE_NAME);
  return Capacitor.getPlatform() === 'android' && Capacitor.isPluginAvailable('CapacitorSQLite')
    ? { current: new DeviceDatabaseDriver(DATABASE_NAME), older: browserStore }
    : { current: browserStore };
}
