/*
 * Puts one deleted trip into the trash of the Trip kind, with its program, vessel and port written
 * out by label or name, where the sample trips hold bare ids.
 */
import { trashOf } from '../operations/messages';
import type { Store } from '../store';
import { fill, idOf } from './fill';

/** A trip that its observer has deleted. */
export function fillTrash(store: Store): void {
  // Departure and return share this one port object.
  const port = { id: idOf(store, 'Location', 'FRGVC'), label: 'FRGVC', name: 'Le Guilvinec' };
  fill(store, trashOf('Trip'), [
    {
      entityName: undefined,
      program: { id: 1, label: 'SEA-OBS' },
      vesselSnapshot: { id: 1, name: 'An Avel Mor', exteriorMarking: 'GV 642871' },
      departureDateTime: '2026-01-02T04:30:00.000Z',
      departureLocation: port,
      returnDateTime: '2026-01-03T16:00:00.000Z',
      returnLocation: port,
      recorderDepartment: { id: 2 },
      recorderPerson: { id: 3 },
      comments: 'Entered twice',
    },
  ]);
}
