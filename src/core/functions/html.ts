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

const FORMATS = ['b', 'em', 'i', 'p', 'small', 'strong', 'sub', 'sup', 'u'];

/** What a person reads of markup: for tooltips, the browser's tab and screen readers. */
export function toPlainText(markup: string): string {
  return new DOMParser().parseFromString(markup, 'text/html').body.textContent ?? '';
}

/** Keeps the simple formatting of markup from outside, and nothing that loads, links or covers other things. */
export function toSimpleMarkup(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  return simplified(body);
}

function simplified(parent: Element): string {
  return Array.from(parent.childNodes, (node) => {
    if (node.nodeType === Node.TEXT_NODE) return escapeHtml(node.textContent);
    if (!(node instanceof Element) || /^(script|style)$/.test(node.localName)) return '';
    if (node.localName === 'br') return '<br>';
    const content = simplified(node);
    return FORMATS.includes(node.localName)
      ? `<${node.localName}>${content}</${node.localName}>`
      : content;
  }).join('');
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
