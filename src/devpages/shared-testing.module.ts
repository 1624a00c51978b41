/*
 * Maps the index page and the test pages of the fields to paths, and loads each component only
 * when its route is opened. The index route alone provides the list of trip pages, which its
 * component shows beside its own.
 */
import { Routes } from '@angular/router';
import { testingPages } from './testing-pages';
import { TRIP_TESTING_PAGES } from './trip/trip-testing.module';

/** Pages on which developers try out the shared fields. */
export const SharedTestingRoutingModule: Routes = [
  {
    path: '',
    pathMatch: 'full',
    providers: [{ provide: testingPages, useValue: TRIP_TESTING_PAGES }],
    loadComponent: () => import('./material-testing.page').then((m) => m.MaterialTestingPage),
  },
  {
    path: 'autocomplete',
    // This path and those below are the targets of the './' entries on the index page, so renaming
    // one means changing it there too.
    loadComponent: () =>
      import('./fields/autocomplete-test.page').then((m) => m.AutocompleteTestPage),
  },
  {
    path: 'datetime',
    loadComponent: () => import('./fields/date-time-test.page').then((m) => m.DateTimeTestPage),
  },
  {
    path: 'latlong',
    loadComponent: () => import('./fields/lat-long-test.page').then((m) => m.LatLongTestPage),
  },
  {
    path: 'swipe',
    loadComponent: () => import('./fields/swipe-test.page').then((m) => m.SwipeTestPage),
  },
  {
    path: 'chips',
    loadComponent: () => import('./fields/chips-test.page').then((m) => m.ChipsTestPage),
  },
  {
    path: 'pmfm',
    loadComponent: () => import('./fields/pmfm-test.page').then((m) => m.PmfmTestPage),
  },
];

export const SharedTestingModule = SharedTestingRoutingModule;
