import type { TrashKeeperLoader } from '@data/services/trash-keeper';
import type { CourierLoaders } from '@data/services/outbox-couriers';

/** Who sends what waits on the device, by type of record. A service comes only when something of its type waits. */
export const APP_COURIERS: CourierLoaders = {
  LandingVO: async () => (await import('@trip/services/landing.service')).LandingService,
  ObservedLocationVO: async () =>
    (await import('@trip/services/observed-location.service')).ObservedLocationService,
  OperationVO: async () => (await import('@trip/services/operation.service')).OperationService,
  TripVO: async () => (await import('@trip/services/trip.service')).TripService,
};

/** Takes their records out of the trash. */
export const APP_TRASH_KEEPER: TrashKeeperLoader = async () =>
  (await import('@trip/services/trash-keeper.service')).TripTrashKeeper;
