/*
 * Maps the addresses of the administration to pages whose code is fetched on first visit. Editors
 * of single records go through recordRoute with a path, a profile and a loader, while the two list
 * pages are spelled out. The empty path needs the full match, since an empty prefix fits any
 * address and would redirect them all.
 */
import { Routes } from '@angular/router';
import { recordRoute } from '@shared/routing/record-route';
import { confirmUnsavedChanges } from '@shared/routing/unsaved-changes.guard';

/** The administration of reference data. The guard above these routes reads their `profile`. */
export const ReferentialRoutingModule: Routes = [
  { path: '', pathMatch: 'full', redirectTo: '/' },
  {
    path: 'list',
    data: { profile: 'ADMIN' },
    // The guard is asked before the user leaves the list.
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
  {
    path: 'programs',
    data: { profile: 'SUPERVISOR' },
    // Doesn't catch 'programs/3' although it stands first: a route without children has to use up
    // the whole address.
    loadComponent: () => import('./program/programs.page').then((m) => m.ProgramsPage),
  },
  recordRoute('programs/:programId', 'SUPERVISOR', () =>
    import('./program/program.page').then((m) => m.ProgramPage),
  ),
  recordRoute('programs/:programId/strategy/legacy/:strategyId', 'SUPERVISOR', () =>
    import('./program/legacy/strategy.page').then((m) => m.StrategyPage),
  ),
  recordRoute('programs/:programId/strategy/sampling/:strategyId', 'SUPERVISOR', () =>
    import('./program/sampling/sampling-strategy.page').then((m) => m.SamplingStrategyPage),
  ),
];
