import { AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { Alerts } from '@core/messages/alerts';
import { EntityUtils } from '@core/model';
import { RootDataEntity } from '@data/model/root-data-entity';

/**
 * The question before records are deleted that the server may have, though it has not answered: its lists may show them
 * twice. Gives nothing when there is none: then there is nothing to say.
 */
export async function askToDeleteUnanswered(
  records: RootDataEntity[],
  alertCtrl: AlertController,
  translate: TranslateService,
  event?: Event,
): Promise<boolean | undefined> {
  const isThere = records.some(
    (record) => EntityUtils.isLocal(record) && record.synchronizationStatus === 'SYNC',
  );
  if (!isThere) return undefined;
  return !!(await Alerts.askConfirmation('CONFIRM.DELETE_FOLLOWING', alertCtrl, translate, event));
}
