import { Routes } from '@angular/router';
import { recordRoute } from '@shared/routing/record-route';

/** Tables, products and maps of the collected data. The guard above these routes reads their `profile`. */
export const ExtractionModule: Routes = [
  {
    path: 'data',
    data: { profile: 'GUEST' },
    loadComponent: () => import('./table/extraction-table.page').then((m) => m.ExtractionTablePage),
  },
  recordRoute('aggregation/:aggregationTypeId', 'SUPERVISOR', () =>
    import('./product/aggregation-type.page').then((m) => m.AggregationTypePage),
  ),
  {
    path: 'map',
    data: { profile: 'USER' },
    loadComponent: () => import('./map/extraction-map.page').then((m) => m.ExtractionMapPage),
  },
];
