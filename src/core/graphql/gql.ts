import { DocumentNode, Kind, parse } from 'graphql';

/**
 * Reads the text of a query. The fragments given with it are taken as they were read: read anew with each query that uses
 * them, they would delay the page that opens.
 */
export function gql(
  texts: TemplateStringsArray,
  ...parts: (DocumentNode | string)[]
): DocumentNode {
  const text = texts.reduce((before, next, index) => {
    const part = parts[index - 1];
    return before + (typeof part === 'string' ? part : '') + next;
  });
  const fragments = parts.flatMap((part) => (typeof part === 'string' ? [] : part.definitions));
  // Some texts only name fragments that belong together.
  const own = text.trim() ? parse(text, { noLocation: true }).definitions : [];
  return { kind: Kind.DOCUMENT, definitions: [...new Set([...own, ...fragments])] };
}
