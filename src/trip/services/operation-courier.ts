import type { ApolloCache } from '@apollo/client/core';
import { formatDate, toDateISOString } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import { SAVE_AS_OBJECT_OPTIONS, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { contentHash } from '@data/services/content-hash';
import type { Courier } from '@data/services/outbox-couriers';
import { Operation, OperationSource } from '@trip/model/operation';
import { copySavedNumbers } from '@trip/model/operation-numbers';
import { operationAsObject } from '@trip/model/operation-record';
import { TripErrorCodes } from '@trip/model/trip-error-codes';
import { OperationRequests } from './operation-requests';
import { OperationMutations } from './operation.queries';

/** Of a new operation, its trip and start; of a changed one, its number and what it holds. */
type Content = { tripId?: number; start?: string } | { id: number; hash: string };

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

  parentOf({ tripId }: OperationSource): number | undefined {
    return tripId;
  }

  nameOf({ startDateTime }: OperationSource): string {
    return formatDate(startDateTime, this.datePattern());
  }

  contentOf(record: OperationSource): Content {
    const { tripId, startDateTime } = record;
    return isNew(record)
      ? { tripId, start: toDateISOString(startDateTime) }
      : { id: record.id!, hash: hashOf(record) };
  }

  async find(content: Content): Promise<number[]> {
    if ('hash' in content) {
      const saved = await this.requests.load(content.id);
      return saved && hashOf(saved) === content.hash ? [content.id] : [];
    }
    const operations = await this.requests.loadAllByTrip(content.tripId!);
    return operations
      .filter(({ startDateTime }) => toDateISOString(startDateTime) === content.start)
      .map(({ id }) => id!);
  }

  async readStored(id: number): Promise<OperationSource | undefined> {
    const operation = Operation.fromObject(await this.requests.load(id));
    return operation && operationAsObject(operation, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  async send(record: OperationSource, owner: string, twin?: number): Promise<OperationSource> {
    const operation = new Operation().fromObject(record);
    if (twin !== undefined) copySavedNumbers(await this.requests.load(twin), operation);
    const result = await this.graphql.mutate<{ saveOperations: OperationSource[] }>({
      mutation: OperationMutations.saveAll,
      variables: { operations: [operationAsObject(operation, SAVE_AS_OBJECT_OPTIONS)] },
      context: { owner },
      error: {
        code: TripErrorCodes.SAVE_OPERATIONS_ERROR,
        message: 'TRIP.OPERATION.ERROR.SAVE_OPERATION_ERROR',
      },
      update: (cache, { data }) => {
        if (data && isNew(record)) this.onCreated(cache, data.saveOperations[0]);
      },
    });
    return result.saveOperations[0];
  }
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
