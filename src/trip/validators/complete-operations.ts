import { inject, Injectable } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { isNil } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { MeasurementsValidatorService } from '@data/validators/measurements-validator.service';
import { getPmfmName } from '@referential/model/pmfm-name';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { BatchWeights } from '@trip/batch/model/batch-weights';
import { Batch } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';
import { Operation } from '@trip/model/operation';

const { OPERATION, SORTING_BATCH, SORTING_BATCH_INDIVIDUAL } = AcquisitionLevelCodes;

/**
 * Tells what operations lack: at sea, they are saved without it. Once the observer has left the trip, nobody else knows it,
 * and no desk can save them.
 */
@Injectable({ providedIn: 'root' })
export class CompleteOperations {
  private readonly programs = inject(ProgramRefService);
  private readonly measurements = inject(MeasurementsValidatorService);
  private readonly translate = inject(TranslateService);
  private readonly dateFormat = inject(DateFormatPipe);

  /** By the names of the operations. */
  async findErrors(
    operations: readonly Operation[],
    program: Program,
  ): Promise<Record<string, ValidationErrors>> {
    const weights = new BatchWeights(await this.loadPmfms(program, SORTING_BATCH));
    const errors: Record<string, ValidationErrors> = {};
    for (const operation of operations) {
      const missing = [
        ...this.findMissingEnd(operation),
        ...this.findMissingNames(operation, program, weights),
        ...(await this.findMissingMeasures(operation, program)),
      ];
      if (!missing.length) continue;
      errors[this.nameOf(operation)] = { msg: this.textOf('MISSING', { missing }) };
    }
    return errors;
  }

  private findMissingEnd({ endDateTime, endPosition }: Operation): string[] {
    return [
      ...(endDateTime ? [] : [this.textOf('MISSING_END')]),
      ...(isNil(endPosition?.latitude) ? [this.textOf('MISSING_END_POSITION')] : []),
    ];
  }

  private findMissingNames(
    { catchBatch }: Operation,
    program: Program,
    weights: BatchWeights,
  ): string[] {
    const isOfSpecies = program.getPropertyAsBoolean(
      ProgramProperties.TRIP_BATCH_TAXON_NAME_ENABLE,
    );
    const species = (catchBatch?.children ?? [])
      .filter((batch) => BatchUtils.getAcquisitionLevelFromLabel(batch) === SORTING_BATCH)
      .filter((batch) =>
        isOfSpecies ? isCaught(batch, weights) && !isNamed(batch) : lacksNames(batch),
      )
      .map(({ taxonGroup, rankOrder }) => taxonGroup?.label ?? rankOrder);
    return species.length ? [this.textOf('MISSING_NAMES', { species })] : [];
  }

  /** A default counts as measured: a desk stores it with the next change. */
  private async findMissingMeasures(
    { measurements, physicalGear }: Operation,
    program: Program,
  ): Promise<string[]> {
    const pmfms = await this.loadPmfms(program, OPERATION, physicalGear?.gear?.id);
    const { controls } = this.measurements.getFormGroup(measurements, { pmfms });
    return pmfms
      .filter(({ id }) => controls[id!].hasError('required'))
      .map((pmfm) => getPmfmName(pmfm)!);
  }

  private loadPmfms({ label }: Program, acquisitionLevel: string, gearId?: number) {
    return this.programs.loadProgramPmfms(label!, { acquisitionLevel, gearId });
  }

  private nameOf({ rankOrderOnPeriod: rankOrder, startDateTime }: Operation): string {
    return this.translate.instant('TRIP.OPERATION.EDIT.TITLE', {
      rankOrder,
      startDateTime: this.dateFormat.transform(startDateTime, { time: true }),
    });
  }

  private textOf(key: string, lists: Record<string, unknown[]> = {}): string {
    const texts = Object.entries(lists).map(([name, list]) => [name, list.join(', ')]);
    return this.translate.instant(`TRIP.OPERATION.ERROR.${key}`, Object.fromEntries(texts));
  }
}

/** The program may have filled in the species. */
function isCaught(species: Batch, weights: BatchWeights): boolean {
  const isCounted = (batch: Batch): boolean =>
    !!batch.individualCount ||
    !!weights.get(batch.measurementValues)?.value ||
    batch.children.some(isCounted);
  return isCounted(species) || BatchUtils.sumObservedIndividualCount([species]) > 0;
}

/** Before the program asked for them fish by fish, the species had one name for all. */
function lacksNames(species: Batch): boolean {
  if (isNamed(species)) return false;
  const individuals = BatchUtils.getChildrenByLevel(species, SORTING_BATCH_INDIVIDUAL);
  return !individuals.every(isNamed);
}

function isNamed({ taxonName }: Batch): boolean {
  return !isNil(taxonName?.id);
}
