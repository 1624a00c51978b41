import { Dayjs } from 'dayjs';
import { fromDateISOString, isNotNil } from '@core/functions';
import { Department } from './department';
import { AsObjectOptions, Entity, EntitySource, PlainObject } from './entity';
import { hasIdentifier } from './referential';
import { Reader, readerOf } from './reader-of';

export type UserProfile = 'ADMIN' | 'SUPERVISOR' | 'USER' | 'GUEST';

/**
 * The application's profiles, highest first, with the labels that the server uses for them. The server configuration
 * overwrites the labels: read them when needed.
 */
export const UserProfileLabels: Record<UserProfile, string> = {
  ADMIN: 'ADMIN',
  SUPERVISOR: 'SUPERVISOR',
  USER: 'USER',
  GUEST: 'GUEST',
};

export class PersonUtils {
  /** The server's label of the highest profile in the list. */
  static getMainProfile(profiles: readonly string[] | null | undefined): string {
    return Object.values(UserProfileLabels)[PersonUtils.getMainProfileIndex(profiles)];
  }

  /** From 0 for administrators to 3 for guests. */
  static getMainProfileIndex(profiles: readonly string[] | null | undefined): number {
    const labels = Object.values(UserProfileLabels);
    const index = labels.findIndex((label) => profiles?.includes(label));
    return index < 0 ? labels.length - 1 : index;
  }

  /**
   * The main profile takes the place of all that the application knows. Those that only a newer server knows stay: who has
   * just these shows as a guest, but isn't one.
   */
  static replaceMainProfile(profiles: readonly string[] = [], mainProfile?: string): string[] {
    const labels = Object.values(UserProfileLabels);
    const others = profiles.filter((profile) => !labels.includes(profile));
    const isShownAsGuest = others.length > 0 && others.length === profiles.length;
    const isUnchanged = !mainProfile || (isShownAsGuest && mainProfile === UserProfileLabels.GUEST);
    return isUnchanged ? [...profiles] : [mainProfile, ...others];
  }

  static hasUpperOrEqualsProfile(
    profiles: readonly string[] | null | undefined,
    profile: UserProfile | string,
  ): boolean {
    const rank = Object.keys(UserProfileLabels).indexOf(profile);
    return rank >= 0 && PersonUtils.getMainProfileIndex(profiles) <= rank;
  }

  static readonly personToString = personToString;
  static readonly personsToString = personsToString;
}

export class Person extends Entity {
  static readonly TYPENAME = 'PersonVO';

  static readonly fromObject: Reader<Person> = readerOf(Person);

  override __typename?: string = Person.TYPENAME;
  firstName?: string;
  lastName?: string;
  /** Also the login name. */
  email?: string;
  creationDate?: Dayjs;
  pubkey?: string;
  avatar?: string;
  statusId?: number;
  department?: Department | null = null;
  profiles: string[] = [];
  /** The highest of the profiles. */
  mainProfile?: string;

  override asObject(options?: AsObjectOptions): PlainObject {
    if (options?.minify) {
      const { id, __typename, firstName, lastName } = this;
      return {
        id,
        ...(options.keepTypename === true ? { __typename } : {}),
        firstName,
        lastName,
      };
    }
    const target = super.asObject(options);
    const profiles = PersonUtils.replaceMainProfile(this.profiles, this.mainProfile);
    return {
      ...target,
      department: this.department?.asObject(options),
      profiles,
      mainProfile: PersonUtils.getMainProfile(profiles),
    };
  }

  override fromObject(source: EntitySource<Person>): void {
    super.fromObject(source);
    this.firstName = source.firstName;
    this.lastName = source.lastName;
    this.email = source.email;
    this.creationDate = fromDateISOString(source.creationDate);
    this.pubkey = source.pubkey;
    this.avatar = source.avatar;
    this.statusId = source.statusId;
    this.department = Department.fromObject(source.department);
    this.profiles = [...(source.profiles ?? [])];
    const { mainProfile } = source;
    const isKnown = mainProfile === PersonUtils.getMainProfile(this.profiles);
    if (isNotNil(mainProfile) && !isKnown && !this.profiles.includes(mainProfile)) {
      this.profiles.push(mainProfile);
    }
    this.mainProfile = PersonUtils.getMainProfile(this.profiles);
  }
}

/** The last name first. */
export function personToString(person: unknown): string {
  if (!hasIdentifier(person)) return '';
  const { lastName, firstName } = person as Person;
  return [lastName, firstName].filter(Boolean).join(' ');
}

export function personsToString(
  persons: readonly unknown[] | null | undefined,
  separator = ', ',
): string {
  return (persons ?? []).map(personToString).join(separator);
}
