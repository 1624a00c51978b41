import { Dayjs } from 'dayjs';
import { AppError, isNil } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { Batch } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';
import { Operation } from '@trip/model/operation';

const { SORTING_BATCH, SORTING_BATCH_INDIVIDUAL } = AcquisitionLevelCodes;

type ToText = (start: Dayjs | undefined) => string;

/** At sea, an operation may be saved before its end. Once the observer has left the trip, nobody else can tell it. */
export function requireEnds(operations: readonly Operation[], toText: ToText): void {
  const open = operations.filter(
    ({ endDateTime, endPosition }) => !endDateTime || isNil(endPosition?.latitude),
  );
  const names = open.map((operation) => nameOf(operation, toText));
  refuse('TRIP.ERROR.OPERATIONS_WITHOUT_END', names);
}

/** A phone takes the next species before the former one has all that is asked for. */
export function requireScientificNames(
  operations: readonly Operation[],
  program: Program,
  toText: ToText,
): void {
  const level = program.getPropertyAsBoolean(ProgramProperties.TRIP_BATCH_TAXON_NAME_ENABLE)
    ? SORTING_BATCH
    : SORTING_BATCH_INDIVIDUAL;
  const names = operations.flatMap((operation) => {
    const species = (operation.catchBatch?.children ?? []).filter(
      (batch) => BatchUtils.getAcquisitionLevelFromLabel(batch) === SORTING_BATCH,
    );
    const unnamed = species.filter((batch) => lacksName(batch, level));
    if (!unnamed.length) return [];
    const labels = unnamed.map(({ taxonGroup, rankOrder }) => taxonGroup?.label ?? rankOrder);
    return `${nameOf(operation, toText)}: ${labels.join(', ')}`;
  });
  refuse('TRIP.ERROR.SPECIES_WITHOUT_NAME', names);
}

/** The name is that of a species, or that of each of its individuals. */
function lacksName(species: Batch, level: string): boolean {
  const named = level === SORTING_BATCH ? [species] : BatchUtils.getChildrenByLevel(species, level);
  return named.some(({ taxonName }) => isNil(taxonName?.id));
}

function nameOf({ rankOrderOnPeriod, startDateTime }: Operation, toText: ToText): string {
  return `#${rankOrderOnPeriod} (${toText(startDateTime)})`;
}

function refuse(message: string, operations: readonly string[]): void {
  if (!operations.length) return;
  throw { code: 0, message, messageParams: { operations: operations.join('; ') } } as AppError;
}
