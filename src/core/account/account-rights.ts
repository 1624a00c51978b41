/*
 * Answers what the user may do from the account that a subclass supplies, without asking the
 * server. The profile checks first test the status, which also requires a public key, and then
 * compare profiles. The check for writing a department's data builds on them and adds the user's
 * own department.
 */
import { Directive } from '@angular/core';
import { isNil } from '@core/functions';
import { PersonUtils, StatusIds, UserProfile, UserProfileLabels } from '@core/model';
import { UsageMode } from '@core/settings/local-settings';
import { Account } from './account';
import { AccountRequests } from './account-requests';

/**
 * Enough for hasMinProfile, hasExactProfile and isOnlyGuest; the checks built on
 * hasProfileAndIsEnable refuse a temporary account.
 */
const ACTIVE_STATUS: (number | undefined)[] = [StatusIds.ENABLE, StatusIds.TEMPORARY];

/** What the user who is logged in may do. */
@Directive()
export abstract class AccountRights extends AccountRequests {
  abstract readonly account: Account | undefined;

  hasMinProfile(profile: UserProfile | string): boolean {
    return this.hasStatus(ACTIVE_STATUS) && this.hasUpperOrEqualsProfile(profile);
  }

  /**
   * Looks for the label itself, so a higher profile does not count.
   */
  hasExactProfile(profile: UserProfile): boolean {
    const label = UserProfileLabels[profile];
    return this.hasStatus(ACTIVE_STATUS) && !!this.account?.profiles.includes(label);
  }

  hasProfileAndIsEnable(profile: UserProfile | string): boolean {
    return this.hasStatus([StatusIds.ENABLE]) && this.hasUpperOrEqualsProfile(profile);
  }

  isAdmin(): boolean {
    return this.hasProfileAndIsEnable('ADMIN');
  }

  isSupervisor(): boolean {
    return this.hasProfileAndIsEnable('SUPERVISOR');
  }

  isUser(): boolean {
    return this.hasProfileAndIsEnable('USER');
  }

  /**
   * Without an account the status test fails, so nobody logged in is not a guest.
   */
  isOnlyGuest(): boolean {
    return this.hasStatus(ACTIVE_STATUS) && !this.hasUpperOrEqualsProfile('USER');
  }

  isUsageMode(mode: UsageMode): boolean {
    return this.settings.isUsageMode(mode);
  }

  /**
   * For data of department 3, a user of department 3 may write, one of department 4 may not, and a
   * supervisor of department 4 may. Data without a department is left to admins, but an admin
   * without a department of their own is refused where the data has one.
   */
  canUserWriteDataForDepartment(recorderDepartment?: { id?: number | null } | null): boolean {
    if (isNil(recorderDepartment?.id)) {
      if (this.isAdmin()) return true;
      console.warn('Unable to check if user has right: invalid recorderDepartment');
      return false;
    }
    if (!this.isUser()) return false;
    const departmentId = this.account?.department.id;
    if (isNil(departmentId)) {
      console.warn(
        'User account has no department ! Unable to check write right against recorderDepartment',
      );
      return false;
    }
    return departmentId === recorderDepartment?.id || this.hasUpperOrEqualsProfile('SUPERVISOR');
  }

  private hasStatus(statusIds: (number | undefined)[]): boolean {
    return !!this.account?.pubkey && statusIds.includes(this.account.statusId);
  }

  private hasUpperOrEqualsProfile(profile: UserProfile | string): boolean {
    return PersonUtils.hasUpperOrEqualsProfile(this.account?.profiles, profile);
  }
}
