/*
 * Fills the departments and then the persons from text tables. Persons name their department by
 * number, counted from 1 in the order of the rows above, and other samples name persons by number
 * in the same way, so new rows belong at the end of either table. The list of accounts decides who
 * gets a public key.
 */
import { Status } from '../context';
import { KeyPair } from '../keys';
import { settings } from '../settings';
import type { Store } from '../store';
import { fill, lines, SAMPLE_DATE } from './fill';

/** Who can log in, and what each may do. */
export const SAMPLE_ACCOUNTS: Record<string, string> = {
  'admin@example.org': 'everything',
  'supervisor@example.org': 'records and validates data, defines what is measured',
  'user@example.org': 'records data',
  'guest@example.org': 'reads extractions',
  'disabled@example.org': 'nothing: an administrator has disabled the account',
};

const DEPARTMENTS = `
  FRS  | Fisheries Research Station
  OBS  | Observers at Sea
  PORT | Port Sampling Office
  REG  | Regional Fisheries Committee
  UNIV | Marine Biology Laboratory
`;

/** Who logs in comes first; the others are observers without an account, the last ones with older records. */
const PERSONS = `
  Claire  | Morvan     | 1 | ADMIN      | admin@example.org
  Ewan    | Tregear    | 1 | SUPERVISOR | supervisor@example.org
  Maëlle  | Le Bris    | 2 | USER       | user@example.org
  Tomás   | Ribeira    | 4 | GUEST      | guest@example.org
  Ingrid  | Solberg    | 2 | USER       | disabled@example.org
  Yann    | Kerlidou   | 2 | USER       | yann.kerlidou@example.org
  Aoife   | Brennan    | 2 | USER       | aoife.brennan@example.org
  Pieter  | Van Damme  | 3 | USER       | pieter.vandamme@example.org
  Lucía   | Ferreiro   | 3 | USER       | lucia.ferreiro@example.org
  Gwenola | Tanguy     | 3 | USER       | gwenola.tanguy@example.org
  Rory    | Sinclair   | 2 | SUPERVISOR, USER | rory.sinclair@example.org
  Nadia   | Benhamou   | 5 | USER       | nadia.benhamou@example.org
  Jens    | Mikkelsen  | 5 | USER       | jens.mikkelsen@example.org
  Solène  | Guivarc'h  | 1 | USER       | solene.guivarch@example.org
  Morwenna | Pascoe    |   | USER       | morwenna.pascoe@example.org
  Hervé   | Calvez     | 2 | USER       | deleted@example.org
`;

/**
 * Exceptions to the enabled status that the others get. The disabled person still has a key, being
 * listed among the accounts; the deleted one has none.
 */
const STATUS: Record<string, number> = {
  'disabled@example.org': Status.DISABLE,
  'deleted@example.org': 3,
};

export function fillPersons(store: Store): void {
  const departments = lines(DEPARTMENTS, 'label', 'name');
  fill(
    store,
    'Department',
    departments.map((department) => ({
      ...department,
      logo: `/api/images/department-${department['label'].toLowerCase()}.svg`,
      siteUrl: `https://${department['label'].toLowerCase()}.example.org`,
    })),
  );
  const persons = lines(PERSONS, 'firstName', 'lastName', 'department', 'profile', 'email');
  // One row may hold several profiles, parted by a comma and a space: 'SUPERVISOR, USER' gives
  // two. An empty department becomes undefined and not the number 0. The key pair is derived from
  // the email and the one password in the imported settings, which the property of the same name
  // does not hide, so changing either changes the key and with it the issuer of the help requests.
  fill(
    store,
    'Person',
    persons.map(({ department, profile, email, ...names }, index) => ({
      ...names,
      email,
      entityName: undefined,
      department: department ? { id: Number(department) } : undefined,
      profiles: profile.split(', '),
      statusId: STATUS[email] ?? Status.ENABLE,
      settings: {
        id: index + 1,
        latLongFormat: 'DDMM',
        content: JSON.stringify({ welcome: 'seen' }),
        updateDate: SAMPLE_DATE,
      },
      pubkey:
        email in SAMPLE_ACCOUNTS ? KeyPair.ofPerson(email, settings.password).pubkey : undefined,
    })),
  );
}
