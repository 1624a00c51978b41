import { Routes } from '@angular/router';
import { recordRoute } from '@shared/routing/record-route';

export const TripRoutingModule: Routes = [
  {
    path: '',
    pathMatch: 'full',
    loadComponent: () => import('./pages/list/trip.table').then((m) => m.TripTable),
  },
  recordRoute(':tripId/operation/:operationId', 'USER', () =>
    import('./operation/operation.page').then((m) => m.OperationPage),
  ),
  recordRoute(':tripId/landing/:landingId', 'USER', () =>
    import('@observation/landing/landing.page').then((m) => m.LandingPage),
  ),
  recordRoute(':tripId', 'USER', () => import('./pages/trip/trip.page').then((m) => m.TripPage)),
];
