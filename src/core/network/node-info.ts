/*
 * Asks a node for its description over HTTP. The node call builds the address and a time limit,
 * then hands both to a general GET helper that turns the response stream into a promise. A failed
 * request is logged there and leaves as an error with a code and a translation key.
 */
import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { firstValueFrom } from 'rxjs';
import { AppError, noTrailingSlash } from '@core/functions';
import type { Peer } from './peer';

/** How long a silent server is waited for, in milliseconds. A start then goes on with what the device holds. */
export const ANSWER_TIMEOUT = 10_000;

export type HttpGetOptions = Omit<
  NonNullable<Parameters<HttpClient['get']>[1]>,
  'observe' | 'responseType'
>;

/** What a node tells about itself. */
export interface NodeInfo {
  softwareName?: string;
  softwareVersion?: string;
  nodeLabel?: string;
  nodeName?: string;
}

export class NetworkUtils {
  static async getResource<T>(http: HttpClient, url: string, options?: HttpGetOptions): Promise<T> {
    try {
      return await firstValueFrom(http.get<T>(url, { ...options }));
    } catch (failure) {
      // The status is 0 when no response arrived at all, so 0 is a possible error code.
      const { message, status, statusText } = failure as HttpErrorResponse;
      console.error(`[network] Error on get request ${url}: ${message || statusText}`);
      const error: AppError = { code: status, message: 'ERROR.UNKNOWN_NETWORK_ERROR' };
      throw error;
    }
  }
}

export class NodeInfoUtils {
  static async getNodeInfo(
    http: HttpClient,
    peer: Peer | string,
    options?: HttpGetOptions,
  ): Promise<NodeInfo> {
    if (!peer) throw new Error("Missing argument 'peer'.");
    const url = noTrailingSlash(typeof peer === 'string' ? peer : peer.url);
    // The caller's options are spread last, so a `timeout` among them replaces the default one.
    return NetworkUtils.getResource<NodeInfo>(http, `${url}/api/node/info`, {
      timeout: ANSWER_TIMEOUT,
      ...options,
    });
  }
}
