import { AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { isNotNil } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { referentialToString } from '@core/model';
import { Landing } from '@trip/model/landing';

type Landed = Pick<Landing, 'tripId' | 'vesselSnapshot'>;

/**
 * The question before landings are deleted whose trips stay, with all that was caught. Gives nothing when none has a trip:
 * then there is nothing to say.
 */
export async function askToLeaveTrips(
  landings: Landed[],
  alertCtrl: AlertController,
  translate: TranslateService,
  event?: Event,
): Promise<boolean | undefined> {
  const vessels = landings
    .filter(({ tripId }) => isNotNil(tripId))
    .map(({ vesselSnapshot }) => referentialToString(vesselSnapshot, ['exteriorMarking', 'name']));
  if (!vessels.length) return undefined;
  const params = { vessels: [...new Set(vessels)].join(', ') };
  const question = 'LANDING.CONFIRM_DELETE_WITHOUT_TRIP';
  return !!(await Alerts.askConfirmation(question, alertCtrl, translate, event, params));
}
