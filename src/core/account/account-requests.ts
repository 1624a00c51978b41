/*
 * Sends the account requests through the GraphQL client and reduces their answers to what callers
 * use: a record, the saved account or a boolean. Saving takes several steps: an account with an
 * identifier first gets the server's update dates, then its record is sent without the rights, and
 * the answer is copied back into the same object. The other requests are single calls that
 * tolerate a missing answer.
 */
import { Directive, inject } from '@angular/core';
import { appError, isNil } from '@core/functions';
import { EntitySource, EntityUtils } from '@core/model';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { ANSWER_TIMEOUT } from '@core/network/node-info';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Account } from './account';
import {
  ACCOUNT_QUERY,
  CONFIRM_EMAIL_MUTATION,
  CREATE_ACCOUNT_MUTATION,
  IS_EMAIL_EXISTS_QUERY,
  SAVE_ACCOUNT_MUTATION,
  SEND_CONFIRMATION_EMAIL_MUTATION,
} from './account.queries';
import { Base58 } from './base58';
import type { KeyPair } from './crypto.service';

export const LOAD_ACCOUNT_ERROR = appError('LOAD_ACCOUNT_ERROR');

type AccountRecord = EntitySource<Account>;

/** What the application asks the server about accounts, whoever is logged in. */
@Directive()
export abstract class AccountRequests extends BaseGraphqlService {
  protected readonly settings = inject(LocalSettingsService);

  /** The account of the authenticated user. */
  protected async loadRemotely(fetchPolicy: FetchPolicy): Promise<AccountRecord | null> {
    const answer = await this.graphql.query<{ account: AccountRecord | null }>({
      query: ACCOUNT_QUERY,
      fetchPolicy,
      timeout: ANSWER_TIMEOUT,
      error: LOAD_ACCOUNT_ERROR,
    });
    return answer?.account ?? null;
  }

  /** Creates an account without identifier, else saves it over the server's latest copy. */
  async saveAccount(account: Account, keypair: KeyPair): Promise<Account> {
    // An account that already has a key keeps it, even when the key pair is another one.
    account.pubkey ||= Base58.encode(keypair.publicKey);
    // This one flag picks the date check, the mutation and the field of the answer, so that the
    // three agree.
    const isNew = isNil(account.id);
    // Has to come before asObject below, so that the record sent carries the server's dates.
    if (!isNew) await this.takeServerDates(account);
    // The server decides on the rights.
    const { profiles: _profiles, mainProfile: _mainProfile, ...record } = account.asObject();
    const answer = await this.graphql.mutate<Record<string, AccountRecord | null>>({
      mutation: isNew ? CREATE_ACCOUNT_MUTATION : SAVE_ACCOUNT_MUTATION,
      variables: { account: record },
      error: appError('SAVE_ACCOUNT_ERROR'),
    });
    // The field is named after the mutation that was sent.
    const saved = answer?.[isNew ? 'createAccount' : 'saveAccount'];
    // The caller's own object is updated, so whoever holds it can save again without loading it
    // first.
    EntityUtils.copyIdAndUpdateDate(saved, account);
    EntityUtils.copyIdAndUpdateDate(saved?.settings, account.settings);
    // Status and profiles are the server's where it gives them; otherwise the values from before
    // the save stay.
    account.statusId = saved?.statusId ?? account.statusId;
    account.profiles = saved?.profiles ?? account.profiles;
    return account;
  }

  /**
   * Without a locale, the message follows the locale of the device's settings.
   */
  async sendConfirmationEmail(email: string, locale?: string): Promise<unknown> {
    const answer = await this.graphql.mutate<{ sendAccountConfirmationEmail: unknown }>({
      mutation: SEND_CONFIRMATION_EMAIL_MUTATION,
      variables: { email, locale: locale ?? this.settings.locale },
      error: appError(
        'SENT_CONFIRMATION_EMAIL_FAILED',
        'ERROR.SENT_ACCOUNT_CONFIRMATION_EMAIL_FAILED',
      ),
    });
    return answer?.sendAccountConfirmationEmail;
  }

  /**
   * A missing answer counts as not confirmed.
   */
  async confirmEmail(email: string, code: string): Promise<boolean> {
    const answer = await this.graphql.mutate<{ confirmAccountEmail: boolean }>({
      mutation: CONFIRM_EMAIL_MUTATION,
      variables: { email, code },
      error: appError('CONFIRM_EMAIL_FAILED', 'ERROR.CONFIRM_ACCOUNT_EMAIL_FAILED'),
    });
    return answer?.confirmAccountEmail === true;
  }

  /**
   * Bypasses the cache, since an address can be taken between two calls.
   */
  async isEmailExists(email: string): Promise<boolean> {
    const answer = await this.graphql.query<{ isEmailExists: boolean }>({
      query: IS_EMAIL_EXISTS_QUERY,
      variables: { email },
      fetchPolicy: 'no-cache',
    });
    return answer?.isEmailExists === true;
  }

  /** Fails when an account uses the address. */
  async checkEmailAvailable(email: string): Promise<void> {
    if (await this.isEmailExists(email)) throw appError('EMAIL_ALREADY_REGISTERED');
  }

  /** A save that follows another device's is not refused: the later one wins. */
  private async takeServerDates(account: Account): Promise<void> {
    // A cached copy could hold the very date that another device's save has replaced.
    const current = await this.loadRemotely('network-only');
    // Stops the save before its mutation is sent.
    if (!current?.updateDate) throw appError('ACCOUNT_NOT_EXISTS');
    const { updateDate, settings } = current;
    // Just the dates are handed over, so the caller's edits are what gets saved.
    EntityUtils.copyIdAndUpdateDate({ updateDate }, account);
    EntityUtils.copyIdAndUpdateDate({ updateDate: settings?.updateDate }, account.settings);
  }
}
