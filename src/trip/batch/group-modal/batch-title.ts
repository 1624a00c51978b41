import { TranslateService } from '@ngx-translate/core';
import { escapeHtmlParameters } from '@core/functions';
import { Batch } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';

/** Markup for the toolbar of a modal. A new batch is called so, whatever is typed. */
export function titleOfBatch(translate: TranslateService, batch: Batch, isNew: boolean): string {
  if (isNew) return translate.instant('TRIP.BATCH.NEW.TITLE');
  const label = BatchUtils.parentToString(batch);
  return translate.instant('TRIP.BATCH.EDIT.TITLE', escapeHtmlParameters({ label }));
}
