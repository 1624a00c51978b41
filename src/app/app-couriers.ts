import type { TrashKeeperLoader } from '@data/services/trash-keeper';
import type { CourierLoaders } from '@data/services/outbox-couriers';
import { repeatable } from './install/repeatable-import';

const landings = repeatable(() => import('@trip/services/landing.service'));
const observedLocations = repeatable(() => import('@trip/services/observed-location.service'));
const operations = repeatable(() => import('@trip/services/operation.service'));
const trips = repeatable(() => import('@trip/services/trip.service'));
const trashKeeper = repeatable(() => import('@trip/services/trash-keeper.service'));

/** Who sends what waits on the device, by type of record. A service comes only when something of its type waits. */
export const APP_COURIERS: CourierLoaders = {
  LandingVO: async () => (await landings()).LandingService,
  ObservedLocationVO: async () => (await observedLocations()).ObservedLocationService,
  OperationVO: async () => (await operations()).OperationService,
  TripVO: async () => (await trips()).TripService,
};

/** Takes their records out of the trash. */
export const APP_TRASH_KEEPER: TrashKeeperLoader = async () =>
  (await trashKeeper()).TripTrashKeeper;
