import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { ENVIRONMENT } from '@core/config/environment';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AuthForm } from './auth.form';

describe('AuthForm', () => {
  const config = new BehaviorSubject(new Configuration());

  function create() {
    const network = { offline: true, onNetworkStatusChanges: new BehaviorSubject('none') };
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ConfigService, useValue: { config } },
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: LocalSettingsService, useValue: { hasOfflineFeature: () => true } },
        { provide: ModalController, useValue: {} },
        { provide: NetworkService, useValue: network },
        { provide: PlatformService, useValue: {} },
      ],
    });
    const fixture = TestBed.createComponent(AuthForm);
    fixture.detectChanges();
    const element = fixture.nativeElement as HTMLElement;
    return { form: fixture.componentInstance, element, network };
  }

  it('asks for an e-mail address unless the server knows its users by other names', () => {
    const { form } = create();
    form.form.patchValue({ username: 'jane', password: 'secret' });
    expect([form.valid, form.usernamePlaceholder()]).toEqual([false, 'USER.EMAIL']);

    const basic = new Configuration();
    basic.properties = { [CoreConfigOptions.AUTH_TOKEN_TYPE.key]: 'basic' };
    config.next(basic);
    expect([form.valid, form.usernamePlaceholder()]).toEqual([true, 'USER.USERNAME']);
  });

  it('has the focus again after a refused login', () => {
    const { form, element } = create();
    document.body.append(element);
    const password = element.querySelector<HTMLInputElement>('[formControlName=password]')!;
    password.focus();
    form.disable();
    password.blur(); // as browsers do
    form.enable();
    expect(document.activeElement).toBe(password);
    element.remove();
  });

  it('sends one login, with the state of the network, for one press of Enter', async () => {
    const { form, element, network } = create();
    const submitted: unknown[] = [];
    form.onSubmit.subscribe((data) => submitted.push(data));
    form.form.patchValue({ username: 'jane@example.org', password: 'secret' });
    const group = element.querySelector('form')!;
    const submit = async () => {
      group.dispatchEvent(new Event('submit'));
      group.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter' }));
      await new Promise((resolve) => setTimeout(resolve));
    };
    await submit();
    expect(submitted).toEqual([
      { username: 'jane@example.org', password: 'secret', offline: true },
    ]);

    form.loading.set(false);
    network.offline = false;
    network.onNetworkStatusChanges.next('wifi');
    await submit();
    expect([submitted[1], form.value]).toEqual([
      expect.objectContaining({ offline: false }),
      expect.objectContaining({ offline: false }),
    ]);
  });
});
