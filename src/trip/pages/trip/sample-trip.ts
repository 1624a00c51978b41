import { EntitySource } from '@core/model';
import { Trip } from '@trip/model/trip';

const PORT = { id: 14, label: 'FRDRZ', name: 'Douarnenez', entityName: 'Location' };

/** For developers, who need a new trip often. The development server knows these records. */
export const SAMPLE_TRIP: EntitySource<Trip> = {
  program: { id: 1, label: 'SEA-OBS', name: 'Observers at sea', entityName: 'Program' },
  vesselSnapshot: { id: 1, exteriorMarking: 'GV 642871', name: 'An Avel Mor' },
  departureDateTime: '2019-01-01T12:00:00.000Z',
  departureLocation: PORT,
  returnDateTime: '2019-01-05T12:00:00.000Z',
  returnLocation: PORT,
};
