/*
 * Plays a second user who works at the server through GraphQL while a device is used elsewhere.
 * Reading turns the trips, visits, landings and operations of a day into flat rows that can be
 * compared. Writing takes such a row, reads its record again in full and sends that back, so a row
 * only has to say which record is meant. The constants keyed by Table supply fields and mutations
 * for each sort of record, and tableOf() leads from a kind to its key.
 */
import { TestClient } from '../peer/test-client';
import type { Kind } from './steps';

/** A record as the server has it. */
export interface Row {
  id: number;
  kind: Kind;
  comments: string | null;
  /**
   * The trip of an operation, or the visit of a landing or landed trip; undefined for a visit.
   */
  parentId?: number | null;
  tripId?: number | null;
  /** All that was recorded in it but its comment, without the numbers that the server has given. */
  content: string;
  /**
   * Asked for trips and visits only, so it is undefined for landings and operations, as is
   * validationDate.
   */
  controlDate?: string | null;
  validationDate?: string | null;
}

type Source = Record<string, unknown> & { id: number; comments: string | null };
interface Child {
  id: number;
  parentId?: number;
}

const MEASUREMENTS = 'measurements { id rankOrder pmfmId numericalValue }';
const SAMPLES = 'samples { id parentId label rankOrder measurementValues }';
/** What the journeys fill in. */
const CONTENT = {
  trip: `gears { id rankOrder gear { id } measurementValues } ${MEASUREMENTS}`,
  visit: 'measurementValues',
  landing: `measurementValues ${SAMPLES}`,
  operation: `metier { id } ${MEASUREMENTS} ${SAMPLES}
    batches { id parentId label rankOrder individualCount measurementValues }`,
};
/**
 * Used by read() alone: it becomes part of a trip's content and helps to tell a landed trip from
 * others.
 */
const CATCH = `operationGroups { rankOrderOnPeriod metier { id }
  products { rankOrder taxonGroup { id } weight } }`;
type Table = keyof typeof CONTENT;

/** What a desk reads of a record it also sends back. */
const FIELDS: Record<Table, string> = {
  trip: `id updateDate comments program { id } vesselSnapshot { id }
    departureDateTime departureLocation { id } returnDateTime returnLocation { id }`,
  visit: 'id updateDate comments program { id } startDateTime location { id }',
  landing: `id updateDate comments program { id } vesselSnapshot { id } dateTime location { id }
    observedLocationId tripId`,
  operation: 'id updateDate comments tripId startDateTime endDateTime physicalGearId',
};

/**
 * Each mutation names its variable $data, which lets save() treat them alike; only operations are
 * wrapped in a list.
 */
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

/**
 * A landed trip is stored as a trip, so it shares the fields and mutations of one.
 */
const tableOf = (kind: Kind) => (kind === 'landed trip' ? 'trip' : kind) as Table;

/** Somebody who works on the same records at the server. */
export class Desk {
  constructor(private readonly client: TestClient) {}

  /** All of one day, on which only one journey takes place. */
  async read(day: string): Promise<Row[]> {
    // Start and end of the filter are the same day. Records beyond the first 1000 would be missing
    // without notice.
    const list = (name: string, type: string, fields: string) =>
      this.client.read<Source[]>(
        `query ($filter: ${type}) { ${name}(offset: 0, size: 1000, filter: $filter) { ${fields} } }`,
        { filter: { startDate: day, endDate: day } },
      );
    const [trips, visits, landings] = await Promise.all([
      list(
        'trips',
        'TripFilterVOInput',
        `id comments controlDate validationDate observedLocationId ${CATCH} ${CONTENT.trip}`,
      ),
      list(
        'observedLocations',
        'ObservedLocationFilterVOInput',
        `id comments controlDate validationDate ${CONTENT.visit}`,
      ),
      list(
        'landings',
        'LandingFilterVOInput',
        `id comments observedLocationId tripId ${CONTENT.landing}`,
      ),
    ]);
    // Operations are asked for by trip, so they have to wait for the list of trips.
    const operations = await Promise.all(trips.map(({ id }) => this.readOperations(id)));
    return [
      ...trips.map((trip) => {
        const groups = trip['operationGroups'] as object[] | null;
        // Either sign is enough: a visit it belongs to, or at least one operation group. With no
        // visit and groups that are null or empty, it is a plain trip.
        const isLanded = trip['observedLocationId'] != null || !!groups?.length;
        return toRow(isLanded ? 'landed trip' : 'trip', trip, 'observedLocationId');
      }),
      ...visits.map((visit) => toRow('visit', visit)),
      ...landings.map((landing) => toRow('landing', landing, 'observedLocationId')),
      ...operations.flat(),
    ];
  }

  async countVessels(marking: string): Promise<number> {
    const filter = { searchText: marking };
    const query = 'query ($filter: VesselFilterVOInput) { vessels(filter: $filter) { comments } }';
    const vessels = await this.client.read<Source[]>(query, { filter });
    // The server's search only narrows the list; what counts is a comment equal to the marking.
    return vessels.filter(({ comments }) => comments === marking).length;
  }

  async change(row: Row, word: string): Promise<void> {
    const table = tableOf(row.kind);
    // The record is read anew, so the updateDate sent is the current one and not that of the time
    // when the row was read. Batches and samples are taken out because the server answers them as
    // flat lists but takes them as trees.
    const { batches, samples, ...record } = await this.readWhole(row);
    // With the word "seen", a comment "Haul 1" becomes "Haul 1 seen". Trips and visits have
    // neither samples nor batches, so those keys are not added. The batches form one tree, whose
    // root is sent as catchBatch.
    await this.save(table, {
      ...record,
      comments: `${record.comments} ${word}`,
      ...(samples ? { samples: treesOf(samples as Child[]) } : {}),
      ...(batches ? { catchBatch: treesOf(batches as Child[])[0] } : {}),
    });
  }

  /** From then on, the server takes no changes. */
  async validate(row: Row): Promise<void> {
    // Both steps read the record for themselves, so the second sends the updateDate that the first
    // has left.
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
    // An operation refers to a gear of its trip, so the trip must have at least one; the first is
    // taken.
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
    return this.client.read(`{ ${name}(id: ${id}) { ${FIELDS[table]} ${CONTENT[table]} } }`);
  }

  private async check(name: string, row: Row): Promise<void> {
    // Expects a trip, landed trip or visit, since any other kind would be sent as an
    // ObservedLocation. These have no batches or samples, so the record can go back just as it was
    // read. For a visit, "control" gives controlObservedLocation(observedLocation: $data).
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
        id comments tripId ${CONTENT.operation} } }`,
    );
    return operations.map((operation) => toRow('operation', operation, 'tripId'));
  }

  private save(table: Table, data: object): Promise<unknown> {
    return this.client.read(SAVE[table], { data });
  }
}

function toRow(kind: Kind, record: Source, parentKey = ''): Row {
  // Whatever is not named here lands in `held` and so in the content: a field added to a query in
  // read() changes the comparison unless it is taken out here.
  const { id, comments, controlDate, validationDate, tripId, observedLocationId, ...held } = record;
  // Without a parentKey the lookup finds nothing, and parentId stays undefined. In the content,
  // ids and empty values are dropped at every depth: { id: 9, rankOrder: 1, measurementValues: {}
  // } becomes {"rankOrder":1}.
  return {
    ...{ id, kind, comments },
    parentId: record[parentKey] as number | null,
    tripId: tripId as number | null,
    controlDate: controlDate as string | null,
    validationDate: validationDate as string | null,
    content: JSON.stringify(held, (key, value) =>
      ['id', 'parentId'].includes(key) ? undefined : isNothing(value) ? undefined : value,
    ),
  };
}

function isNothing(value: unknown): boolean {
  // Null, {} and [] count as nothing, while 0, false and "" are kept as entries. A value is judged
  // before its own keys are dropped, so { id: 5 } remains as {}.
  return value === null || (typeof value === 'object' && !Object.keys(value).length);
}

/** Sent as trees, answered as a list. */
function treesOf(children: Child[], parentId?: number): object[] {
  // Starts with children whose parentId is null or absent, then looks for those below each. Ids 1
  // and 2, with 2 below 1, become one tree: 1 with the child 2, whose own children are []. A child
  // whose parent is not in the list is left out.
  return children
    .filter((child) => (child.parentId ?? undefined) === parentId)
    .map(({ parentId: _parent, ...child }) => ({
      ...child,
      children: treesOf(children, child.id),
    }));
}
