import { Routes } from '@angular/router';

export const APP_ROUTES: Routes = [
  {
    path: 'testing',
    children: [
      { path: '', pathMatch: 'full', redirectTo: 'shared' },
      {
        path: 'shared',
        loadChildren: () =>
          import('@devpages/shared-testing.module').then((m) => m.SharedTestingModule),
      },
    ],
  },
];
