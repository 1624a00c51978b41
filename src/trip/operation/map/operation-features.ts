import type { Feature, LineString, Position } from 'geojson';
import { isNil, isNotNil } from '@core/functions';
import { Operation } from '@trip/model/operation';

export type OperationFeature = Feature<LineString, { operation: Operation }>;

/** The way of each operation, from its start to its end. One without a position has none. */
export function toOperationFeatures(operations: Operation[]): OperationFeature[] {
  return placeAll(operations)
    .filter(({ positions }) => positions.length)
    .map(({ operation, positions }) => ({
      type: 'Feature',
      id: operation.id,
      geometry: {
        type: 'LineString',
        // A line of one point draws nothing; from the point to itself, it is a dot.
        coordinates: positions.length === 1 ? [positions[0], positions[0]] : positions,
      },
      properties: { operation },
    }));
}

/** The way of the ship through all positions, in the order of the operations. */
export function toTripFeature(operations: Operation[]): Feature<LineString> {
  const coordinates = placeAll(operations).flatMap(({ positions }) => positions);
  return {
    type: 'Feature',
    id: 'trip',
    geometry: { type: 'LineString', coordinates },
    properties: {},
  };
}

/** All on the side of the first one: a way across the 180th meridian would else lead around the world. */
function placeAll(operations: Operation[]): { operation: Operation; positions: Position[] }[] {
  const places = operations.map((operation) => ({ operation, positions: positionsOf(operation) }));
  const first = places.find(({ positions }) => positions.length)?.positions[0][0] ?? 0;
  const place = ([longitude, latitude]: Position) => [
    longitude - 360 * Math.round((longitude - first) / 360),
    latitude,
  ];
  return places.map(({ operation, positions }) => ({ operation, positions: positions.map(place) }));
}

function positionsOf({ startPosition, endPosition }: Operation): Position[] {
  return [startPosition, endPosition]
    .filter(isNotNil)
    .filter(({ latitude, longitude }) => !isNil(latitude) && !isNil(longitude))
    .map(({ latitude, longitude }) => [longitude!, latitude!]);
}
