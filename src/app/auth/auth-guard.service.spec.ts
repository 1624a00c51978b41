import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActivatedRouteSnapshot, provideRouter, Router, UrlTree } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { PersonUtils } from '@core/model';
import { confirmUnsavedChanges } from '@shared/routing/unsaved-changes.guard';
import { AuthGuardService } from './auth-guard.service';

describe('AuthGuardService', () => {
  // Loading the modal takes longer than a test may.
  beforeAll(async () => void (await import('./auth.modal')), 60_000);

  let onEndedElsewhere: Subject<{ byAnother: boolean }>;
  beforeEach(() => (onEndedElsewhere = new Subject()));

  /** `profileAtLogin` is that of who logs in through the modal; nobody does without it. */
  function create(profile?: string, profileAtLogin?: string) {
    let user = profile;
    const accounts = {
      started: false,
      onEndedElsewhere,
      ready: async () => void (accounts.started = true),
      isLogin: () => accounts.started && !!user,
      hasMinProfile: (label: string) => PersonUtils.hasUpperOrEqualsProfile([user!], label),
    };
    const modal = {
      present: async () => undefined,
      onDidDismiss: async () => {
        user = profileAtLogin;
        return {};
      },
    };
    const createModal = vi.fn(async () => modal);
    TestBed.configureTestingModule({
      providers: [
        provideRouter([{ path: '**', children: [] }]),
        { provide: AccountService, useValue: accounts },
        { provide: ModalController, useValue: { create: createModal } },
        { provide: ENVIRONMENT, useValue: { production: true } },
      ],
    });
    const open = async (minProfile?: string) => {
      const route = { url: ['trips'], data: { profile: minProfile } };
      const guard = TestBed.inject(AuthGuardService);
      const result = await guard.canActivate(route as unknown as ActivatedRouteSnapshot);
      return result instanceof UrlTree ? result.toString() : result;
    };
    return { open, createModal };
  }

  it.each([
    ['lets a sufficient profile in', 'USER', undefined, 'USER', true],
    ['lets everybody in where no profile is asked', 'GUEST', undefined, undefined, true],
    ['leads home whose first page is refused', 'USER', undefined, 'SUPERVISOR', '/home'],
    ['goes on after a login', undefined, 'USER', 'USER', true],
    ['tests the profile of who has logged in', undefined, 'GUEST', 'USER', '/home'],
    ['leads home who does not log in', undefined, undefined, undefined, '/home'],
  ])('%s', async (_case, profile, profileAtLogin, minProfile, expected) => {
    const { open, createModal } = create(profile, profileAtLogin);
    expect(await open(minProfile)).toBe(expected);
    expect(createModal).toHaveBeenCalledTimes(profile ? 0 : 1);
  });

  it.each([
    ['leaves a page when another tab has logged out', false, false, '/'],
    ['keeps what was typed for its user', true, false, '/trips'],
    ['drops it when somebody else is there', true, true, '/'],
  ])('%s', async (_case, dirty, byAnother, address) => {
    create('USER');
    const router = TestBed.inject(Router);
    @Component({ template: '' })
    class TripsPage {
      dirty = dirty;
    }
    router.resetConfig([
      {
        path: 'trips',
        component: TripsPage,
        canActivate: [AuthGuardService],
        canDeactivate: [confirmUnsavedChanges],
      },
      { path: '**', children: [] },
    ]);
    const harness = await RouterTestingHarness.create('/trips');
    onEndedElsewhere.next({ byAnother });
    await harness.fixture.whenStable();
    expect(router.url).toBe(address);
  });

  it('keeps the current page when another one is refused', async () => {
    const { open } = create('USER');
    await TestBed.inject(Router).navigateByUrl('/');
    expect(await open('ADMIN')).toBe(false);
  });

  it('asks once after a double tap, and lets both go on', async () => {
    const { open, createModal } = create(undefined, 'USER');
    expect(await Promise.all([open('USER'), open('USER')])).toEqual([true, true]);
    expect(createModal).toHaveBeenCalledOnce();
  });
});
