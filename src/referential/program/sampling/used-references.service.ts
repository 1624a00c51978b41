/*
 * Gathers the references that recent sampling strategies of a program use, so that they can be
 * offered for a new one. `load` fetches one page of strategies and draws a list per kind of
 * reference from it. Analytic references need a further request, because a strategy holds just
 * their label. `sortDistinct` finishes the lists: without gaps, duplicates or entries no longer in
 * use, and sorted by name.
 */
import { inject, Injectable } from '@angular/core';
import { isNilOrBlank, isNotNil } from '@core/functions';
import { EntityUtils, isInUse, ReferentialRef } from '@core/model';
import { SamplingStrategy } from '@referential/model/sampling-strategy';
import { SamplingStrategyService } from '@referential/services/sampling-strategy.service';
import { StrategyService } from '@referential/services/strategy.service';

/** What a sampling strategy refers to. */
export type ReferenceName =
  'analyticReference' | 'department' | 'location' | 'taxonName' | 'fraction';
export type UsedReferences = Record<ReferenceName, ReferentialRef[]>;

const LATEST_STRATEGIES = 20;

/** Collects what the latest sampling strategies of a program refer to, as far as it is in use: a new one mostly needs the same. */
@Injectable({ providedIn: 'root' })
export class UsedReferencesService {
  private readonly samplingStrategies = inject(SamplingStrategyService);
  private readonly strategies = inject(StrategyService);

  /**
   * The latest are those with the highest labels, not the newest dates: 2027-BIO-0001 comes before
   * 2026-BIO-0009. Efforts and parameter groups are left out, as nothing here reads them.
   */
  async load(programId: number): Promise<UsedReferences> {
    const { data } = await this.samplingStrategies.loadAll(
      0,
      LATEST_STRATEGIES,
      'label',
      'desc',
      { levelId: programId },
      { withEffort: false, withParameterGroups: false },
    );
    const collect = (find: (strategy: SamplingStrategy) => (ReferentialRef | undefined)[]) =>
      sortDistinct(data.flatMap(find), ({ id }) => id);
    return {
      analyticReference: await this.loadAnalyticReferences(data),
      department: collect(({ departments }) => departments.map(({ department }) => department)),
      location: collect(({ appliedStrategies }) => appliedStrategies.map((it) => it.location)),
      taxonName: collect(({ taxonNames }) => taxonNames.map(({ taxonName }) => taxonName)),
      fraction: collect(({ pmfms = [] }) => pmfms.map(({ fraction }) => fraction)),
    };
  }

  /** By its label, which is all that a strategy holds of it. */
  async findAnalyticReference(label: string): Promise<ReferentialRef | undefined> {
    const { data } = await this.strategies.loadAllAnalyticReferences(0, 1, 'label', 'desc', {
      label,
    });
    return data[0];
  }

  /** None when they can't be loaded: all other references are there without them. */
  private async loadAnalyticReferences(strategies: SamplingStrategy[]): Promise<ReferentialRef[]> {
    // Looks up a label once, however many strategies share it: 20 strategies with 3 labels make 3
    // requests.
    const labels = new Set(strategies.map(({ analyticReference }) => analyticReference));
    // The requests start together. A blank label makes none and leaves an undefined, which
    // `sortDistinct` drops.
    const found = [...labels].map((label) =>
      isNilOrBlank(label) ? undefined : this.findAnalyticReference(label!),
    );
    try {
      // `Promise.all` fails as soon as one lookup does, so a single failure empties this list.
      return sortDistinct(await Promise.all(found), ({ label }) => label);
    } catch (error) {
      console.debug('[used-references] Error on load AnalyticReference', error);
      return [];
    }
  }
}

function sortDistinct(
  references: (ReferentialRef | undefined)[],
  keyOf: (reference: ReferentialRef) => unknown,
): ReferentialRef[] {
  const offered = references.filter(isNotNil).filter(isInUse);
  // Of several references with the same key, the last one stays in the map.
  const distinct = new Map(offered.map((item) => [keyOf(item), item]));
  return EntityUtils.sort([...distinct.values()], 'name');
}
