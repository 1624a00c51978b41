/*
 * Gathers a registration in three form groups, one for each step, and emits it as one
 * RegisterData. Field initializers build the groups and join them under a parent group, whose
 * validity decides whether doSubmit emits or shows errors. The step signal follows onStepChange;
 * slideNext waits for the pending checks of the shown step before it asks the stepper to move. The
 * address is checked on the server, and a failed check becomes a validation error that carries its
 * text. Whoever listens to onSubmit sends the data, and calls disable and enable around it.
 */
import {
  ChangeDetectorRef,
  Component,
  EventEmitter,
  inject,
  OnInit,
  Output,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  AbstractControl,
  FormControl,
  FormGroup,
  ValidationErrors,
  Validators,
} from '@angular/forms';
import { MatStepper } from '@angular/material/stepper';
import { catchError, map, Observable, of, switchMap, timer } from 'rxjs';
import { AccountValidatorService } from '@app/account/account-validator';
import { errorToMarkup, FormErrorComponent, getErrorText } from '@app/form-error.component';
import { requireOnline } from '@core/network/require-online';
import { Account } from '@core/account/account';
import { AccountService, RegisterData } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { AppFormUtils } from '@core/form/app-form-utils';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { PasswordToggle } from '@app/auth/password-toggle.component';
import { SharedModule } from '@shared/shared.module';
import { mustEqual } from './must-equal';

/**
 * Angular drops a running async check when the value changes, so with this wait a quickly typed
 * address leads to one request instead of one for each letter.
 */
const AVAILABILITY_DELAY_MS = 500;
const ALREADY_REGISTERED = 'REGISTER.ERROR.EMAIL_ALREADY_REGISTERED';

/** Asks a new user for an e-mail address that nobody has yet, a password and the details of the account, in steps. */
@Component({
  selector: 'form-register',
  imports: [FormErrorComponent, PasswordToggle, SharedModule],
  templateUrl: './register.form.html',
  styleUrl: './register.form.scss',
})
export class RegisterForm implements OnInit {
  private readonly accountService = inject(AccountService);
  private readonly accountValidator = inject(AccountValidatorService);
  private readonly network = inject(NetworkService);
  private readonly environment = inject(ENVIRONMENT);
  private readonly cd = inject(ChangeDetectorRef);
  private readonly stepper = viewChild.required(MatStepper);

  @Output() readonly onSubmit = new EventEmitter<RegisterData>();
  @Output() readonly onCancel = new EventEmitter<void>();

  /**
   * The order of these initializers matters: the services come first, then additionalFields,
   * because createDetailsStep loops over it while forms is built. getAdditionalFields also calls
   * inject, which throws outside an injection context, so it can't be called later from an event
   * handler.
   */
  readonly additionalFields = this.getAdditionalFields();
  readonly forms = [this.createEmailStep(), this.createPasswordStep(), this.createDetailsStep()];
  /**
   * Holds the same group objects as forms. The array gives the order of the steps, this group
   * their common status, so a new step belongs in both.
   */
  readonly form = new FormGroup({
    emailStep: this.forms[0],
    passwordStep: this.forms[1],
    detailsStep: this.forms[2],
  });
  readonly sending = signal(false);
  readonly showPwd = signal(false);
  readonly showConfirmPwd = signal(false);
  readonly error = signal<string | null>(null);
  /** Index of the step that is shown. */
  protected readonly step = signal(0);
  protected readonly toMarkup = errorToMarkup;
  /**
   * True while slideNext waits, so that a second click does not start a second wait and move two
   * steps.
   */
  private moving = false;

  constructor() {
    this.form.statusChanges.pipe(takeUntilDestroyed()).subscribe(() => this.cd.markForCheck());
  }

  get value(): RegisterData {
    // Takes the steps by position in forms. The two confirmations are dropped, and the address
    // serves both as username and as account.email.
    const [{ email: username }, { password }, details] = this.forms.map((step) => step.value);
    const account = Account.fromObject(details);
    account.email = username;
    return { username, password, account };
  }

  get valid(): boolean {
    return this.form.valid;
  }

  ngOnInit(): void {
    const { production, developmentAccount } = this.environment;
    if (production || !developmentAccount) return;
    const { username: email, password, firstName, lastName } = developmentAccount;
    // Both confirmations get the value they are compared with. Additional fields are not named
    // here, so patchValue leaves them empty.
    this.form.patchValue({
      emailStep: { email, confirmEmail: email },
      passwordStep: { password, confirmPassword: password },
      detailsStep: { firstName, lastName },
    });
  }

  isBeginning(): boolean {
    return this.step() === 0;
  }

  isEnd(): boolean {
    return this.step() === this.forms.length - 1;
  }

  slidePrev(): void {
    this.stepper().previous();
  }

  /** Moves on once the step has been checked, and only if it is valid. */
  async slideNext(event?: Event): Promise<void> {
    event?.preventDefault();
    event?.stopPropagation();
    if (this.moving) return;
    this.moving = true;
    const step = this.step();
    // Has to come before the wait: a renewed check makes the group pending, and the wait then
    // covers it.
    if (this.isBeginning()) this.retryAvailability();
    await AppFormUtils.waitWhilePending(this.forms[step]);
    this.moving = false;
    // The user may have changed the step during the wait; next() would then leave a step that was
    // not the one checked.
    if (this.step() !== step) return;
    this.stepper().next();
    // A refused step now shows why.
    this.cd.markForCheck();
  }

  doSubmit(event?: Event): void {
    event?.preventDefault();
    event?.stopPropagation();
    // The listener of onSubmit runs synchronously and may disable the form, so a second submit
    // right after the first ends here. The test for invalid would not stop it, because a disabled
    // group is not invalid.
    if (this.form.disabled) return;
    if (this.form.invalid) {
      this.showErrors();
      return;
    }
    this.sending.set(true);
    this.onSubmit.emit(this.value);
  }

  cancel(): void {
    this.onCancel.emit();
  }

  markAsTouched(): void {
    AppFormUtils.markAsTouched(this.form);
    this.cd.markForCheck();
  }

  /** Shows what is wrong, on the first step where something is. */
  showErrors(): void {
    this.markAsTouched();
    const step = this.forms.findIndex(({ invalid }) => invalid);
    // Moves backwards only: with step 2 shown and step 0 invalid it goes to 0. The index is -1
    // when no step is invalid, and then nothing moves.
    if (step >= 0 && step < this.step()) this.stepper().selectedIndex = step;
  }

  enable(): void {
    // Enabling runs the validators again, the server check included. An address that was
    // registered just before a failure is thus found to be taken.
    this.form.enable();
    this.sending.set(false);
  }

  disable(): void {
    this.form.disable();
  }

  protected onStepChange(step: number): void {
    this.step.set(step);
  }

  /** What the server could not be asked before may be answered now. */
  private retryAvailability(): void {
    const { email } = this.forms[0].controls;
    const error = email.getError('availability');
    // A taken address is a final answer. Another text, such as a network error, means that the
    // question is still open, so the validators run again on the same value.
    if (error && error !== ALREADY_REGISTERED) email.updateValueAndValidity();
  }

  private createEmailStep(): FormGroup {
    const email = new FormControl<string | null>(null, {
      validators: [Validators.required, Validators.email],
      // Angular runs this after the validators above have passed, so an empty or malformed address
      // is not sent to the server.
      asyncValidators: (control) => this.checkAvailability(control),
    });
    return new FormGroup({
      email,
      confirmEmail: new FormControl(null, [Validators.required, mustEqual(email)]),
    });
  }

  private createPasswordStep(): FormGroup {
    const password = new FormControl(null, [Validators.required, Validators.minLength(8)]);
    return new FormGroup({
      password,
      confirmPassword: new FormControl(null, [Validators.required, mustEqual(password)]),
    });
  }

  private createDetailsStep(): FormGroup {
    const createName = () => new FormControl(null, [Validators.required, Validators.minLength(2)]);
    const controls: Record<string, FormControl> = {
      lastName: createName(),
      firstName: createName(),
    };
    for (const field of this.additionalFields) {
      // A definition whose key is lastName or firstName would replace the control made above.
      controls[field.key] = new FormControl(null, this.accountValidator.getValidators(field));
    }
    return new FormGroup(controls);
  }

  /** The error is the text to show. */
  private checkAvailability({ value }: AbstractControl): Observable<ValidationErrors | null> {
    // Fulfilment means that the address is free, whatever the result holds. A rejection, also one
    // from requireOnline, is turned into a value by catchError, so the check completes and the
    // control does not stay pending.
    return timer(AVAILABILITY_DELAY_MS).pipe(
      switchMap(() => requireOnline(this.network)),
      switchMap(() => this.accountService.checkEmailAvailable(value)),
      map(() => null),
      catchError((error) => {
        console.error('[register] Cannot use this e-mail address', error);
        const text = getErrorText(error);
        const isTaken = text === 'ERROR.EMAIL_ALREADY_REGISTERED';
        return of({ availability: isTaken ? ALREADY_REGISTERED : text });
      }),
    );
  }

  /** Copies: the definitions belong to the whole application. */
  private getAdditionalFields(): FormFieldDefinition[] {
    const settings = inject(LocalSettingsService);
    const autocomplete = new MatAutocompleteFieldConfigHolder({
      getUserAttributes: (name, attributes) => settings.getFieldDisplayAttributes(name, attributes),
    });
    // Fields without the registration flag set to exactly true are left out. An entity field is
    // copied to get its own autocomplete; the others stay the shared objects, so they must not be
    // changed here.
    return this.accountService.additionalFields
      .filter(({ extra }) => extra?.['registration']?.['required'] === true)
      .map((field) =>
        field.type === 'entity'
          ? { ...field, autocomplete: autocomplete.add(field.key, field.autocomplete) }
          : field,
      );
  }
}
