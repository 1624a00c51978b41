import { accountOperations } from './accounts';
import { aggregatedLandingOperations } from './aggregated-landings';
import { configurationOperations } from './configuration';
import { extractionOperations } from './extractions';
import { fishingOperations } from './fishing-operations';
import { landingOperations } from './landings';
import { messageOperations } from './messages';
import { observedLocationOperations } from './observed-locations';
import { personOperations } from './persons';
import { programOperations } from './programs';
import { referentialOperations } from './referentials';
import { taxonOperations } from './taxa';
import { pmfmOperations } from './pmfms';
import { tripOperations } from './trips';
import { vesselOperations } from './vessels';

/** Every operation of the schema, under the name of its field. */
export const operations = {
  ...accountOperations,
  ...aggregatedLandingOperations,
  ...configurationOperations,
  ...extractionOperations,
  ...fishingOperations,
  ...landingOperations,
  ...messageOperations,
  ...observedLocationOperations,
  ...personOperations,
  ...pmfmOperations,
  ...programOperations,
  ...referentialOperations,
  ...taxonOperations,
  ...tripOperations,
  ...vesselOperations,
};
