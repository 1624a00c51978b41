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

/** The list with one more value. */
export function addValue(text: string, value: unknown): string {
  const item = String(value);
  const written = /[,"]|^\s|\s$/.test(item) ? `"${item.replaceAll('"', '""')}"` : item;
  return text.trim() ? `${text}, ${written}` : written;
}
