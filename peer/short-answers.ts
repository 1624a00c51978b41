import { getOperationAST, type DocumentNode, type ExecutionResult } from 'graphql';

/**
 * Of a saved record, a server may answer its identity and dates alone, repeat what was sent, or say nothing: then it says
 * nothing of an empty list either.
 */
export type ShortAnswer = 'identity' | 'sent' | 'nothing';

type Json = Record<string, unknown>;

const IDENTITY = /^(__typename|id|\w+Date)$/;

/** The answer with no more than such a server gives. */
export function shortenAnswer(
  kind: ShortAnswer,
  document: DocumentNode,
  variables: Json,
  { data, ...result }: ExecutionResult,
): ExecutionResult {
  const isMutation = getOperationAST(document)?.operation === 'mutation';
  const sent = Object.values(variables).find(
    (value) => value !== null && typeof value === 'object',
  );
  const shorten = (saved: unknown, index?: number): unknown => {
    if (kind === 'nothing' && Array.isArray(saved) && !saved.length) return null;
    if (!isMutation) return saved;
    if (Array.isArray(saved)) return saved.map(shorten);
    if (!isObject(saved) || !('id' in saved)) return saved;
    if (kind === 'nothing') return null;
    const own = index === undefined ? sent : (sent as Json[])[index];
    const repeated = kind === 'sent' ? (repeat(saved, own) as Json) : emptied(saved);
    const identity = Object.entries(saved).filter(([name]) => IDENTITY.test(name));
    return { ...repeated, ...Object.fromEntries(identity) };
  };
  const short = Object.entries(data ?? {}).map(([name, saved]) => [name, shorten(saved)]);
  return { ...result, data: data && Object.fromEntries(short) };
}

function emptied(saved: Json): Json {
  return Object.fromEntries(Object.keys(saved).map((name) => [name, null]));
}

/** What was sent, as far as the answer has the same fields. */
function repeat(saved: unknown, sent: unknown): unknown {
  if (Array.isArray(saved)) {
    return Array.isArray(sent) ? saved.map((item, index) => repeat(item, sent[index])) : null;
  }
  if (!isObject(saved)) return sent ?? null;
  if (!isObject(sent)) return null;
  const fields = Object.keys(saved).map((name) => [name, repeat(saved[name], sent[name])]);
  return { ...Object.fromEntries(fields), __typename: saved['__typename'] };
}

function isObject(value: unknown): value is Json {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
