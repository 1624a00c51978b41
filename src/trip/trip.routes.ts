import { Routes } from '@angular/router';

export const TripRoutingModule: Routes = [
  {
    path: '',
    pathMatch: 'full',
    loadComponent: () => import('./pages/list/trip.table').then((m) => m.TripTable),
  },
];
