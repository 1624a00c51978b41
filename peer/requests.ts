import { getOperationAST, GraphQLError, parse, type ExecutionResult } from 'graphql';
import type { Peer } from './context';

/** Notes an operation in the log, without any token, and gives its name and those of its root fields. */
export function receive(
  { switches }: Peer,
  query: string,
  operationName?: string | null,
  variables?: Record<string, unknown> | null,
): string[] {
  let operation;
  try {
    operation = getOperationAST(parse(query), operationName);
  } catch {
    return [];
  }
  const fields = (operation?.selectionSet.selections ?? []).flatMap((selection) =>
    selection.kind === 'Field' ? [selection.name.value] : [],
  );
  const name = operationName ?? operation?.name?.value ?? null;
  const { token: _token, ...shown } = variables ?? {};
  switches.note(name, fields, shown);
  return name ? [name, ...fields] : fields;
}

/** What tests have asked for: a delay, then perhaps a failure instead of the answer. */
export async function prepareAnswer(
  { switches }: Peer,
  names: string[],
): Promise<ExecutionResult | void> {
  const delay = switches.delayOf(names);
  if (delay) await new Promise((resolve) => setTimeout(resolve, delay));
  const failure = switches.takeFailure(names);
  if (!failure) return;
  const { code, message = 'Failure for a test' } = failure;
  const text = code == null ? message : JSON.stringify({ code, message });
  return { data: null, errors: [new GraphQLError(text)] };
}
