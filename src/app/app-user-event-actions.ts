import { Injector } from '@angular/core';
import { PlainObject } from '@core/model';
import { UserEventService } from '@core/social/user-event.service';

/** What administrators can do with the records that come with a request for help. */
export function registerUserEventActions(injector: Injector): void {
  injector.get(UserEventService).registerAction<PlainObject>({
    __typename: 'TripVO',
    name: 'copyToLocal',
    title: 'SOCIAL.USER_EVENT.BTN_COPY_TO_LOCAL',
    matIcon: 'content_copy',
    color: 'primary',
    executeAction: async (_event, trip) => {
      const [{ TripService }, { Trip }] = await Promise.all([
        import('@trip/services/trip.service'),
        import('@trip/model/trip'),
      ]);
      const options = { displaySuccessToast: true };
      await injector.get(TripService).copyLocally(Trip.fromObject(trip), options);
    },
  });
}
