import { Type } from '@angular/core';
import { Route, Routes } from '@angular/router';
import { UserProfile } from '@core/model';
import { confirmUnsavedChanges, LeavablePage } from '@shared/routing/unsaved-changes.guard';

/** The administration of reference data. The guard above these routes reads their `profile`. */
export const ReferentialRoutingModule: Routes = [
  { path: '', pathMatch: 'full', redirectTo: '/' },
  {
    path: 'list',
    pathMatch: 'full',
    data: { profile: 'ADMIN' },
    loadComponent: () => import('./pages/list/referential.page').then((m) => m.ReferentialPage),
    canDeactivate: [confirmUnsavedChanges],
  },
  recordRoute('software/:id', 'ADMIN', () =>
    import('./pages/software/software.page').then((m) => m.SoftwarePage),
  ),
  recordRoute('parameter/:id', 'ADMIN', () =>
    import('./pages/parameter/parameter.page').then((m) => m.ParameterPage),
  ),
  recordRoute('pmfm/:id', 'ADMIN', () => import('./pages/pmfm/pmfm.page').then((m) => m.PmfmPage)),
];

/** The page of one record, whose identifier is the last parameter of the path. */
function recordRoute(
  path: string,
  profile: UserProfile,
  loadComponent: () => Promise<Type<LeavablePage>>,
): Route {
  const pathIdParam = path.slice(path.lastIndexOf(':') + 1);
  return {
    path,
    data: { pathIdParam },
    children: [
      {
        path: '',
        pathMatch: 'full',
        data: { profile },
        loadComponent,
        canDeactivate: [confirmUnsavedChanges],
      },
    ],
  };
}
