import { AsObjectOptions, PlainObject } from '@core/model';
import { Batch, BatchOptions, BatchSource } from './batch';
import { BatchGroup } from './batch-group';

export type SubBatchSource = BatchSource & { parentGroup?: BatchGroup | null };

/** An individual that was measured, as a row of their table. */
export class SubBatch extends Batch {
  static override fromObject(source: SubBatchSource, options?: BatchOptions): SubBatch {
    return new SubBatch().fromObject(source, options);
  }

  static fromBatch(batch: Batch, parentGroup: BatchGroup): SubBatch {
    if (!batch || !parentGroup) throw new Error("Missing argument 'source' or 'parentGroup'");
    const measurementValues = { ...batch.measurementValues };
    return Object.assign(new SubBatch(), batch, { measurementValues, parentGroup });
  }

  /** Its species, whatever batches lie between. */
  parentGroup?: BatchGroup | null = null;

  override asObject(options?: AsObjectOptions & BatchOptions): PlainObject {
    const target = super.asObject(options);
    if (options?.minify) delete target['parentGroup'];
    return target;
  }

  override fromObject(source: SubBatchSource, options?: BatchOptions): this {
    super.fromObject(source, options);
    this.parentGroup = source.parentGroup;
    return this;
  }
}
