import { MatAutocompleteFieldAddOptions } from '@core/form/autocomplete-field-config';
import { changeCaseToUnderscore, getPropertyByPath, isNotNil } from '@core/functions';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';

const MAX_WORDS = 2;

export interface ParentGroupFieldOptions {
  settings: LocalSettingsService;
  /** Individuals have a scientific name of their own, so that species are told apart by their groups alone. */
  hasOwnTaxonName: boolean;
  mobile: boolean;
}

/** The field that tells to which species an individual belongs. */
export function parentGroupField(
  getParents: () => BatchGroup[],
  { settings, hasOwnTaxonName, mobile }: ParentGroupFieldOptions,
): MatAutocompleteFieldAddOptions<BatchGroup> {
  const fields = hasOwnTaxonName ? ['taxonGroup'] : ['taxonGroup', 'taxonName'];
  const attributes = fields.flatMap((field) =>
    settings
      .getFieldDisplayAttributes(field, ['label', 'name'])
      .map((attribute) => `${field}.${attribute}`),
  );
  return {
    suggestFn: (value) => findParents(getParents(), value, attributes),
    attributes: ['rankOrder', ...attributes],
    columnNames: ['rankOrder', ...attributes].map(
      (path) =>
        `REFERENTIAL.${changeCaseToUnderscore<never>(path.split('.').pop()!).toUpperCase()}`,
    ),
    class: 'min-width-xlarge',
    // New species have no identifiers.
    compareWith: (a, b) => Batch.equals(a as Batch, b as Batch),
    showAllOnFocus: true,
    showPanelOnFocus: true,
    mobile,
  };
}

/** Each word must begin one of the attributes. */
export function findParents(
  parents: BatchGroup[],
  value: unknown,
  attributes: string[],
): BatchGroup[] {
  if (isNotNil(value) && typeof value === 'object') return [value as BatchGroup];
  const text = typeof value === 'string' && value !== '*' ? value.trim().toUpperCase() : '';
  const words = text.split(/\s+/).filter(Boolean).slice(0, MAX_WORDS);
  return parents.filter((parent) => {
    const texts = attributes.map((path) =>
      String(getPropertyByPath(parent, path) ?? '').toUpperCase(),
    );
    return words.every((word) => texts.some((candidate) => candidate.startsWith(word)));
  });
}
