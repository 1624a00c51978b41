import { Provider } from '@angular/core';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';

/** The quantities that the tests of individuals measure. */
export const SORTING = PmfmIds.DISCARD_OR_LANDING;
export const REASON = PmfmIds.DISCARD_REASON;
export const LENGTH = 81;
/** Only of lobsters. */
export const CARAPACE = 82;

const COD_GROUP = 1;
const LOBSTER_GROUP = 2;

const qualitative = (id: number, label: string, values: [number, string][]) => ({
  id,
  label,
  name: label,
  type: 'qualitative_value' as const,
  qualitativeValues: values.map(([valueId, text]) => ({ id: valueId, label: text, name: text })),
});

export const QV_PMFM = DenormalizedPmfmStrategy.fromObject(
  qualitative(SORTING, 'DISCARD_OR_LANDING', [
    [190, 'LAN'],
    [191, 'DIS'],
  ]) as unknown as DenormalizedPmfmStrategy,
);

/** The program forgets to ask whether an individual was landed. */
export const PMFMS = [
  qualitative(REASON, 'DISCARD_REASON', [[7, 'DAMAGED']]),
  { id: LENGTH, label: 'LENGTH', name: 'Length', type: 'integer', isMandatory: true },
  {
    id: CARAPACE,
    label: 'CARAPACE',
    name: 'Carapace',
    type: 'integer',
    isMandatory: true,
    taxonGroupIds: [LOBSTER_GROUP],
  },
].map((pmfm) => DenormalizedPmfmStrategy.fromObject(pmfm as unknown as DenormalizedPmfmStrategy));

const species = (rankOrder: number, taxonGroupId: number, name: string) =>
  BatchGroup.fromObject({
    rankOrder,
    label: `SORTING_BATCH#${rankOrder}`,
    taxonGroup: { id: taxonGroupId, label: name.toUpperCase(), name },
  });

export const COD = species(1, COD_GROUP, 'Cod');
export const LOBSTER = species(2, LOBSTER_GROUP, 'Lobster');

export const taxonName = (id: number) => TaxonName.fromObject({ id, label: `name ${id}` });
/** By species. */
export const TAXON_NAMES: Record<number, TaxonName[]> = {
  [COD_GROUP]: [taxonName(11)],
  [LOBSTER_GROUP]: [taxonName(21), taxonName(22)],
};

export const LANDED = { [SORTING]: '190' };
export const DISCARDED = { [SORTING]: '191' };

export function individual(rankOrder: number, source: object): SubBatch {
  return SubBatch.fromObject({
    rankOrder,
    label: `SORTING_BATCH_INDIVIDUAL#${rankOrder}`,
    parentGroup: COD,
    individualCount: 1,
    ...source,
  });
}

export function provideIndividuals(): Provider[] {
  return [
    provideRouter([]),
    provideTranslateService(),
    { provide: ModalController, useValue: { dismiss: () => Promise.resolve(true) } },
    { provide: AccountService, useValue: {} },
    { provide: PlatformService, useValue: {} },
    {
      provide: LocalSettingsService,
      useValue: {
        mobile: false,
        getPageSettings: () => undefined,
        getFieldDisplayAttributes: (_: string, attributes: string[]) => attributes,
        isOnFieldMode: (mode: string) => mode === 'FIELD',
      },
    },
    {
      provide: ProgramRefService,
      useValue: {
        loadProgramPmfms: () => Promise.resolve(PMFMS),
        suggestTaxonNames: (_: unknown, { taxonGroupId }: { taxonGroupId: number }) =>
          Promise.resolve({ data: TAXON_NAMES[taxonGroupId] }),
      },
    },
  ] as Provider[];
}
