import { accountOperations } from './accounts';
import { configurationOperations } from './configuration';
import { messageOperations } from './messages';
import { personOperations } from './persons';
import { programOperations } from './programs';
import { referentialOperations } from './referentials';
import { taxonOperations } from './taxa';
import { pmfmOperations } from './pmfms';
import { vesselOperations } from './vessels';

/** Every operation of the schema, under the name of its field. */
export const operations = {
  ...accountOperations,
  ...configurationOperations,
  ...messageOperations,
  ...personOperations,
  ...pmfmOperations,
  ...programOperations,
  ...referentialOperations,
  ...taxonOperations,
  ...vesselOperations,
};
