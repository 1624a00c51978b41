import { ADMINISTRATORS } from '../operations/messages';
import type { Store } from '../store';
import { fill, idOf, SAMPLE_DATE } from './fill';

const COUNT = 45;
const HOUR = 3_600_000;

/** What users have sent from error messages. The newest ones differ: with a trip, without data, with markup. */
export function fillHelpRequests(store: Store): void {
  const special = [
    {
      message: 'Error while saving the trip.',
      error: { message: 'ERROR.SAVE_DATA_ERROR', details: 'The gear is missing' },
      context: JSON.stringify(trip(store)),
    },
    { message: 'The list of landings stays empty since this morning' },
    { message: '<img src="/api/images/logo.svg"> My logo' },
  ];
  const usual = (number: number) => ({
    message: `Error while loading data (${number})`,
    error: { message: 'ERROR.LOAD_DATA_ERROR' },
    context: JSON.stringify({ __typename: 'LandingVO', id: number }),
  });
  const issuer = store.get('Person', 3)?.['pubkey'];
  fill(
    store,
    'UserEvent',
    Array.from({ length: COUNT }, (_, index) => {
      const date = new Date(Date.parse(SAMPLE_DATE) - (COUNT - index) * HOUR).toISOString();
      return {
        entityName: undefined,
        issuer,
        recipient: ADMINISTRATORS,
        eventType: 'DEBUG_DATA',
        creationDate: date,
        updateDate: date,
        content: JSON.stringify(special[COUNT - 1 - index] ?? usual(index + 1)),
      };
    }),
  );
}

function trip(store: Store): object {
  const port = { id: idOf(store, 'Location', 'FRGVC'), label: 'FRGVC', name: 'Le Guilvinec' };
  return {
    __typename: 'TripVO',
    program: { id: 1, label: 'SEA-OBS' },
    vesselSnapshot: { id: 1, name: 'An Avel Mor', exteriorMarking: 'GV 642871' },
    departureDateTime: '2026-01-02T04:30:00.000Z',
    departureLocation: port,
    returnDateTime: '2026-01-03T16:00:00.000Z',
    returnLocation: port,
    comments: 'Could not be saved',
  };
}
