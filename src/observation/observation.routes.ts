import { Routes } from '@angular/router';
import { recordRoute } from '@shared/routing/record-route';

/**
 * The routes of observations. What a landing opens in follows from its program: the last segment but one is the program's
 * landing editor.
 */
export const LandedTripRoutingModule: Routes = [
  {
    path: '',
    pathMatch: 'full',
    loadComponent: () =>
      import('./list/observed-locations.page').then((m) => m.ObservedLocationsPage),
  },
  recordRoute(':observedLocationId/landing/:landingId', 'USER', () =>
    import('./landing/landing.page').then((m) => m.LandingPage),
  ),
  recordRoute(':observedLocationId/control/:controlId', 'USER', () =>
    import('./control/auction-control.page').then((m) => m.AuctionControlPage),
  ),
  recordRoute(':observedLocationId/sampling/:samplingId', 'USER', () =>
    import('./sampling/sampling-landing.page').then((m) => m.SamplingLandingPage),
  ),
  recordRoute(':observedLocationId/trip/:tripId', 'USER', () =>
    import('@trip/landed-trip/landed-trip.page').then((m) => m.LandedTripPage),
  ),
  recordRoute(':observedLocationId', 'USER', () =>
    import('./location/observed-location.page').then((m) => m.ObservedLocationPage),
  ),
];
