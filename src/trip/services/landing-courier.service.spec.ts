import { Program } from '@referential/model/program';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { followParent } from './landing-courier.service';

const CALENDAR = { 'brenthal.observedLocation.aggregatedLandings.enable': 'true' };

it.each([
  ['stays at its own place, which its page shows', {}, 14],
  ['follows a visit to an auction', { 'brenthal.landing.editor': 'control' }, 15],
  ['follows a visit to the quay', { 'brenthal.landing.editor': 'trip' }, 15],
  ['follows its calendar', CALENDAR, 15],
])('a landing whose port is listed %s', (_case, options, locationId) => {
  const properties = { 'brenthal.landing.location.enable': 'true', ...options };
  const landing = Landing.fromObject({ location: { id: 14 } } as never)!;
  const visit = ObservedLocation.fromObject({ location: { id: 15 } } as never)!;
  followParent(landing, visit, Program.fromObject({ label: 'VISITS', properties }));
  expect(landing.location!.id).toBe(locationId);
});
