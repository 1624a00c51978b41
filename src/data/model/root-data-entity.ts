import { Dayjs } from 'dayjs';
import { fromDateISOString, toDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  EntitySource,
  isForServer,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  ReferentialRef,
} from '@core/model';
import { SynchronizationStatus } from './synchronization-status';

/** A record that is created, saved, completed, sent, validated and qualified as a whole, with all that it holds. */
export abstract class RootDataEntity extends DataEntity {
  comments?: string | null = null;
  creationDate?: Dayjs | null = null;
  validationDate?: Dayjs | null = null;
  recorderPerson?: Person | null = null;
  /** Decides what its forms show and ask. */
  program?: ReferentialRef | null = null;
  synchronizationStatus?: SynchronizationStatus;

  override asObject(options?: AsObjectOptions): PlainObject {
    const target: PlainObject = {
      ...super.asObject(options),
      creationDate: toDateISOString(this.creationDate),
      validationDate: toDateISOString(this.validationDate),
      recorderPerson: this.recorderPerson?.asObject(options),
      program: this.program?.asObject({ ...options, ...NOT_MINIFY_OPTIONS }),
    };
    if (options?.minify) delete (target['program'] as PlainObject | undefined)?.['entityName'];
    if (isForServer(options)) delete target['synchronizationStatus'];
    return target;
  }

  override fromObject(source: EntitySource<RootDataEntity>, options?: unknown): void {
    super.fromObject(source, options);
    this.comments = source.comments;
    this.creationDate = fromDateISOString(source.creationDate);
    this.validationDate = fromDateISOString(source.validationDate);
    this.recorderPerson = Person.fromObject(source.recorderPerson);
    this.program = ReferentialRef.fromObject(source.program);
    this.synchronizationStatus = source.synchronizationStatus;
  }
}
