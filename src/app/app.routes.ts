import { inject } from '@angular/core';
import { ActivatedRouteSnapshot, Routes } from '@angular/router';
import { AccountService } from '@core/account/account.service';
import { confirmUnsavedChanges } from '@shared/routing/unsaved-changes.guard';
import { AuthGuardService } from './auth/auth-guard.service';
import { HomePage } from './home/home.page';

/** For an area whose pages name the profile that they ask for. */
const GUARDED = {
  canActivate: [AuthGuardService],
  canActivateChild: [
    (child: ActivatedRouteSnapshot) => inject(AuthGuardService).canActivate(child),
  ],
};

/** The pages of the shell, and the areas, whose code is fetched when it is first needed. */
export const AppRoutingModule: Routes = [
  { path: '', pathMatch: 'full', component: HomePage },
  { path: 'home/:action', component: HomePage },
  {
    path: 'confirm/:email/:code',
    loadComponent: () =>
      import('./register/register-confirm.page').then((m) => m.RegisterConfirmPage),
  },
  {
    path: 'account',
    canActivate: [AuthGuardService],
    canDeactivate: [confirmUnsavedChanges],
    loadComponent: () => import('./account/account.page').then((m) => m.AccountPage),
  },
  {
    path: 'settings',
    canDeactivate: [confirmUnsavedChanges],
    loadComponent: () => import('./settings/settings.page').then((m) => m.SettingsPage),
  },
  {
    path: 'referential',
    ...GUARDED,
    loadChildren: () =>
      import('@referential/referential.routes').then((m) => m.ReferentialRoutingModule),
  },
  {
    path: 'vessels',
    ...GUARDED,
    loadChildren: () => import('@vessel/vessel.routes').then((m) => m.VesselRoutingModule),
  },
  {
    path: 'trips',
    ...GUARDED,
    data: { profile: 'USER' },
    loadChildren: () => import('@trip/trip.routes').then((m) => m.TripRoutingModule),
  },
  {
    path: 'extraction',
    ...GUARDED,
    data: { profile: 'GUEST' },
    loadChildren: () => import('@extraction/extraction.routes').then((m) => m.ExtractionModule),
  },
  {
    path: 'observations',
    ...GUARDED,
    data: { profile: 'USER' },
    loadChildren: () =>
      import('@observation/observation.routes').then((m) => m.LandedTripRoutingModule),
  },
  {
    path: 'admin',
    ...GUARDED,
    loadChildren: () => import('@admin/admin.routes').then((m) => m.AdminRoutingModule),
  },
  {
    path: 'testing',
    // Open to everybody. Who is logged in has their rights from the first request on.
    canActivate: [
      () =>
        inject(AccountService)
          .ready()
          .then(() => true),
    ],
    children: [
      { path: '', pathMatch: 'full', redirectTo: 'shared' },
      {
        path: 'shared',
        loadChildren: () =>
          import('@devpages/shared-testing.module').then((m) => m.SharedTestingModule),
      },
      {
        path: 'trip',
        loadChildren: () =>
          import('@devpages/trip/trip-testing.module').then((m) => m.TripTestingModule),
      },
    ],
  },
  { path: '**', redirectTo: '/' },
];
