import { EnvironmentProviders, Provider } from '@angular/core';
import {
  provideRouter,
  RouteReuseStrategy,
  RouterConfigOptions,
  Routes,
  withPreloading,
  withRouterConfig,
  withViewTransitions,
} from '@angular/router';
import { AppRouteReuseStrategy } from './app-route-reuse-strategy';
import { LinkPreloading } from './link-preloading';
import { slidePages } from './page-transition';

export const ROUTER_OPTIONS: RouterConfigOptions = {
  onSameUrlNavigation: 'reload',
  // Staying on a page after Back leaves the browser's history intact.
  canceledNavigationResolution: 'computed',
};

/** The rule by which a page stays on screen when its address changes. */
export const SharedRoutingModule: Provider[] = [
  { provide: RouteReuseStrategy, useClass: AppRouteReuseStrategy },
];

export function provideAppRouter(routes: Routes): (Provider | EnvironmentProviders)[] {
  return [
    provideRouter(
      routes,
      withRouterConfig(ROUTER_OPTIONS),
      withPreloading(LinkPreloading),
      withViewTransitions({ skipInitialTransition: true, onViewTransitionCreated: slidePages }),
    ),
    SharedRoutingModule,
  ];
}
