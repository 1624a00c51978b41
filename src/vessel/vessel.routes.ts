/*
 * Leads the empty path to the vessel list and `:id` to a single vessel's page.
 */
import { Routes } from '@angular/router';
import { recordRoute } from '@shared/routing/record-route';

/** The guard above these routes reads their `profile`. */
export const VesselRoutingModule: Routes = [
  {
    path: '',
    pathMatch: 'full',
    data: { profile: 'USER' },
    // Imported dynamically, so the list can be bundled apart from these routes.
    loadComponent: () => import('./list/vessels.page').then((m) => m.VesselsPage),
  },
  recordRoute(':id', 'USER', () => import('./page/vessel.page').then((m) => m.VesselPage)),
];
