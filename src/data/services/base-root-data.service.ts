import { Directive, inject } from '@angular/core';
import type { DocumentNode } from 'graphql';
import { AccountService } from '@core/account/account.service';
import { AppError, isNil } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  Department,
  EntitySource,
  isForServer,
  PlainObject,
  SAVE_AS_OBJECT_OPTIONS,
} from '@core/model';
import { requireOnline } from '@core/network/require-online';
import {
  BaseEntityMutations,
  BaseEntityService,
  EntityLoadOptions,
} from '@core/services/base-entity.service';
import { dataError } from '@data/model/data-error-codes';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { RootDataEntity } from '@data/model/root-data-entity';
import { withoutLocalNumbers } from '@data/model/to-server';
import { ProgramRefService } from '@referential/services/program-ref.service';

/** Each takes the record as `data`, and answers it under the same name. */
export interface RootEntityMutations extends BaseEntityMutations {
  terminate?: DocumentNode;
  validate?: DocumentNode;
  unvalidate?: DocumentNode;
  qualify?: DocumentNode;
}

interface QualityRequest {
  error: AppError;
  /** Sent with the record, which keeps its own until the server has answered. */
  change?: PlainObject;
}

/** Base of the services of root records: who may write them, how they are sent, and their way through quality control. */
@Directive()
export abstract class BaseRootDataService<
  T extends RootDataEntity,
  F = unknown,
> extends BaseEntityService<T, F> {
  protected readonly accountService = inject(AccountService);
  protected readonly programs = inject(ProgramRefService);

  canUserWrite(entity: T | null | undefined): boolean {
    return this.programs.canUserWrite(entity);
  }

  /** As the server has it now; without network, as it was read last. */
  override load(id: number, options?: EntityLoadOptions): Promise<T | undefined> {
    const fetchPolicy =
      options?.fetchPolicy ?? (this.network.offline ? 'cache-first' : 'network-only');
    return super.load(id, { ...options, fetchPolicy });
  }

  /** Says that a record of the server is complete. */
  async terminate(entity: T): Promise<T> {
    const mutation = this.documentOf('terminate');
    refuseWhen(isNil(entity.id) || entity.id < 0, 'Entity must be saved before terminate!');
    return this.sendQuality(mutation, entity, { error: dataError('TERMINATE_ENTITY_ERROR') });
  }

  async validate(entity: T): Promise<T> {
    const mutation = this.documentOf('validate');
    refuseWhen(isNil(entity.id) || entity.id < 0, 'Entity must be saved once before validate !');
    refuseWhen(!entity.controlDate, 'Entity must be controlled before validate !');
    refuseWhen(!!entity.validationDate, 'Entity is already validated !');
    return this.sendQuality(mutation, entity, { error: dataError('VALIDATE_ENTITY_ERROR') });
  }

  async unvalidate(entity: T): Promise<T> {
    const mutation = this.documentOf('unvalidate');
    refuseWhen(!entity.validationDate, 'Entity is not validated yet !');
    return this.sendQuality(mutation, entity, { error: dataError('UNVALIDATE_ENTITY_ERROR') });
  }

  async qualify(entity: T, qualityFlagId: number): Promise<T> {
    const mutation = this.documentOf('qualify');
    refuseWhen(!entity.validationDate, 'Entity is not validated yet !');
    const error = dataError('QUALIFY_ENTITY_ERROR');
    return this.sendQuality(mutation, entity, { error, change: { qualityFlagId } });
  }

  override copyIdAndUpdateDate(source: EntitySource<T> | null | undefined, target: T): void {
    if (!source) return;
    super.copyIdAndUpdateDate(source, target);
    DataRootEntityUtils.copyControlAndValidationDate(
      source as EntitySource<RootDataEntity>,
      target,
    );
  }

  /** For the server, unless the options ask for more. What the device keeps names its department. */
  override asObject(entity: T, options?: AsObjectOptions): PlainObject {
    const all: AsObjectOptions = options ? { minify: true, ...options } : SAVE_AS_OBJECT_OPTIONS;
    const target = entity.asObject(all);
    if (!all.minify) return target;
    const { id, firstName, lastName } = entity.recorderPerson ?? {};
    target['recorderPerson'] = entity.recorderPerson ? { id, firstName, lastName } : null;
    if (!isForServer(all)) {
      const department = entity.recorderDepartment?.asObject({ ...all, minify: false });
      return { ...target, recorderDepartment: department };
    }
    return withoutLocalNumbers({
      ...target,
      recorderDepartment: entity.recorderDepartment && { id: entity.recorderDepartment.id },
    }) as PlainObject;
  }

  /** Only a record that was never saved takes its recorder from the account. */
  override fillDefaultProperties(entity: T): void {
    if (!isNil(entity.id)) return;
    const person = this.accountService.account?.asPerson();
    if (!person) return;
    if (person.department) entity.recorderDepartment ??= person.department;
    if (!isNil(person.id)) entity.recorderPerson ??= person;
  }

  /** Children without a department take this one, or that of the account. */
  fillRecorderDepartment(
    entities: DataEntity | readonly DataEntity[] | null | undefined,
    department?: Department | null,
  ): void {
    const recorder = department ?? this.accountService.account?.department;
    if (!entities || !recorder) return;
    for (const entity of [entities].flat() as DataEntity[]) {
      if (isNil(entity.recorderDepartment?.id)) entity.recorderDepartment = recorder;
    }
  }

  /** Whatever was checked before a change says nothing about what is saved now. */
  resetQualityProperties(entity: T): void {
    entity.controlDate = undefined;
    entity.validationDate = undefined;
    entity.qualificationDate = undefined;
    entity.qualityFlagId = undefined;
  }

  /** Whatever was checked before a save no longer counts. Refused, the record is as the server has it. */
  protected async saveUnchecked<R>(entity: T, save: () => Promise<R>): Promise<R> {
    const { controlDate, validationDate, qualificationDate, qualityFlagId } = entity;
    this.resetQualityProperties(entity);
    try {
      return await save();
    } catch (error) {
      Object.assign(entity, { controlDate, validationDate, qualificationDate, qualityFlagId });
      throw error;
    }
  }

  /** Fails when the server can't judge the record yet. */
  protected async beforeQualityChange(_entity: T): Promise<void> {
    // Nothing by default.
  }

  /** All of it: its date without its content would let the next save undo what others have corrected. */
  protected async takeAnswer(saved: EntitySource<T>, entity: T): Promise<void> {
    entity.fromObject(saved as EntitySource<RootDataEntity>);
  }

  private documentOf(name: keyof RootEntityMutations): DocumentNode {
    const mutation = (this.mutations as RootEntityMutations)[name];
    if (!mutation) throw new Error('Not implemented');
    return mutation;
  }

  private async sendQuality(
    mutation: DocumentNode,
    entity: T,
    { error, change }: QualityRequest,
  ): Promise<T> {
    await requireOnline(this.network);
    await this.beforeQualityChange(entity);
    this.fillDefaultProperties(entity);
    const { data } = await this.graphql.mutate<{ data?: EntitySource<T> | null }>({
      mutation,
      variables: { data: { ...this.asObject(entity), ...change } },
      error,
    });
    if (data) await this.takeAnswer(data, entity);
    return entity;
  }
}

function refuseWhen(isWrong: boolean, reason: string): void {
  if (isWrong) throw new Error(reason);
}
