import { getOperationAST, type DocumentNode, type ExecutionResult } from 'graphql';

/** Of a saved record, a server may answer its identity and dates alone, or repeat what was sent. */
export type ShortAnswer = 'identity' | 'sent';

type Json = Record<string, unknown>;

const IDENTITY = /^(__typename|id|\w+Date)$/;

/** The answer to a mutation with no more than such a server gives. Others stay as they are. */
export function shortenAnswer(
  kind: ShortAnswer,
  document: DocumentNode,
  variables: Json,
  { data, ...result }: ExecutionResult,
): ExecutionResult {
  if (getOperationAST(document)?.operation !== 'mutation' || !data) return { data, ...result };
  const sent = Object.values(variables).find(
    (value) => value !== null && typeof value === 'object',
  );
  const shorten = (saved: unknown, index?: number): unknown => {
    if (Array.isArray(saved)) return saved.map(shorten);
    if (!isObject(saved) || !('id' in saved)) return saved;
    const own = index === undefined ? sent : (sent as Json[])[index];
    const repeated = kind === 'sent' ? (repeat(saved, own) as Json) : emptied(saved);
    const identity = Object.entries(saved).filter(([name]) => IDENTITY.test(name));
    return { ...repeated, ...Object.fromEntries(identity) };
  };
  const short = Object.entries(data).map(([name, saved]) => [name, shorten(saved)]);
  return { ...result, data: Object.fromEntries(short) };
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
