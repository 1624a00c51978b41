import { toNumber } from '@core/functions';
import { AsObjectOptions, PlainObject } from '@core/model';
import { Batch, BatchOptions, BatchSource } from './batch';
import { BatchUtils } from './batch-utils';

export type BatchGroupSource = BatchSource & { observedIndividualCount?: number | null };

/** What was caught of one species, as a row of their table. */
export class BatchGroup extends Batch {
  static override fromObject(source: BatchGroupSource, options?: BatchOptions): BatchGroup {
    return new BatchGroup().fromObject(source, options);
  }

  /** Shares the children of the batch. */
  static fromBatch(batch: Batch): BatchGroup {
    return Object.assign(new BatchGroup(), batch, {
      measurementValues: { ...batch.measurementValues },
      observedIndividualCount: BatchUtils.sumObservedIndividualCount(batch.children),
    });
  }

  /** How many individuals were recorded under it. */
  observedIndividualCount?: number | null = null;

  override asObject(options?: AsObjectOptions & BatchOptions): PlainObject {
    const target = super.asObject(options);
    if (options?.minify) delete target['observedIndividualCount'];
    return target;
  }

  override fromObject(source: BatchGroupSource, options?: BatchOptions): this {
    super.fromObject(source, options);
    this.observedIndividualCount = toNumber(source.observedIndividualCount);
    return this;
  }
}
