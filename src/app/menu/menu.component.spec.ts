/*
 * Follows a logout from the menu action to the account service and records the order of the steps.
 * The answer of the dialog and that of the router vary: a cancelled dialog must lead to no step,
 * and a page that holds the user back must prevent the logout itself.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AlertController } from '@ionic/angular/alert-controller';
import { MenuController } from '@ionic/angular/menu-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { ENVIRONMENT } from '@core/config/environment';
import { PlatformService } from '@core/platform/platform.service';
import { MenuComponent } from './menu.component';

describe('MenuComponent', () => {
  it.each([
    { answer: 'cancel', canLeave: true, steps: [] },
    { answer: 'confirm', canLeave: true, steps: ['leave', 'logout'] },
    { answer: 'confirm', canLeave: false, steps: ['leave'] },
  ])(
    'logs out once the page is left: answer $answer, page lets go: $canLeave',
    async ({ answer, canLeave, steps }) => {
      // Shared by the router and the account service below, so that it shows their order and not
      // just that they were called.
      const done: string[] = [];
      const alert = {
        present: async () => undefined,
        // The dialog counts as closed at once, with the role of the button that was pressed.
        onDidDismiss: async () => ({ role: answer }),
      };
      const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
      TestBed.configureTestingModule({
        providers: [
          provideTranslateService(),
          provide(ENVIRONMENT, { production: true, version: '1.0.0' }),
          provide(AccountService, { logout: async () => done.push('logout') }),
          provide(AlertController, { create: async () => alert }),
          provide(ConfigService, {}),
          provide(MenuController, { close: async () => true }),
          provide(ModalController, {}),
          provide(PlatformService, {}),
          provide(Router, {
            navigateByUrl: async () => {
              done.push('leave');
              return canLeave;
            },
          }),
        ],
      });
      // Created as a plain object, without a template: `ngOnInit` does not run, so empty objects
      // will do for the services that it reads. The injection context is needed for the `inject`
      // and `input` calls in the fields.
      const menu = TestBed.runInInjectionContext(() => new MenuComponent());
      // Resolves after the dialog, the navigation and the logout, so the list is complete when it
      // is compared.
      await menu.doAction('logout');
      expect(done).toEqual(steps);
    },
  );
});
