import type { Feature, LineString, Position } from 'geojson';
import { isNil, isNotNil } from '@core/functions';
import { Operation } from '@trip/model/operation';

export type OperationFeature = Feature<LineString, { operation: Operation }>;

/** The way of one operation, from its start to its end. Nothing when it has no position. */
export function toOperationFeature(operation: Operation): OperationFeature | undefined {
  const positions = positionsOf(operation);
  if (!positions.length) return undefined;
  // A line of one point draws nothing; from the point to itself, it is a dot.
  const coordinates = positions.length === 1 ? [positions[0], positions[0]] : positions;
  return {
    type: 'Feature',
    id: operation.id,
    geometry: { type: 'LineString', coordinates },
    properties: { operation },
  };
}

/** The way of the ship through all positions, in the order of the operations. */
export function toTripFeature(operations: Operation[]): Feature<LineString> {
  return {
    type: 'Feature',
    id: 'trip',
    geometry: { type: 'LineString', coordinates: operations.flatMap(positionsOf) },
    properties: {},
  };
}

function positionsOf({ startPosition, endPosition }: Operation): Position[] {
  return [startPosition, endPosition]
    .filter(isNotNil)
    .filter(({ latitude, longitude }) => !isNil(latitude) && !isNil(longitude))
    .map(({ latitude, longitude }) => [longitude!, latitude!]);
}
