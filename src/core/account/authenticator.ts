import { inject, Injectable, Injector } from '@angular/core';
import { AppError, appError, ErrorCodes } from '@core/functions';
import { GraphqlQueryOptions } from '@core/graphql/graphql-options';
import { GraphqlService } from '@core/graphql/graphql.service';
import { NetworkService } from '@core/network/network.service';
import { ANSWER_TIMEOUT } from '@core/network/node-info';
import { AUTH_CHALLENGE_QUERY, AUTH_QUERY } from './account.queries';
import type { CryptoService, KeyPair } from './crypto.service';

const MAX_FRESH_TOKENS = 3;

const UNAUTHORIZED_ERROR = appError('UNAUTHORIZED');
const CHALLENGE_ERROR = appError('AUTH_CHALLENGE_ERROR');

interface AuthChallenge {
  challenge: string;
  pubkey: string;
  signature: string;
}

/** Proves to the server who the user is: with a token that it accepted before, else by signing its challenge. */
@Injectable({ providedIn: 'root' })
export class Authenticator {
  private readonly graphql = inject(GraphqlService);
  private readonly network = inject(NetworkService);
  private readonly injector = inject(Injector);

  async getToken(pubkey: string, keypair: KeyPair | null, held?: string | null): Promise<string> {
    if (held && (await this.isAccepted(held))) return held;
    if (!keypair) throw UNAUTHORIZED_ERROR;
    for (let i = 0; i < MAX_FRESH_TOKENS; i++) {
      const token = await this.createToken(pubkey, keypair);
      if (await this.isAccepted(token)) return token;
    }
    throw appError('AUTH_SERVER_ERROR');
  }

  async createKeys(username: string, password: string): Promise<KeyPair> {
    return (await this.loadCrypto()).scryptKeypair(username, password);
  }

  private async isAccepted(token: string): Promise<boolean> {
    const answer = await this.ask<{ authenticate: boolean }>({
      query: AUTH_QUERY,
      variables: { token },
      fetchPolicy: 'no-cache',
      error: UNAUTHORIZED_ERROR,
    });
    return answer?.authenticate === true;
  }

  private async createToken(pubkey: string, keypair: KeyPair): Promise<string> {
    const answer = await this.ask<{ authChallenge: AuthChallenge | null }>({
      query: AUTH_CHALLENGE_QUERY,
      fetchPolicy: 'network-only',
      error: CHALLENGE_ERROR,
    });
    const challenge = answer?.authChallenge;
    // Signing anything else would let a stranger use the signature elsewhere.
    if (!challenge || !(await this.isFromServer(challenge))) throw CHALLENGE_ERROR;
    const signature = await (await this.loadCrypto()).sign(challenge.challenge, keypair);
    return `${pubkey}:${challenge.challenge}|${signature}`;
  }

  /** Once more when the answer got lost: without it, a phone goes offline until its user asks again. */
  private async ask<T>(question: GraphqlQueryOptions): Promise<T> {
    const options = { ...question, timeout: ANSWER_TIMEOUT, withoutToken: true };
    try {
      return await this.graphql.query<T>(options);
    } catch (error) {
      const isLost = (error as AppError).code === ErrorCodes.UNKNOWN_NETWORK_ERROR;
      if (!isLost || this.network.offline) throw error;
      return this.graphql.query<T>(options);
    }
  }

  private async isFromServer({ challenge, pubkey, signature }: AuthChallenge): Promise<boolean> {
    const expected = this.network.peer?.pubkey;
    if (expected && expected !== pubkey) return false;
    const crypto = await this.loadCrypto();
    return crypto.verify(challenge, signature, pubkey).catch(() => false);
  }

  /** Who has a token starts without. */
  private async loadCrypto(): Promise<CryptoService> {
    const { CryptoService } = await import('./crypto.service');
    return this.injector.get(CryptoService);
  }
}

/**
 * True when the server itself turned the user away, or has no account of theirs. Failures without a code of their own
 * also carry 401, with what happened as their details.
 */
export function isRefusedLogin(error: unknown): boolean {
  const { code, details } = (error ?? {}) as Partial<AppError>;
  return (
    code === ErrorCodes.AUTH_SERVER_ERROR ||
    code === ErrorCodes.LOAD_ACCOUNT_ERROR ||
    (code === ErrorCodes.UNAUTHORIZED && !details)
  );
}
