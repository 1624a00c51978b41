/*
 * Tests the modal together with its real form, while the account service, the network and the
 * modal controller are fakes. Fake timers stand in for the delay of the address check, so a test
 * has to advance them before a check can end. The helpers fill the form and walk through its
 * steps; the tests then submit through the form or the modal and look at the calls that reached
 * the fakes.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService, RegisterData } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { RegisterForm } from './register.form';
import { RegisterModal } from './register.modal';

const DETAILS = { lastName: 'Le Bihan', firstName: 'Nolwenn' };
const TAKEN = { message: 'ERROR.EMAIL_ALREADY_REGISTERED' };

describe('RegisterModal', () => {
  // With no additional fields, the last step consists of the two names in DETAILS. The mocks are
  // shared by the tests, so beforeEach resets them.
  const accounts = {
    additionalFields: [],
    checkEmailAvailable: vi.fn<(email: string) => Promise<void>>(),
    register: vi.fn<(data: RegisterData) => Promise<void>>(),
  };
  const modalCtrl = { dismiss: vi.fn(async () => true) };
  let fixture: ComponentFixture<RegisterModal>;
  let form: RegisterForm;

  beforeEach(async () => {
    // Comes before the component is created, so that its timers are fake from the start.
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    // By default an address is free and a registration succeeds; a test that needs a failure
    // overrides this.
    accounts.checkEmailAvailable.mockReset().mockResolvedValue();
    accounts.register.mockReset().mockResolvedValue();
    modalCtrl.dismiss.mockClear();
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: AccountService, useValue: accounts },
        { provide: ModalController, useValue: modalCtrl },
        { provide: NetworkService, useValue: { online: true } },
        { provide: PlatformService, useValue: {} },
        { provide: LocalSettingsService, useValue: {} },
        { provide: ENVIRONMENT, useValue: { production: true } },
      ],
    });
    fixture = TestBed.createComponent(RegisterModal);
    fixture.detectChanges();
    form = fixture.debugElement.query(({ name }) => name === 'form-register').componentInstance;
  });

  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  async function fillSteps(): Promise<void> {
    form.form.patchValue({
      emailStep: { email: 'n@example.org', confirmEmail: 'n@example.org' },
      passwordStep: { password: 'eight chars', confirmPassword: 'eight chars' },
      detailsStep: DETAILS,
    });
    // Matches the delay of the address check, which ends here with a free address. The two moves
    // below then lead from step 0 to 1 and from 1 to 2.
    await vi.advanceTimersByTimeAsync(500);
    await goOn();
    await goOn();
    expect(form.isEnd()).toBe(true);
  }

  async function goOn(): Promise<void> {
    // Not awaited: slideNext may wait for a timer that moves only with the next line, so awaiting
    // it here could block the test. The 1000 ms cover a check of 500 ms that is started again.
    void form.slideNext();
    await vi.advanceTimersByTimeAsync(1000);
    fixture.detectChanges();
  }

  it('sends what was typed, once, and closes', async () => {
    await fillSteps();
    form.doSubmit();
    // The first call has already disabled the form through the modal, so this one returns without
    // emitting.
    form.doSubmit();
    await vi.advanceTimersByTimeAsync(0);

    expect(accounts.register).toHaveBeenCalledTimes(1);
    const [{ username, password, account }] = accounts.register.mock.calls[0];
    expect([username, password]).toEqual(['n@example.org', 'eight chars']);
    expect(account).toMatchObject({ ...DETAILS, email: 'n@example.org' });
    expect(modalCtrl.dismiss).toHaveBeenCalled();
  });

  it('asks again whether an address is free when the server did not answer', async () => {
    // Rejects one call. The check after setValue fails, slideNext asks again, and the default
    // answer lets the step pass.
    accounts.checkEmailAvailable.mockRejectedValueOnce({ message: 'ERROR.UNKNOWN_NETWORK_ERROR' });
    const step = form.forms[0];
    step.setValue({ email: 'n@example.org', confirmEmail: 'n@example.org' });
    await vi.advanceTimersByTimeAsync(500);
    expect(step.get('email')!.getError('availability')).toBe('ERROR.UNKNOWN_NETWORK_ERROR');
    await goOn();
    expect(form.isBeginning()).toBe(false);
  });

  it('shows why a step is refused, and text of the server as it is', async () => {
    const errors = () => [...fixture.nativeElement.querySelectorAll('mat-error')];
    // Both fields are empty, so the required validator refuses them at once and no server check
    // starts.
    void form.slideNext();
    await vi.advanceTimersByTimeAsync(100);
    await fixture.whenStable();
    expect(errors().map(({ textContent }) => textContent.trim())).toEqual([
      'ERROR.FIELD_REQUIRED',
      'ERROR.FIELD_REQUIRED',
    ]);

    const message = '<img src="https://elsewhere.example.org/a.png">';
    accounts.checkEmailAvailable.mockRejectedValue({ message });
    form.forms[0].setValue({ email: 'n@example.org', confirmEmail: 'n@example.org' });
    await goOn();
    // The markup in the message has to appear as text, without becoming an element.
    expect(errors()[0].querySelector('img')).toBeNull();
    expect(errors()[0].textContent.trim()).toBe(message);
  });

  it('does not go on with an address that is taken, or typed in two ways', async () => {
    const step = form.forms[0];
    accounts.checkEmailAvailable.mockRejectedValueOnce(TAKEN);
    step.setValue({ email: 'taken@example.org', confirmEmail: 'taken@example.org' });
    await goOn();
    // One call shows that a taken address is not asked about a second time.
    expect(accounts.checkEmailAvailable).toHaveBeenCalledTimes(1);
    expect(form.isBeginning()).toBe(true);

    // Changes the address but not its confirmation. The server accepts the new one, so the
    // mismatch alone holds the step back.
    step.patchValue({ email: 'free@example.org' });
    await goOn();
    expect(step.get('confirmEmail')!.errors).toEqual({ equals: true });
    expect(form.isBeginning()).toBe(true);
  });

  it('leads back to the address when the account was created but the login failed', async () => {
    await fillSteps();
    accounts.register.mockRejectedValueOnce({ message: 'ERROR.AUTH_SERVER_ERROR' });
    // From now on the address counts as taken, as it would once the account exists. The failed
    // submit enables the form, which starts a new check.
    accounts.checkEmailAvailable.mockRejectedValue(TAKEN);
    await fixture.componentInstance.doSubmit();
    expect(form.error()).toBe('ERROR.AUTH_SERVER_ERROR');
    expect(form.isEnd()).toBe(true);

    // Lets that check end. The form is now invalid at step 0, so the second submit moves back
    // there and register is not called again.
    await vi.advanceTimersByTimeAsync(500);
    await fixture.componentInstance.doSubmit();
    expect(form.isBeginning()).toBe(true);
    expect(accounts.register).toHaveBeenCalledTimes(1);
  });
});
