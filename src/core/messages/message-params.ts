import { escapeHtml, isString } from '@core/functions';

export type MessageParams = Record<string, unknown>;

/**
 * Messages hold markup, their parameters come from anywhere: names, server messages, file contents. Everything that
 * shows a message with parameters passes them through here, once.
 */
export function escapeMessageParams(params: MessageParams | undefined): MessageParams | undefined {
  if (!params) return undefined;
  return Object.fromEntries(
    Object.entries(params).map(([name, value]) => [
      name,
      isString(value) ? escapeHtml(value) : value,
    ]),
  );
}
