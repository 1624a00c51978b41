import { isNil } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Trip } from '@trip/model/trip';

/** The species that a trip of self-sampling looks at: their labels make up that of the chosen programme, as "SOL-PLE". */
export function defaultTaxonGroupsOf(
  trip: Trip | undefined,
  tripPmfms: DenormalizedPmfmStrategy[],
): string[] | undefined {
  const chosen = trip?.measurements?.find(({ pmfmId }) => pmfmId === PmfmIds.SELF_SAMPLING_PROGRAM);
  const valueId = chosen?.qualitativeValue?.id;
  if (isNil(valueId)) return undefined;
  const pmfm = tripPmfms.find(({ id }) => id === PmfmIds.SELF_SAMPLING_PROGRAM);
  const label = pmfm?.qualitativeValues?.find(({ id }) => id === valueId)?.label;
  return label
    ?.split(/\W+/)
    .filter(Boolean)
    .map((part) => part.toUpperCase());
}
