import { ValidationErrors } from '@angular/forms';
import { RootDataEntity } from '@data/model/root-data-entity';

/** What the quality card asks of the service of a root record. */
export interface DataQualityService<T extends RootDataEntity> {
  /** Nothing when valid, else the errors of each field. */
  control(entity: T): Promise<Record<string, ValidationErrors> | undefined>;
  terminate(entity: T): Promise<T>;
  validate(entity: T): Promise<T>;
  unvalidate(entity: T): Promise<T>;
  qualify(entity: T, qualityFlagId: number): Promise<T>;
  canUserWrite(entity: T): boolean;
}

export function isDataQualityService<T extends RootDataEntity>(
  object: unknown,
): object is DataQualityService<T> {
  const names = ['control', 'terminate', 'validate', 'unvalidate', 'qualify', 'canUserWrite'];
  const members = object as Record<string, unknown> | null | undefined;
  return !!members && names.every((name) => typeof members[name] === 'function');
}
