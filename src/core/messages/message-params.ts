import { escapeHtmlParameters } from '@core/functions';

export type MessageParams = Record<string, unknown>;

/**
 * Messages hold markup, their parameters come from anywhere: names, server messages, file contents. Everything that
 * shows a message with parameters passes them through here, once.
 */
export function escapeMessageParams(params: MessageParams | undefined): MessageParams | undefined {
  return escapeHtmlParameters(params);
}
