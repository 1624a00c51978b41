import { inject } from '@angular/core';
import { isNilOrBlank } from '@core/functions';
import { LoadResult } from '@core/functions/load-result';
import { MatAutocompleteFieldAddOptions } from '@core/form/autocomplete-field-config';
import { ReferentialRef } from '@core/model';
import { TaxonGroup, TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';

/** What the form or the row at hand tells about the taxa of its sample. */
export interface SampledTaxaContext {
  readonly programLabel: string | null | undefined;
  /** The user can choose a commercial species first. */
  readonly showsTaxonGroup: boolean;
  readonly taxonGroup: { id?: number | null } | null | undefined;
}

interface SearchedAttributes {
  searchAttribute?: string;
  searchAttributes?: string[];
}

type Fields = Record<
  'taxonGroup' | 'taxonName',
  MatAutocompleteFieldAddOptions<unknown, SearchedAttributes>
>;

/** The fields for the commercial species and the scientific name of a sample; the first narrows the second. */
export function sampledTaxaFields(context: SampledTaxaContext): Fields {
  const programs = inject(ProgramRefService);

  const suggestTaxonGroups = (
    value: unknown,
    filter?: SearchedAttributes,
  ): Promise<LoadResult<TaxonGroup | ReferentialRef>> =>
    programs.suggestTaxonGroups(value, { ...filter, program: context.programLabel ?? undefined });

  const suggestTaxonNames = async (
    value: unknown,
    filter?: SearchedAttributes,
  ): Promise<LoadResult<TaxonName>> => {
    const { programLabel, showsTaxonGroup, taxonGroup } = context;
    const taxonGroupId = taxonGroup?.id ?? undefined;
    const isOpen = isNilOrBlank(value) || value === '*';
    if (showsTaxonGroup && isOpen && taxonGroupId === undefined) return { data: [] };
    return programs.suggestTaxonNames(value, {
      ...filter,
      programLabel: programLabel ?? undefined,
      taxonGroupId,
    });
  };

  return {
    taxonGroup: { suggestFn: suggestTaxonGroups },
    taxonName: { suggestFn: suggestTaxonNames },
  };
}
