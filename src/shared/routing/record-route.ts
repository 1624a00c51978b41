import { Type } from '@angular/core';
import { Route } from '@angular/router';
import { UserProfile } from '@core/model';
import { confirmUnsavedChanges, LeavablePage } from './unsaved-changes.guard';

/**
 * The page of one record, whose identifier is the last parameter of the path. A new record's page stays when the record
 * gets its identifier, and asks before changes are lost.
 */
export function recordRoute(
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
