import { inject, Injectable } from '@angular/core';
import { ActivatedRouteSnapshot, CanActivate, Router, UrlTree } from '@angular/router';
import { ModalController } from '@ionic/angular/modal-controller';
import { firstValueFrom } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { CHANGES_SETTLED, ONLY_UNCHANGED } from '@shared/routing/unsaved-changes.guard';

/** Lets a page open for who is logged in and has at least the profile that its route names; asks others to log in. */
@Injectable({ providedIn: 'root' })
export class AuthGuardService implements CanActivate {
  private readonly accountService = inject(AccountService);
  private readonly modalCtrl = inject(ModalController);
  private readonly router = inject(Router);
  private readonly debug = !inject(ENVIRONMENT).production;
  private pendingLogin?: Promise<boolean>;

  constructor() {
    this.accountService.onEndedElsewhere.subscribe(({ byAnother = false }) =>
      this.leavePage(byAnother),
    );
  }

  async canActivate(route: ActivatedRouteSnapshot): Promise<boolean | UrlTree> {
    const path = `/${route.url.join('/')}`;
    if (!this.accountService.started) {
      fetchPage(route);
      await this.accountService.ready();
    }

    if (!this.accountService.isLogin()) {
      this.log(`Need authentication for page ${path}`);
      if (!(await this.login(route))) {
        this.log(`Authentication cancelled. Could not access to ${path}`);
        return this.router.parseUrl('/home');
      }
    }

    const { profile } = route.data;
    if (profile && !this.accountService.hasMinProfile(profile)) {
      this.log(`Not authorized access to ${path}. Missing required profile: ${profile}`);
      return this.refuse();
    }
    this.log(`Authorized access to ${path}`);
    return true;
  }

  /** Whether somebody is logged in once the modal is closed. A double tap opens one, and both have its answer. */
  login(_route?: ActivatedRouteSnapshot): Promise<boolean> {
    this.pendingLogin ??= this.askForLogin().finally(() => (this.pendingLogin = undefined));
    return this.pendingLogin;
  }

  private async askForLogin(): Promise<boolean> {
    await getFromModal(this.modalCtrl, () => import('./auth.modal').then((m) => m.AuthModal));
    return this.accountService.isLogin();
  }

  /**
   * What was typed stays for its user, who may log in again. Once somebody else has logged in, it goes: it would be
   * saved in the wrong name.
   */
  private async leavePage(byAnother: boolean): Promise<void> {
    // A page that is still opening was allowed to the former user, or its guard is asking for the login.
    while (this.router.currentNavigation()) {
      await firstValueFrom(this.router.events);
      if (!byAnother && this.accountService.isLogin()) return;
    }
    if (!isGuarded(this.router.routerState.snapshot.root)) return;
    const info = byAnother ? CHANGES_SETTLED : ONLY_UNCHANGED;
    await this.router.navigateByUrl('/', { info, replaceUrl: true });
  }

  /** The current page stays, if there is one: an address opened from outside has none. */
  private refuse(): boolean | UrlTree {
    return this.router.lastSuccessfulNavigation() ? false : this.router.parseUrl('/home');
  }

  private log(message: string): void {
    if (this.debug) console.debug(`[auth-gard] ${message}`);
  }
}

/** The router itself would begin only once it is known who is logged in. */
function fetchPage(route: ActivatedRouteSnapshot): void {
  let leaf = route;
  while (leaf.firstChild) leaf = leaf.firstChild;
  const code = leaf.routeConfig?.loadComponent?.();
  // The router asks again, and tells what is missing.
  if (code instanceof Promise) code.catch(() => undefined);
}

function isGuarded(route: ActivatedRouteSnapshot): boolean {
  const guards = route.routeConfig?.canActivate ?? [];
  return guards.includes(AuthGuardService) || route.children.some(isGuarded);
}
