import { Routes } from '@angular/router';
import { confirmUnsavedChanges } from '@shared/routing/unsaved-changes.guard';

/** The administration of users and of the server. The guard above these routes reads their `profile`. */
export const AdminRoutingModule: Routes = [
  {
    path: 'users',
    data: { profile: 'ADMIN' },
    loadComponent: () => import('./users/users.table').then((m) => m.UsersTable),
    canDeactivate: [confirmUnsavedChanges],
  },
  {
    path: 'config',
    data: { profile: 'ADMIN' },
    loadComponent: () =>
      import('./configuration/configuration.page').then((m) => m.ConfigurationPage),
    canDeactivate: [confirmUnsavedChanges],
  },
];
