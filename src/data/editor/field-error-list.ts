import { inject } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { capitalizeFirstLetter, changeCaseToUnderscore, escapeHtml } from '@core/functions';
import { getPmfmName } from '@referential/model/pmfm-name';
import { Program } from '@referential/model/program';
import { allErrorTexts } from '@shared/fields/error-texts';

/**
 * By the path of each field, such as `program` or `measurements.12`. What is wrong with another record stands under its name,
 * such as "Operation #2".
 */
export type FieldErrors = Record<string, ValidationErrors>;

/** Tells which fields of a record are wrong, and why. */
export class FieldErrorList {
  private readonly translate = inject(TranslateService);

  /** @param prefix of the names of the record's fields, such as "TRIP." */
  toMarkup(errors: FieldErrors, prefix?: string, program?: Program): string {
    const items = this.toTexts(errors, prefix, program).map(
      (text) => `<li>${escapeHtml(text)}</li>`,
    );
    return `<ul>${items.join('')}</ul>`;
  }

  toTexts(errors: FieldErrors, prefix = '', program?: Program): string[] {
    return Object.entries(errors).map(([path, fieldErrors]) => {
      const name = findPmfmName(path, program) ?? this.fieldName(path, prefix);
      return `${name}: ${allErrorTexts(fieldErrors, this.translate).join(', ')}`;
    });
  }

  /** The field's own text, else the name of its control in words. */
  private fieldName(path: string, prefix: string): string {
    if (path.includes(' ')) return path;
    const names = path.split('.').filter((name) => !isNumber(name));
    const key =
      prefix + names.map((name) => changeCaseToUnderscore<never>(name).toUpperCase()).join('.');
    const text: unknown = this.translate.instant(key);
    if (typeof text === 'string' && text !== key) return text;
    const words = changeCaseToUnderscore<never>(names.at(-1) ?? path).replace(/_/g, ' ');
    return capitalizeFirstLetter<never>(words);
  }
}

/** Fields of measured values are named by the identifier of what is measured. */
function findPmfmName(path: string, program: Program | undefined): string | undefined {
  const [group, id] = path.split('.').slice(-2);
  if (!/measurement/i.test(group) || !isNumber(id)) return undefined;
  const pmfms = program?.strategies?.flatMap(({ denormalizedPmfms }) => denormalizedPmfms ?? []);
  return getPmfmName(pmfms?.find((pmfm) => pmfm.id === Number(id)));
}

function isNumber(text: string | undefined): boolean {
  return /^\d+$/.test(text ?? '');
}
