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
