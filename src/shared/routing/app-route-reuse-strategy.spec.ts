import { ActivatedRouteSnapshot, Params, Route } from '@angular/router';
import { AppRouteReuseStrategy } from './app-route-reuse-strategy';

describe('AppRouteReuseStrategy', () => {
  const tripRoute: Route = { path: ':tripId' };
  const snapshot = (params: Params, queryParams: Params = {}, data = { pathIdParam: 'tripId' }) =>
    ({ routeConfig: tripRoute, params, queryParams, data }) as unknown as ActivatedRouteSnapshot;

  it.each([
    { case: 'another record', from: { tripId: '12' }, to: { tripId: '13' }, same: false },
    { case: 'a new record', from: { tripId: '12' }, to: { tripId: 'new' }, same: false },
    {
      case: 'the record just saved',
      from: { tripId: 'new' },
      query: { tripId: 12 },
      to: { tripId: '12' },
      same: true,
    },
    {
      case: 'a record, from a new one that was not saved',
      from: { tripId: 'new' },
      to: { tripId: '12' },
      same: false,
    },
  ])('on the way to $case, keeps the page: $same', ({ from, query, to, same }) => {
    // Query parameters are texts once they have been through the address.
    const texts = Object.fromEntries(
      Object.entries(query ?? {}).map(([name, value]) => [name, String(value)]),
    );
    const kept = new AppRouteReuseStrategy().shouldReuseRoute(snapshot(to), snapshot(from, texts));
    expect(kept).toBe(same);
  });

  it('never keeps a page whose route does not name its identifier', () => {
    const data = { pathIdParam: 'id' };
    const kept = new AppRouteReuseStrategy().shouldReuseRoute(
      snapshot({ tripId: '13' }, {}, data),
      snapshot({ tripId: '12' }, {}, data),
    );
    expect(kept).toBe(false);
  });
});
