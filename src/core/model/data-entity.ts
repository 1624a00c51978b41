import { Dayjs } from 'dayjs';
import { fromDateISOString, isNotNil } from '@core/functions';
import { Department } from './department';
import { AsObjectOptions, Entity, EntitySource, PlainObject } from './entity';

/** What the server notes of a record, and of all inside it, when somebody saves, completes or judges it. */
export const SERVER_FIELDS: readonly string[] = [
  '__typename',
  'creationDate',
  'updateDate',
  'controlDate',
  'validationDate',
  'qualificationDate',
  'qualificationComments',
  'qualityFlagId',
  'recorderDepartment',
  'recorderPerson',
];

/** For the server. */
export const SAVE_AS_OBJECT_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({
  minify: true,
  keepTypename: false,
  keepEntityName: false,
  keepLocalId: false,
  keepSynchronizationStatus: false,
});

/** Not for the device, nor whole. */
export function isForServer(options: AsObjectOptions | undefined): boolean {
  return !!options?.minify && !options.keepSynchronizationStatus;
}

/** For the device's store. */
export const SAVE_LOCALLY_AS_OBJECT_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({
  minify: true,
  keepTypename: true,
  keepEntityName: true,
  keepLocalId: true,
  keepSynchronizationStatus: true,
});

/** For the answer to a save made offline. */
export const SAVE_OPTIMISTIC_AS_OBJECT_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({
  minify: false,
  keepTypename: true,
  keepEntityName: true,
  keepLocalId: true,
  keepSynchronizationStatus: true,
});

/** For a server record that becomes a new one on the device. */
export const COPY_LOCALLY_AS_OBJECT_OPTIONS: Readonly<AsObjectOptions> = Object.freeze({
  minify: true,
  keepTypename: true,
  keepEntityName: true,
  keepLocalId: false,
  keepSynchronizationStatus: true,
  keepRemoteId: false,
  keepUpdateDate: false,
});

/** Base of every collected record, with the state of its control and qualification. */
export class DataEntity extends Entity {
  recorderDepartment?: Department | null = null;
  controlDate?: Dayjs;
  qualificationDate?: Dayjs;
  qualificationComments?: string;
  qualityFlagId?: number;

  override asObject(options?: AsObjectOptions): PlainObject {
    const target = super.asObject(options);
    const hasRemoteId = isNotNil(this.id) && this.id >= 0;
    if (hasRemoteId && options?.keepRemoteId === false) delete target['id'];
    if (hasRemoteId && options?.keepUpdateDate === false) delete target['updateDate'];
    return {
      ...target,
      recorderDepartment: this.recorderDepartment?.asObject(options),
      qualificationComments: this.qualificationComments || undefined,
      qualityFlagId: this.qualityFlagId ?? undefined,
    };
  }

  /** The options are for subclasses. */
  override fromObject(source: EntitySource<DataEntity>, _options?: unknown): void {
    super.fromObject(source);
    this.recorderDepartment = Department.fromObject(source.recorderDepartment);
    this.controlDate = fromDateISOString(source.controlDate);
    this.qualificationDate = fromDateISOString(source.qualificationDate);
    this.qualificationComments = source.qualificationComments;
    this.qualityFlagId = source.qualityFlagId;
  }
}
