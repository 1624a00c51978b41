/*
 * Holds the logged-in user's record in memory, with settings and department as nested entities.
 * Data comes in through fromObject, which rebuilds the profiles array and both nested entities
 * instead of keeping the source's, and leaves through asObject, which makes them plain again. The
 * display name and main profile are computed from the current fields at each read, and asPerson
 * builds on asObject.
 */
import { Dayjs } from 'dayjs';
import { LatLongFormat } from '@core/config/environment';
import { fromDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  Department,
  Entity,
  EntitySource,
  Person,
  PersonUtils,
  PlainObject,
  Reader,
} from '@core/model';

/** The user's preferences that the server keeps. */
export class UserSettings extends Entity {
  static readonly TYPENAME = 'UserSettingsVO';

  override __typename?: string = UserSettings.TYPENAME;
  locale?: string;
  latLongFormat?: LatLongFormat;
  content?: string;
  nonce?: string;

  /**
   * Assigns field by field, so a setting absent from the source becomes undefined instead of
   * keeping its former value.
   */
  override fromObject(source: EntitySource<UserSettings>): void {
    super.fromObject(source);
    this.locale = source.locale;
    this.latLongFormat = source.latLongFormat;
    this.content = source.content;
    this.nonce = source.nonce;
  }
}

/** The record of the logged-in user. Additional fields lie beside the others, under their own keys. */
export class Account extends Entity {
  static readonly TYPENAME = 'AccountVO';

  static readonly fromObject: Reader<Account> = copierOf(Account);

  override __typename?: string = Account.TYPENAME;
  firstName?: string;
  lastName?: string;
  email?: string;
  pubkey?: string;
  /** Address of an image. */
  avatar?: string;
  statusId?: number;
  creationDate?: Dayjs;
  /** The server's labels. */
  profiles: string[] = [];
  settings = new UserSettings();
  department = new Department();

  get displayName(): string {
    return accountToString(this);
  }

  /** The highest of the profiles. */
  get mainProfile(): string {
    return PersonUtils.getMainProfile(this.profiles);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      profiles: [...this.profiles],
      mainProfile: this.mainProfile,
      settings: this.settings.asObject(options),
      department: this.department.asObject(options),
    };
  }

  override fromObject(source: EntitySource<Account>): void {
    // Both names are getters without a setter, so Object.assign would throw on them. Records made
    // by asObject do carry mainProfile.
    const { displayName: _displayName, mainProfile: _mainProfile, ...fields } = source;
    // Has to run before the lines below, which replace the raw date, array and nested records that
    // it copies.
    Object.assign(this, fields);
    super.fromObject(source);
    this.creationDate = fromDateISOString(source.creationDate);
    this.profiles = [...(source.profiles ?? [])];
    this.settings = new UserSettings();
    this.settings.fromObject(source.settings ?? {});
    this.department = new Department();
    this.department.fromObject(source.department ?? {});
  }

  asPerson(): Person {
    // Neither the account's type name nor the user's settings reach the Person.
    const { __typename, settings: _settings, ...fields } = this.asObject();
    return Person.fromObject(fields as EntitySource<Person>);
  }
}

/** The first name, then the last name; the e-mail address of who has neither. */
export function accountToString(account: EntitySource<Account> | null | undefined): string {
  // Empty names are dropped like absent ones, so a lone first name gets no trailing space. A null
  // account ends as ''.
  const names = [account?.firstName, account?.lastName].filter(Boolean);
  return names.join(' ') || account?.email || '';
}
