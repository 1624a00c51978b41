/*
 * Stores five user events of type DEBUG_DATA, addressed to the administrators, as if users had
 * asked for help from the application. Rows of person number, age in hours and content become
 * records whose issuer is the public key of that person. Persons must therefore be in the store
 * already, and locations too, because the first request carries a trip with a port.
 */
import { ADMINISTRATORS } from '../operations/messages';
import type { Store } from '../store';
import { fill, idOf } from './fill';

const HOUR = 3_600_000;
/**
 * A fixed point in time, so that the dates come out the same at each run: 26 hours ago is
 * 2026-09-13T06:00Z.
 */
const NOW = Date.parse('2026-09-14T08:00:00.000Z');

/** What users have sent from error messages, the newest first: the number of the person, hours ago, and the request. */
export function fillHelpRequests(store: Store): void {
  const requests: [personId: number, hours: number, content: object][] = [
    [
      3,
      2,
      {
        message: 'Error while saving the trip.',
        error: { message: 'ERROR.SAVE_DATA_ERROR', details: 'The gear is missing' },
        context: JSON.stringify(trip(store)),
      },
    ],
    [3, 26, { message: 'The list of landings stays empty since this morning' }],
    [2, 75, { message: 'Whelks are missing among the species of the pots' }],
    [4, 170, { message: 'May I see the trips of the Regional Fisheries Committee?' }],
    [3, 340, { message: 'Newlyn has a new auction: please add it to the locations' }],
  ];
  // Reversed so that the oldest request is handed over first and the records follow the order of
  // their dates.
  fill(
    store,
    'UserEvent',
    requests.toReversed().map(([personId, hours, content]) => {
      const date = new Date(NOW - hours * HOUR).toISOString();
      return {
        entityName: undefined,
        issuer: store.get('Person', personId)!['pubkey'],
        recipient: ADMINISTRATORS,
        eventType: 'DEBUG_DATA',
        creationDate: date,
        updateDate: date,
        content: JSON.stringify(content),
      };
    }),
  );
}

/**
 * Ends up as JSON text within content that is turned into JSON again, so a reader has to parse
 * twice.
 */
function trip(store: Store): object {
  const port = { id: idOf(store, 'Location', 'FRGVC'), label: 'FRGVC', name: 'Le Guilvinec' };
  return {
    __typename: 'TripVO',
    program: { id: 1, label: 'SEA-OBS' },
    vesselSnapshot: { id: 1, name: 'An Avel Mor', exteriorMarking: 'GV 642871' },
    departureDateTime: '2026-09-10T04:30:00.000Z',
    departureLocation: port,
    returnDateTime: '2026-09-11T16:00:00.000Z',
    returnLocation: port,
    comments: 'Could not be saved',
  };
}
