import { isNotNil } from '@core/functions';
import { EntityUtils } from '@core/model';
import { Batch } from './batch';
import { Operation, OperationSource } from './operation';
import { Sample } from './sample';
import { takeIds } from './take-ids';

/** Reserves numbers of the device for records of a type, and gives the first, which is the highest. */
type Reserve = (typeName: string, count: number) => Promise<number>;

/** Gives the operation, its samples and its catch the numbers and dates of their saved copies. */
export function copySavedNumbers(
  saved: OperationSource | null | undefined,
  operation: Operation,
): void {
  if (!saved) return;
  EntityUtils.copyIdAndUpdateDate(saved, operation);
  const copy = new Operation().fromObject(saved);
  takeIds(positionsOf(operation), positionsOf(copy), (other, own) => own.equals(other as never));
  takeIds(operation.measurements, copy.measurements, (other, own) => own.equals(other as never));
  takeIds(operation.samples, copy.samples, Sample.equals);
  if (operation.catchBatch && copy.catchBatch) {
    takeIds([operation.catchBatch], [copy.catchBatch], Batch.equals);
  }
}

/** On the device, samples and catch are one list each, whose records name their parents by number. */
export async function fillLocalNumbers(operation: Operation, reserve: Reserve): Promise<void> {
  operation.id ??= await reserve(Operation.TYPENAME, 1);
  const samples = EntityUtils.listOfTreeToArray(operation.samples) ?? [];
  await EntityUtils.fillLocalIds(samples, (_, count) => reserve(Sample.TYPENAME, count));
  const batches = EntityUtils.treeToArray(operation.catchBatch) ?? [];
  await EntityUtils.fillLocalIds(batches, (_, count) => reserve(Batch.TYPENAME, count));
}

function positionsOf({ startPosition, positions, endPosition }: Operation) {
  return [startPosition, ...(positions ?? []), endPosition].filter(isNotNil);
}
