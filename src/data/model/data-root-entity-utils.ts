import { DateValue, fromDateISOString, isNil, isNotNil } from '@core/functions';
import { EntityUtils } from '@core/model';
import { SynchronizationStatusEnum } from './synchronization-status';

interface Located {
  id?: number | null;
  synchronizationStatus?: string | null;
}

interface Completed {
  controlDate?: DateValue | null;
  synchronizationStatus?: string | null;
}

interface Validated {
  controlDate?: DateValue | null;
  validationDate?: DateValue | null;
}

export class DataRootEntityUtils {
  /** The identifier decides; the status counts only for a record that has none yet. */
  static isLocal(entity: Located | null | undefined): boolean {
    if (isNil(entity)) return false;
    if (isNotNil(entity.id)) return entity.id < 0;
    const status = entity.synchronizationStatus;
    return isNotNil(status) && status !== SynchronizationStatusEnum.SYNC;
  }

  /** A missing record is neither local nor remote. */
  static isRemote(entity: Located | null | undefined): boolean {
    return isNotNil(entity) && !DataRootEntityUtils.isLocal(entity);
  }

  /** Its user has said so, on the server or on the device. */
  static isComplete(entity: Completed | null | undefined): boolean {
    const { controlDate, synchronizationStatus } = entity ?? {};
    return (
      isNotNil(controlDate) || synchronizationStatus === SynchronizationStatusEnum.READY_TO_SYNC
    );
  }

  static copyControlAndValidationDate(
    source: Validated | null | undefined,
    target: Validated,
  ): void {
    if (!source) return;
    target.controlDate = fromDateISOString(source.controlDate);
    target.validationDate = fromDateISOString(source.validationDate);
  }

  static readonly copyQualificationDateAndFlag = EntityUtils.copyQualificationDateAndFlag;
}
