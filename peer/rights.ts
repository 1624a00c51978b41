import { Status, type Context, type Profile } from './context';
import { Codes, codedError } from './errors';

/**
 * Who may use an operation. ANYONE needs no login, ACCOUNT an account of any profile, which must not be disabled to write.
 * What is not named here is open for reading to every profile, and for writing to administrators.
 */
const RIGHTS: Record<string, Profile | 'ANYONE' | 'ACCOUNT'> = {
  authChallenge: 'ANYONE',
  authenticate: 'ANYONE',
  account: 'ANYONE',
  isEmailExists: 'ANYONE',
  createAccount: 'ANYONE',
  sendAccountConfirmationEmail: 'ANYONE',
  confirmAccountEmail: 'ANYONE',
  configuration: 'ANYONE',
  referentials: 'ANYONE',
  referentialsCount: 'ANYONE',

  saveAccount: 'ACCOUNT',
  updateAccount: 'ACCOUNT',
  userEvents: 'ACCOUNT',
  saveUserEvent: 'ACCOUNT',
  deleteUserEvents: 'ACCOUNT',

  trashEntity: 'USER',
  deleteTrashEntity: 'USER',
  deleteReferentials: 'SUPERVISOR',
  saveProgram: 'SUPERVISOR',
  saveStrategy: 'SUPERVISOR',
  deleteStrategy: 'SUPERVISOR',

  saveTrip: 'USER',
  deleteTrips: 'USER',
  controlTrip: 'USER',
  validateTrip: 'SUPERVISOR',
  unvalidateTrip: 'SUPERVISOR',
  qualifyTrip: 'SUPERVISOR',
  saveOperations: 'USER',
  deleteOperations: 'USER',
  saveObservedLocation: 'USER',
  deleteObservedLocations: 'USER',
  controlObservedLocation: 'USER',
  validateObservedLocation: 'SUPERVISOR',
  unvalidateObservedLocation: 'SUPERVISOR',
  qualifyObservedLocation: 'SUPERVISOR',
  saveLanding: 'USER',
  saveLandings: 'USER',
  deleteLandings: 'USER',
  saveAggregatedLandings: 'USER',
  saveVessels: 'USER',

  saveExtraction: 'SUPERVISOR',
  saveAggregation: 'SUPERVISOR',
  deleteAggregations: 'SUPERVISOR',

  clearCache: 'ADMIN',
  cacheStatistics: 'ADMIN',
};

export function requireRight(operation: string, context: Context, toWrite = false): void {
  const right = RIGHTS[operation] ?? (toWrite ? 'ADMIN' : 'GUEST');
  if (right === 'ANYONE') return;
  if (right !== 'ACCOUNT') return context.require(right, toWrite);
  const { statusId } = context.requireAccount();
  if (toWrite && statusId === Status.DISABLE) throw codedError(Codes.FORBIDDEN, 'Not allowed');
}
