/*
 * Narrows the sub-samples table to one acquisition level and lets the death measures depend on the
 * answer to `IS_DEAD`. `mapPmfms` makes them required when that question is among the measures,
 * and `isAsked` then leaves them out for a sample whose answer is no.
 */
import { Component } from '@angular/core';
import { toBoolean } from '@core/functions';
import { AcquisitionLevelCodes, PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Sample } from '@trip/model/sample';
import { SUB_SAMPLES_IMPORTS, SubSamplesTable } from './sub-samples.table';

/** Follows tagged individuals. How one died is asked once it is dead. */
@Component({
  selector: 'app-individual-monitoring-table',
  templateUrl: './sub-samples.table.html',
  imports: [SUB_SAMPLES_IMPORTS],
})
export class IndividualMonitoringTable extends SubSamplesTable {
  constructor() {
    super();
    this.acquisitionLevel = AcquisitionLevelCodes.INDIVIDUAL_MONITORING;
  }

  /** With the question whether an individual is dead, it alone decides on the others. */
  protected override mapPmfms(pmfms: DenormalizedPmfmStrategy[]): DenormalizedPmfmStrategy[] {
    if (pmfms.some(({ id }) => id === PmfmIds.IS_DEAD)) {
      // Changes the passed objects themselves, before the base maps them. Without the question
      // their `required` stays as it came.
      pmfms.filter(isOfDeath).forEach((pmfm) => (pmfm.required = true));
    }
    return super.mapPmfms(pmfms);
  }

  protected override isAsked(pmfm: DenormalizedPmfmStrategy, sample: Sample): boolean {
    const { [PmfmIds.IS_DEAD]: isDead } = sample.measurementValues;
    // Undefined means that no answer is there, and the measure stays asked; false leaves it out.
    const isAsked = !isOfDeath(pmfm) || isDead === undefined || toBoolean(isDead, false);
    return isAsked && super.isAsked(pmfm, sample);
  }
}

function isOfDeath({ id }: DenormalizedPmfmStrategy): boolean {
  return id === PmfmIds.DEATH_TIME || id === PmfmIds.VERTEBRAL_COLUMN_ANALYSIS;
}
