import { Routes } from '@angular/router';
import { recordRoute } from '@shared/routing/record-route';

/** The guard above these routes reads their `profile`. */
export const VesselRoutingModule: Routes = [
  recordRoute(':id', 'USER', () => import('./page/vessel.page').then((m) => m.VesselPage)),
];
