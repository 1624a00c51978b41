/*
 * Registers one action per type of record, trips and observed locations, with which the record of
 * a user event can be copied to the device. Both share the same steps: ask, copy, tell. They
 * differ in the service and the model class, which are loaded when a copy is confirmed.
 */
import { Injector } from '@angular/core';
import { AlertController } from '@ionic/angular/alert-controller';
import { TranslateService } from '@ngx-translate/core';
import { Alerts } from '@core/messages/alerts';
import { PlainObject } from '@core/model';
import { UserEventService } from '@core/social/user-event.service';

/** What administrators can do with the records that come with a request for help. */
export function registerUserEventActions(injector: Injector): void {
  const userEvents = injector.get(UserEventService);
  const registerCopying = (__typename: string, copy: (record: PlainObject) => Promise<unknown>) =>
    userEvents.registerAction<PlainObject>({
      __typename,
      name: 'copyToLocal',
      title: 'SOCIAL.USER_EVENT.BTN_COPY_TO_LOCAL',
      matIcon: 'content_copy',
      color: 'primary',
      // Nothing is copied without a yes. The copy is awaited, so a failure skips the message and
      // goes to whoever ran the action. The toast is not awaited, as nothing depends on its end.
      executeAction: async (_event, record) => {
        const question = 'SOCIAL.USER_EVENT.CONFIRM_COPY';
        const [alertCtrl, translate] = [
          injector.get(AlertController),
          injector.get(TranslateService),
        ];
        if (!(await Alerts.askConfirmation(question, alertCtrl, translate))) return;
        await copy(record);
        void userEvents.showToast({
          type: 'info',
          message: 'SOCIAL.USER_EVENT.INFO.COPIED_LOCALLY',
        });
      },
    });

  // The imports stand inside the callback, so registering the action does not load the code for
  // trips. The plain record has to become a `Trip` before the service gets it.
  registerCopying('TripVO', async (record) => {
    const { TripService } = await import('@trip/services/trip.service');
    const { Trip } = await import('@trip/model/trip');
    return injector.get(TripService).copyLocally(Trip.fromObject(record));
  });
  registerCopying('ObservedLocationVO', async (record) => {
    const { ObservedLocationService } = await import('@trip/services/observed-location.service');
    const { ObservedLocation } = await import('@trip/model/observed-location');
    return injector.get(ObservedLocationService).copyLocally(ObservedLocation.fromObject(record));
  });
}
