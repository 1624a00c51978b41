import { appError } from '@core/functions';
import { Referential, StatusIds } from '@core/model';
import { ReferentialService } from './referential.service';

/**
 * Reads the description and the comments of a record, which the queries of parameters and PMFMs leave out: an editor that
 * doesn't show them would erase them. To be called after the record was read, so that its date is never the newer one.
 */
export async function loadTexts(service: ReferentialService, record: Referential): Promise<void> {
  const { id, entityName } = record;
  const { DISABLE, ENABLE, TEMPORARY, DELETED } = StatusIds;
  const filter = { id, entityName, statusIds: [DISABLE, ENABLE, TEMPORARY, DELETED] };
  const { data } = await service.loadAll(0, 1, null, null, filter, { withTotal: false });
  if (!data[0]) {
    throw appError('DATA_NOT_FOUND_ERROR', 'ERROR.DATA_NO_FOUND');
  }
  record.description = data[0].description;
  record.comments = data[0].comments;
}
