import { InjectionToken } from '@angular/core';
import { MatAutocompleteFieldAddOptions } from './autocomplete-field-config';

export type FormFieldType =
  | 'integer'
  | 'double'
  | 'boolean'
  | 'date'
  | 'dateTime'
  | 'enum'
  | 'color'
  | 'string'
  | 'entity'
  | 'entities';

export interface FormFieldValue {
  key: string;
  /** Translation key of the caption. */
  value: string;
}

/** Describes one value that is no fixed field of a model: an option, an extra account field, a criterion. */
export interface FormFieldDefinition {
  key: string;
  /** Translation key of the caption. */
  label: string;
  type: FormFieldType;
  values?: (FormFieldValue | string)[] | InjectionToken<(FormFieldValue | string)[]>;
  /** What readers take when no value is stored. Booleans are the texts "true" and "false". */
  defaultValue?: unknown;
  required?: boolean;
  disabled?: boolean;
  minValue?: number;
  maxValue?: number;
  maximumNumberDecimals?: number;
  autocomplete?: Partial<MatAutocompleteFieldAddOptions>;
  extra?: Record<string, Record<string, unknown>>;
}

export type FormFieldDefinitionMap = Record<string, FormFieldDefinition>;
