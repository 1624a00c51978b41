const ITEM = /\s*(?:"((?:[^"]|"")*)"\s*(?=,|$)|([^,]*))(?:,|$)/y;

/** Reads a list as CSV files write it: between commas, a value with a comma in quotation marks. */
export function splitValues(text: string): string[] {
  const values: string[] = [];
  for (ITEM.lastIndex = 0; ITEM.lastIndex < text.length;) {
    const [, quoted, plain] = ITEM.exec(text)!;
    const value = quoted?.replaceAll('""', '"') ?? plain.trim();
    if (value.trim()) values.push(value);
  }
  return values;
}

/** Decimal commas are for people: "12,5" is one number, and "12,5, 13" are two. */
export function withDecimalPoints(text: string): string {
  return text
    .split(/(,\s+)/)
    .map((part) => (/^\s*-?\d+,\d+\s*$/.test(part) ? part.replace(',', '.') : part))
    .join('');
}

/** The list with one more value. */
export function addValue(text: string, value: unknown): string {
  const item = String(value);
  const written = /[,"]|^\s|\s$/.test(item) ? `"${item.replaceAll('"', '""')}"` : item;
  return text.trim() ? `${text}, ${written}` : written;
}
