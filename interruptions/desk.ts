import { TestClient } from '../peer/test-client';
import type { Kind } from './steps';

/** A record as the server has it. */
export interface Row {
  id: number;
  kind: Kind;
  comments: string | null;
  parentId?: number | null;
  tripId?: number | null;
  /** With all that was recorded in it. */
  isWhole: boolean;
  validationDate?: string | null;
}

type Source = Record<string, unknown> & { id: number; comments: string | null };
interface Batch {
  id: number;
  parentId?: number;
  individualCount?: number;
}

/** What a desk reads of a record it also sends back: all that the journeys fill in. */
const FIELDS = {
  trip: `id updateDate comments program { id } vesselSnapshot { id } gears { id rankOrder gear { id } }
    departureDateTime departureLocation { id } returnDateTime returnLocation { id }`,
  visit: 'id updateDate comments program { id } startDateTime location { id } measurementValues',
  landing: `id updateDate comments program { id } vesselSnapshot { id } dateTime location { id }
    measurementValues observedLocationId tripId`,
  operation: `id updateDate comments tripId startDateTime endDateTime metier { id } physicalGearId
    batches { id parentId label rankOrder individualCount }`,
};
type Table = keyof typeof FIELDS;

const SAVE: Record<Table, string> = {
  trip: 'mutation ($data: TripVOInput!) { saveTrip(trip: $data) { id } }',
  visit:
    'mutation ($data: ObservedLocationVOInput!) { saveObservedLocation(observedLocation: $data) { id } }',
  landing: 'mutation ($data: LandingVOInput!) { saveLanding(landing: $data) { id } }',
  operation: 'mutation ($data: OperationVOInput!) { saveOperations(operations: [$data]) { id } }',
};
const DELETE: Record<Table, string> = {
  trip: 'deleteTrips',
  visit: 'deleteObservedLocations',
  landing: 'deleteLandings',
  operation: 'deleteOperations',
};

const tableOf = (kind: Kind) => (kind === 'landed trip' ? 'trip' : kind) as Table;

/** Somebody who works on the same records at the server. */
export class Desk {
  constructor(private readonly client: TestClient) {}

  /** All of one day, on which only one journey takes place. */
  async read(day: string): Promise<Row[]> {
    const list = (name: string, type: string, fields: string) =>
      this.client.read<Source[]>(
        `query ($filter: ${type}) { ${name}(offset: 0, size: 1000, filter: $filter) { ${fields} } }`,
        { filter: { startDate: day, endDate: day } },
      );
    const [trips, visits, landings] = await Promise.all([
      list(
        'trips',
        'TripFilterVOInput',
        'id comments validationDate observedLocationId operationGroups { products { weight } }',
      ),
      list('observedLocations', 'ObservedLocationFilterVOInput', 'id comments validationDate'),
      list('landings', 'LandingFilterVOInput', 'id comments observedLocationId tripId'),
    ]);
    const operations = await Promise.all(trips.map(({ id }) => this.readOperations(id)));
    return [
      ...trips.map((trip) => {
        const groups = trip['operationGroups'] as { products: object[] }[] | null;
        const parentId = trip['observedLocationId'] as number | null;
        const isLanded = parentId != null || !!groups?.length;
        return {
          ...trip,
          kind: isLanded ? ('landed trip' as const) : ('trip' as const),
          parentId,
          isWhole: !isLanded || groups?.[0]?.products.length === 1,
        };
      }),
      ...visits.map((visit) => ({ ...visit, kind: 'visit' as const, isWhole: true })),
      ...landings.map((landing) => ({
        ...landing,
        kind: 'landing' as const,
        parentId: landing['observedLocationId'] as number | null,
        isWhole: true,
      })),
      ...operations.flat(),
    ];
  }

  async countVessels(marking: string): Promise<number> {
    const filter = { searchText: marking };
    const query = 'query ($filter: VesselFilterVOInput) { vessels(filter: $filter) { comments } }';
    const vessels = await this.client.read<Source[]>(query, { filter });
    return vessels.filter(({ comments }) => comments === marking).length;
  }

  async change(row: Row, word: string): Promise<void> {
    const table = tableOf(row.kind);
    const { batches, ...record } = await this.readWhole(row);
    const data = { ...record, comments: `${record.comments} ${word}` };
    await this.save(table, batches ? { ...data, catchBatch: treeOf(batches as Batch[]) } : data);
  }

  /** From then on, the server takes no changes. */
  async validate(row: Row): Promise<void> {
    await this.check('control', row);
    await this.check('validate', row);
  }

  async takeValidationsBack(day: string): Promise<void> {
    for (const row of await this.read(day))
      if (row.validationDate) await this.check('unvalidate', row);
  }

  /** One more below a trip or a visit. */
  async add(parent: Row, title: string, start: string, vesselId: number): Promise<void> {
    if (parent.kind === 'visit') {
      await this.save('landing', {
        comments: title,
        observedLocationId: parent.id,
        vesselSnapshot: { id: vesselId },
        program: { id: 3 },
        location: { id: 17 },
        dateTime: start,
        measurementValues: {},
      });
      return;
    }
    const { gears } = await this.client.read<{ gears: { id: number }[] }>(
      `{ trip(id: ${parent.id}) { gears { id } } }`,
    );
    await this.save('operation', {
      comments: title,
      tripId: parent.id,
      startDateTime: start,
      endDateTime: start,
      metier: { id: 1 },
      physicalGearId: gears[0].id,
      catchBatch: { label: 'CATCH_BATCH', children: [{ individualCount: 7 }] },
    });
  }

  async delete({ kind, id }: Row): Promise<void> {
    await this.client.read(`mutation { ${DELETE[tableOf(kind)]}(ids: [${id}]) }`);
  }

  private readWhole({ kind, id }: Row): Promise<Source> {
    const table = tableOf(kind);
    const name = table === 'visit' ? 'observedLocation' : table;
    return this.client.read(`{ ${name}(id: ${id}) { ${FIELDS[table]} } }`);
  }

  private async check(name: string, row: Row): Promise<void> {
    const type = tableOf(row.kind) === 'trip' ? 'Trip' : 'ObservedLocation';
    const argument = type.charAt(0).toLowerCase() + type.slice(1);
    await this.client.read(
      `mutation ($data: ${type}VOInput!) { ${name}${type}(${argument}: $data) { id } }`,
      { data: await this.readWhole(row) },
    );
  }

  private async readOperations(tripId: number): Promise<Row[]> {
    const operations = await this.client.read<Source[]>(
      `{ operations(offset: 0, size: 1000, filter: { tripId: ${tripId} }) {
        id comments batches { individualCount } } }`,
    );
    return operations.map(({ id, comments, batches }) => ({
      ...{ id, comments },
      kind: 'operation',
      parentId: tripId,
      isWhole: (batches as Batch[]).some(({ individualCount }) => individualCount === 7),
    }));
  }

  private save(table: Table, data: object): Promise<unknown> {
    return this.client.read(SAVE[table], { data });
  }
}

function treeOf(batches: Batch[]): object {
  const { parentId: _none, ...root } = batches.find(({ parentId }) => parentId == null)!;
  const children = batches.filter(({ parentId }) => parentId != null);
  return { ...root, children: children.map(({ parentId: _parent, ...child }) => child) };
}
