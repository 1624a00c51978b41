import { Routes } from '@angular/router';
import { TestingPage } from '../testing-pages';

export const TRIP_TESTING_PAGES: TestingPage[] = [
  { label: 'Batch tree', page: '/testing/trip/batchTree' },
];

/** Pages on which developers try out what trips are made of. */
export const TripTestingModule: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'batchTree' },
  {
    path: 'batchTree',
    loadComponent: () => import('./batch-tree-test.page').then((m) => m.BatchTreeTestPage),
  },
];
