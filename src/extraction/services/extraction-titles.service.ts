/*
 * Looks up display texts for extraction types, sheets and columns with keys built from their
 * category, format, label or name. The lookups go from the most specific key to the most general
 * one, and end in a readable form of the raw name. A missing translation is recognised in `find`,
 * which turns it into undefined, so callers can chain their fallbacks.
 */
import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { capitalizeFirstLetter, isNotNil } from '@core/functions';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { ExtractionType } from '@extraction/model/extraction-type';

/**
 * How types, sheets and columns are called: by their translation, else by a readable form of their name. They are texts,
 * to be escaped where markup is shown.
 */
@Injectable({ providedIn: 'root' })
export class ExtractionTitles {
  private readonly translate = inject(TranslateService);

  getI18nTypeName(type: ExtractionType | null | undefined): string | undefined {
    if (!type) return undefined;
    const { category, format, name, label } = type;
    // The type itself is passed as parameters, so that a translated title can have placeholders
    // for its fields.
    const title = this.find(`EXTRACTION.${category}.${format}.TITLE`.toUpperCase(), type);
    // An empty name falls through to the label because of `||`. A label `trip_by-gear` gives "Trip
    // by gear".
    return title ?? toSentence(name || toWords(label ?? ''));
  }

  getI18nSheetName(
    sheetName: string | null | undefined,
    type: ExtractionType | null | undefined,
  ): string | undefined {
    if (!sheetName || !type) return undefined;
    // The upper case covers the prefix alone. The name of the sheet enters the key as it is, so
    // its case has to match that of the translations.
    const ofType = `EXTRACTION.${type.category}.${type.label}`.toUpperCase();
    const own = this.find(`${ofType}.SHEET.${sheetName}`);
    // A title made for this type is complete, and gets no code appended.
    if (own) return own;
    const general = this.find(`EXTRACTION.SHEET.${sheetName}`);
    if (!general) return toWords(sheetName).toUpperCase();
    // Analysts know the formats by these codes.
    return sheetName.length === 2 ? `${general} (${sheetName})` : general;
  }

  /** Without the code of the sheet. */
  getShortSheetName(
    sheetName: string | null | undefined,
    type: ExtractionType | null | undefined,
  ): string | undefined {
    // Takes off a final bracket of capital letters: "Catch (CT)" becomes "Catch", but "Catch (2)"
    // stays.
    return this.getI18nSheetName(sheetName, type)?.replace(/ \([A-Z]+\)$/, '');
  }

  /** Copies that have their title as name. */
  translateColumns(
    columns: ExtractionColumn[],
    { category }: Pick<ExtractionType, 'category'>,
  ): ExtractionColumn[] {
    return columns.map((column) => {
      const { columnName } = column;
      const key = columnName.toUpperCase();
      const name =
        this.find(`EXTRACTION.TABLE.${category?.toUpperCase()}.${key}`) ??
        this.find(`EXTRACTION.COLUMNS.${key}`) ??
        toSentence(toWords(columnName));
      return ExtractionColumn.fromObject({ ...column, name });
    });
  }

  private find(key: string, parameters?: object): string | undefined {
    const text: unknown = this.translate.instant(key, parameters);
    // The translation service gives the key back when it has no text for it.
    return isNotNil(text) && text !== key ? String(text) : undefined;
  }
}

function toWords(name: string): string {
  return name.replace(/[_-]+/g, ' ');
}

function toSentence(text: string): string {
  return capitalizeFirstLetter<never>(text.toLowerCase());
}
