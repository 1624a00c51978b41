import type { Feature, Geometry } from 'geojson';
import { CellValue } from './extraction-column';

/** A shape on the map, with its aggregated value and the column that names its place. */
export type Cell = Feature<Geometry, Record<string, CellValue>>;
