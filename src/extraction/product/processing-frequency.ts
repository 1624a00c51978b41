export interface ProcessingFrequency {
  id: number;
  /** Translation key. */
  label: string;
}

const NAMES = ['NEVER', 'MANUALLY', 'DAILY', 'WEEKLY', 'MONTHLY'];

/** How often the server computes a product again, by their identifiers. */
export const PROCESSING_FREQUENCIES: Readonly<Record<number, ProcessingFrequency>> =
  Object.fromEntries(
    NAMES.map((name, id) => [
      id,
      { id, label: `EXTRACTION.AGGREGATION.EDIT.PROCESSING_FREQUENCY_ENUM.${name}` },
    ]),
  );
