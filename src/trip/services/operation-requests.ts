import { inject, Injectable } from '@angular/core';
import type { DocumentNode } from 'graphql';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { GraphqlService } from '@core/graphql/graphql.service';
import { OperationSource } from '@trip/model/operation';
import { tripError } from '@trip/model/trip-error-codes';
import { OperationQueries } from './operation.queries';

export const LOAD_OPERATIONS_ERROR = tripError(
  'LOAD_OPERATIONS_ERROR',
  'TRIP.OPERATION.ERROR.LOAD_OPERATIONS_ERROR',
);
export const LOAD_OPERATION_ERROR = tripError(
  'LOAD_OPERATION_ERROR',
  'TRIP.OPERATION.ERROR.LOAD_OPERATION_ERROR',
);

/** What is read once of the server's operations. */
@Injectable({ providedIn: 'root' })
export class OperationRequests {
  private readonly graphql = inject(GraphqlService);

  async load(
    id: number,
    fetchPolicy: FetchPolicy = 'no-cache',
  ): Promise<OperationSource | undefined> {
    const result = await this.graphql.query<{ operation?: OperationSource | null }>({
      query: OperationQueries.load,
      variables: { id },
      fetchPolicy,
      error: LOAD_OPERATION_ERROR,
    });
    return result.operation ?? undefined;
  }

  /** All of the trip, light or whole, however many there are. */
  loadAllByTrip(tripId: number, fullLoad?: boolean): Promise<OperationSource[]> {
    return fullLoad
      ? this.loadPages(OperationQueries.loadAll, tripId, 100)
      : this.loadPages(OperationQueries.loadAllLight, tripId, 1000);
  }

  async loadNumbersByTrip(tripId: number): Promise<number[]> {
    const operations = await this.loadPages(OperationQueries.loadNumbers, tripId, 1000);
    return operations.map(({ id }) => id!);
  }

  private async loadPages(query: DocumentNode, tripId: number, size: number) {
    const operations = new Map<number, OperationSource>();
    for (;;) {
      const count = operations.size;
      const page = await this.loadPage(query, tripId, count, size);
      page.forEach((operation) => operations.set(operation.id!, operation));
      if (page.length < size || operations.size === count) return [...operations.values()];
    }
  }

  private async loadPage(query: DocumentNode, tripId: number, offset: number, size: number) {
    const { data } = await this.graphql.query<{ data?: OperationSource[] | null }>({
      query,
      variables: { filter: { tripId }, offset, size, sortBy: 'id', sortDirection: 'asc' },
      fetchPolicy: 'no-cache',
      error: LOAD_OPERATIONS_ERROR,
    });
    return data ?? [];
  }
}
