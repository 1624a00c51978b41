import { inject, Injectable, signal } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { isNotNil } from '@core/functions';
import { SamplingStrategy, StrategyEffort } from '@referential/model/sampling-strategy';
import { Strategy } from '@referential/model/strategy';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { yearOf } from './quarterly-efforts';
import { SamplingControls, yearIn } from './sampling-strategy.controls';

const SILENTLY = { emitEvent: false };

/** The samples taken for a strategy. What they rely on can't be changed, and a quarter that has some stays planned. */
@Injectable()
export class TakenSamples {
  readonly error = signal<string | null>(null);
  /** Samples were taken, or may have been. */
  exist = false;

  private readonly strategies = inject(SamplingStrategyService);
  private controls!: SamplingControls;
  private strategy?: Strategy;
  private efforts: StrategyEffort[] = [];

  connect(controls: SamplingControls): void {
    this.controls = controls;
    controls.efforts.addValidators(() => this.checkEfforts());
  }

  /**
   * Until it is known that there are none, the strategy counts as used. Gives false when there is nothing to learn, or
   * another strategy is shown by then.
   */
  async load(strategy: Strategy): Promise<boolean> {
    this.strategy = strategy;
    this.efforts = [];
    this.exist = isNotNil(strategy.id);
    this.error.set(null);
    if (!this.exist) return false;
    const sampled = new SamplingStrategy();
    sampled.fromObject(strategy);
    let error: string | null = null;
    const exist = await this.strategies.hasEffort(sampled).catch((reason) => {
      console.error('[taken-samples] Cannot load the efforts', reason);
      error = 'PROGRAM.STRATEGY.ERROR.LOAD_EFFORT_ERROR';
      return true;
    });
    if (this.strategy !== strategy) return false;
    this.exist = exist;
    this.error.set(error);
    this.efforts = sampled.efforts;
    this.controls.efforts.updateValueAndValidity(SILENTLY);
    return true;
  }

  lock(): void {
    const { label, year, analyticReference, taxonNames, pmfms, sex, age } = this.controls;
    for (const control of [label, year, analyticReference, taxonNames, pmfms, sex, age]) {
      control.disable(SILENTLY);
    }
  }

  private checkEfforts(): ValidationErrors | null {
    const { efforts } = this.controls;
    const quarters = [1, 2, 3, 4].filter(
      (quarter) => !(Number(efforts.at(quarter - 1).value) >= 1) && this.has(quarter),
    );
    return quarters.length ? { hasRealizedEffort: { quarters: quarters.join(', ') } } : null;
  }

  private has(quarter: number): boolean {
    const year = yearIn(this.controls);
    return this.efforts.some(
      (effort) =>
        effort.hasRealizedEffort && effort.quarter === quarter && yearOf(effort.startDate) === year,
    );
  }
}
