import type { ApolloCache } from '@apollo/client/core';
import { formatDate } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import { SAVE_AS_OBJECT_OPTIONS, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { contentHash } from '@data/services/content-hash';
import type { Courier } from '@data/services/outbox-couriers';
import type { Saved } from '@data/services/outbox-waiting';
import { Operation, OperationSource } from '@trip/model/operation';
import { copySavedNumbers } from '@trip/model/operation-numbers';
import { operationAsObject } from '@trip/model/operation-record';
import { tripError } from '@trip/model/trip-error-codes';
import { OperationRequests } from './operation-requests';
import { OperationMutations } from './operation.queries';

/** Records inside an operation that the server numbers. */
const CHILDREN = new Set([
  'positions',
  'measurements',
  'samples',
  'catchBatch',
  'children',
  'fishingAreas',
]);

/** Brings operations to trips of the server. */
export class OperationCourier implements Courier<OperationSource> {
  readonly type = Operation.TYPENAME;

  /** @param onCreated shows a new operation in the open lists */
  constructor(
    private readonly graphql: GraphqlService,
    private readonly requests: OperationRequests,
    private readonly datePattern: () => string,
    private readonly onCreated: (cache: ApolloCache, saved: OperationSource) => void,
  ) {}

  nameOf({ startDateTime }: OperationSource): string {
    return formatDate(startDateTime, this.datePattern());
  }

  isSame(sent: OperationSource, stored: OperationSource): boolean {
    return hashOf(sent) === hashOf(stored);
  }

  async findAlike({ tripId }: OperationSource): Promise<number[]> {
    return this.requests.loadNumbersByTrip(tripId!);
  }

  async readStored(id: number): Promise<OperationSource | undefined> {
    const source = await this.requests.load(id, 'network-only');
    return source && toWaiting(source);
  }

  /** All of a trip. */
  async readAllStored(tripId: number): Promise<Saved<OperationSource>[]> {
    const sources = await this.requests.loadAllByTrip(tripId, true);
    return sources.map((source) => toWaiting(source) as Saved<OperationSource>);
  }

  takeNumbers(record: OperationSource, saved: OperationSource): OperationSource {
    const operation = new Operation().fromObject(record);
    copySavedNumbers(saved, operation);
    return operationAsObject(operation, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  delete(id: number, owner: string): Promise<unknown> {
    return this.graphql.mutate({
      mutation: OperationMutations.deleteAll,
      variables: { ids: [id] },
      context: { owner },
      // It may have arrived in an open list meanwhile.
      update: (cache) => cache.evict({ id: cache.identify({ __typename: this.type, id }) }),
    });
  }

  async send(record: OperationSource, owner: string): Promise<OperationSource> {
    const operation = new Operation().fromObject(record);
    const result = await this.graphql.mutate<{ saveOperations?: OperationSource[] | null }>({
      mutation: OperationMutations.saveAll,
      variables: { operations: [operationAsObject(operation, SAVE_AS_OBJECT_OPTIONS)] },
      context: { owner },
      error: tripError('SAVE_OPERATIONS_ERROR', 'TRIP.OPERATION.ERROR.SAVE_OPERATION_ERROR'),
      update: (cache, { data }) => {
        const saved = data?.saveOperations?.[0];
        if (saved && isNew(record)) this.onCreated(cache, saved);
      },
    });
    return { ...result.saveOperations?.[0] };
  }
}

/** In the form in which operations wait. */
function toWaiting(source: OperationSource): OperationSource {
  return operationAsObject(new Operation().fromObject(source), SAVE_LOCALLY_AS_OBJECT_OPTIONS);
}

function isNew({ id }: OperationSource): boolean {
  return (id ?? -1) < 0;
}

/** The server numbers the operations itself, and a gear that was new gets its number with the trip. */
function hashOf(record: OperationSource): string {
  const operation = new Operation().fromObject(record);
  const { physicalGear } = operation;
  operation.measurements.sort((a, b) => a.pmfmId! - b.pmfmId!);
  const content = {
    ...operationAsObject(operation, SAVE_AS_OBJECT_OPTIONS),
    rankOrderOnPeriod: undefined,
    physicalGearId: undefined,
    physicalGear: [physicalGear?.gear?.id, physicalGear?.rankOrder],
  };
  return contentHash(content, CHILDREN);
}
