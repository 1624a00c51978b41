/*
 * Supplies the label control of a sampling strategy with a code that fits the chosen year. Both
 * show and a change of the year control ask for a code; the requests run through one stream, where
 * propose finds a code or an error and write puts the result into the signals and the control. The
 * strategy given to show also decides which code counts as stored and is exempt from the checks.
 * Call connect before show, because write needs the controls.
 */
import { inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { AbstractControl, ValidationErrors } from '@angular/forms';
import { from, map, Observable, of, Subject, switchMap } from 'rxjs';
import { isNil, isNilOrBlank, isNotNil } from '@core/functions';
import { uniqueValidator } from '@referential/form/unique.validator';
import { Strategy } from '@referential/model/strategy';
import { StrategyService } from '@referential/services/strategy.service';
import { DIGIT, Mask } from '@shared/fields/masked-input';
import { withoutUnderscore } from '../strategy.validator';
import { SamplingControls, yearIn } from './sampling-strategy.controls';

/** The code that a strategy gets for a year, or why there is none. */
interface Proposal {
  year: number;
  label?: string;
  error?: string;
}

const DIGITS = 4;
/**
 * The digits of a code whose number is still missing; check refuses them.
 */
const NO_NUMBER = '0000';

/**
 * Keeps the code of a sampling strategy: its year, and a number that the server gives. A stored code stays as long as its
 * year does, whatever it looks like: landings name their strategy by it.
 */
@Injectable()
export class SamplingLabel {
  /** None for a code that was made otherwise. */
  readonly mask = signal<Mask | undefined>(undefined);
  readonly error = signal<string | null>(null);
  /** A new code is on its way. */
  isPending = false;

  private readonly strategies = inject(StrategyService);
  private readonly years = new Subject<number>();
  private controls!: SamplingControls;
  private strategy = new Strategy();
  private storedYear?: number;
  /** Of the code that is shown or asked for. */
  private year?: number;

  /**
   * If the year changes from 2024 to 2025 while the first answer is under way, switchMap drops
   * that answer, so a late code for 2024 can't overwrite the one for 2025.
   */
  constructor() {
    this.years
      .pipe(
        switchMap((year) => this.propose(year)),
        takeUntilDestroyed(),
      )
      .subscribe((proposal) => this.write(proposal));
  }

  connect(controls: SamplingControls): void {
    this.controls = controls;
    const { label, year } = controls;
    label.addValidators((control) => (this.isStored(control) ? null : withoutUnderscore(control)));
    label.setAsyncValidators((control) => this.check(control));
    year.valueChanges.subscribe(() => {
      const chosen = yearIn(controls);
      // The year that show has just asked for is skipped here, so that filling the form doesn't
      // request a second code.
      if (isNotNil(chosen) && year.valid && chosen !== this.year) this.ask(chosen);
    });
  }

  show(strategy: Strategy, year: number): void {
    this.strategy = strategy;
    // A new strategy has no stored year, so propose asks the server for its code whatever the
    // year.
    this.storedYear = isNil(strategy.id) ? undefined : year;
    this.ask(year);
  }

  private ask(year: number): void {
    this.year = year;
    this.isPending = true;
    this.years.next(year);
  }

  private async propose(year: number): Promise<Proposal> {
    const { label, programId } = this.strategy;
    // Going from a stored 2023 to 2024 and back restores the stored code without asking the
    // server.
    if (year === this.storedYear) return { year, label };
    // A failure becomes a proposal with an error. If it were thrown instead, it would end the
    // stream, and later years would get no answer.
    try {
      const prefix = prefixOf(year);
      return { year, label: await this.strategies.computeNextLabel(programId!, prefix, DIGITS) };
    } catch {
      return { year, error: 'PROGRAM.STRATEGY.ERROR.LOAD_STRATEGY_LABEL_ERROR' };
    }
  }

  private write({ year, label, error }: Proposal): void {
    const prefix = prefixOf(year);
    // For 2024, the code 2024-BIO-0012 fits and gets the mask, as does a missing code; any other
    // form is shown without a mask, which could not hold it.
    const isUsual = isNilOrBlank(label) || new RegExp(`^${prefix}\\d{${DIGITS}}$`).test(label!);
    this.mask.set(isUsual ? [...prefix, ...Array(DIGITS).fill(DIGIT)] : undefined);
    this.error.set(error ?? null);
    // Cleared before the value is set, so that listeners to the label no longer find a code
    // pending.
    this.isPending = false;
    this.controls.label.setValue(label ?? null);
  }

  private isStored({ value }: AbstractControl): boolean {
    return isNotNil(this.strategy.id) && value === this.strategy.label;
  }

  /**
   * A stored code passes without a request. Any other is looked up on the server, past the cache
   * and leaving out the strategy itself. A duplicate is reported first; a unique code such as
   * 2024-BIO-0000 still fails for its missing number.
   */
  private check(control: AbstractControl): Observable<ValidationErrors | null> {
    if (this.isStored(control)) return of(null);
    const { id, programId } = this.strategy;
    const options = {
      programId,
      excludedIds: isNil(id) ? undefined : [id],
      fetchPolicy: 'network-only',
    } as const;
    const checkUnique = uniqueValidator((code) => this.strategies.existsByLabel(code, options));
    const hasNumber = !String(control.value).includes(NO_NUMBER);
    return from(checkUnique(control)).pipe(
      map((errors) => errors ?? (hasNumber ? null : { zero: true })),
    );
  }
}

function prefixOf(year: number): string {
  return `${year}-BIO-`;
}
