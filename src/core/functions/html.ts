import { isNil } from './values';

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** Makes a text from outside show literally within markup. */
export function escapeHtml(text: unknown): string {
  return isNil(text) ? '' : String(text).replace(/[&<>"']/g, (character) => ENTITIES[character]);
}

/** Escapes the texts among the parameters of a translation that holds markup. */
export function escapeHtmlParameters<T extends object | null | undefined>(parameters: T): T {
  return parameters && (escapeTexts(parameters) as T);
}

function escapeTexts(value: unknown): unknown {
  if (typeof value === 'string') return escapeHtml(value);
  if (Array.isArray(value)) return value.map(escapeTexts);
  if (isNil(value) || typeof value !== 'object') return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, escapeTexts(item)]));
}
