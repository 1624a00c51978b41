import { ReferentialRef } from '@core/model';
import { AppliedStrategy, StrategyDepartment } from '@referential/model/applied-strategy';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { TaxonNameStrategy } from '@referential/model/taxon-strategy';
import { QuarterlyEfforts } from './quarterly-efforts';

/** What the form of a sampling strategy shows, and the user decides. */
export interface SamplingChoices {
  label?: string;
  comments?: string;
  analyticReference?: string;
  year: number;
  departments: StrategyDepartment[];
  taxonNames: TaxonNameStrategy[];
  /** Without their periods. */
  locations: AppliedStrategy[];
  efforts: QuarterlyEfforts;
  weights: PmfmStrategy[];
  lengths: PmfmStrategy[];
  maturities: PmfmStrategy[];
  /** Calcified parts to take, from which the age is read. */
  fractions: ReferentialRef[];
  /** Unset for a new strategy, until the user answers; else whether it is measured. */
  sex?: boolean;
  age?: boolean;
}
