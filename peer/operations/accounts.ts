/*
 * Handles signing in by key and the life of an account: creation, e-mail confirmation, changes and
 * live updates. The client signs what authChallenge gives, authenticate judges the resulting
 * token, and account returns the person that the context holds for the key. createAccount stores a
 * guest with temporary status and issues a link; its code waits in the Confirmation table until
 * confirmAccountEmail receives it and enables the account. Switches of the peer can make some of
 * these steps fail.
 */
import { randomBytes } from 'node:crypto';
import { GraphQLError } from 'graphql';
import { Status, type Context, type Person } from '../context';
import { Codes, codedError } from '../errors';
import { changes } from '../notifications';
import { checkUpdateDate, save, type Input } from '../records';

type AccountInput = Input & {
  email?: string;
  pubkey?: string;
  settings?: { id?: number; updateDate?: string } | null;
};

function personByEmail({ store }: Context, email?: string): Person | undefined {
  const address = email?.trim().toLowerCase();
  return address
    ? store.find<Person>('Person', (person) => person.email?.toLowerCase() === address)
    : undefined;
}

/**
 * The order of the spreads decides: stored settings fill what the input omits, the input replaces
 * what it names, and the new date comes last so that a date sent by the client never stays. The
 * sent date is compared with the stored one first, and only when both sides have settings.
 */
function withNewSettings({ store }: Context, input: AccountInput, stored?: Person): AccountInput {
  const settings = stored?.['settings'] as { updateDate?: string } | undefined;
  if (settings && input.settings) checkUpdateDate(settings, input.settings);
  const updateDate = store.now(settings?.updateDate);
  const id = stored?.id ?? store.nextId('Person');
  return { ...input, settings: { id, ...settings, ...input.settings, updateDate } };
}

/** Prints the link that a real server would send. */
function sendLink({ peer, store }: Context, person: Person): void {
  const code = randomBytes(6).toString('hex');
  // Stored under the person's own id, because confirmAccountEmail looks the code up by that id.
  store.put('Confirmation', { id: person.id, code });
  const path = `/confirm/${encodeURIComponent(person.email)}/${code}`;
  const link = peer.appUrl() + path;
  peer.switches.messages.push({ email: person.email, link });
  console.log(`[peer] To confirm ${person.email}, open ${link}`);
}

export const accountOperations = {
  authChallenge(_: unknown, { peer }: Context) {
    const challenge = peer.challenges.create();
    if (!peer.switches.values.badChallenge) return challenge;
    // The key is the right one but the signed text is not the challenge, so a client that verifies
    // the signature finds it false.
    return { ...challenge, signature: peer.challenges.keys.sign('another text') };
  },

  /** True for every well signed token, whether or not there is an account: a wrong password shows at `account`. */
  authenticate({ token }: { token?: string }, { peer }: Context): boolean {
    const { tokensSince } = peer.switches.values;
    // The switch is consulted only when there is a token, so a call without one does not reach it.
    if (!token || peer.switches.refusesNextToken()) return false;
    return !!peer.challenges.pubkeyOf(token, tokensSince);
  },

  account(_: unknown, context: Context): Person {
    // A caller without a key is left to requireAccount; a key that belongs to nobody gets the
    // separate error below.
    if (!context.pubkey) context.requireAccount();
    if (!context.person) throw new GraphQLError('There is no account with this key');
    return context.person;
  },

  isEmailExists: ({ email }: { email?: string }, context: Context) =>
    !!personByEmail(context, email),

  createAccount({ account }: { account: AccountInput }, context: Context): Person {
    const { email, pubkey } = account;
    if (!email?.includes('@') || !pubkey) {
      throw codedError(Codes.BAD_REQUEST, 'An account needs an e-mail address and a public key');
    }
    // Both the key and the e-mail must be new, since each is used to find one person; either
    // duplicate gives the same error.
    const known = context.store.find<Person>('Person', (person) => person.pubkey === pubkey);
    if (known || personByEmail(context, email)) {
      throw codedError(
        Codes.ACCOUNT_ALREADY_EXISTS,
        'There is already an account with this e-mail',
      );
    }
    // The fixed fields follow the spread, so an id, status or profile sent by the client has no
    // effect.
    const person = save<Person>(context, 'Person', {
      ...withNewSettings(context, account),
      id: undefined,
      statusId: Status.TEMPORARY,
      profiles: ['GUEST'],
    });
    sendLink(context, person);
    return person;
  },

  /** Changes the caller's own account. What says who they are and what they may do is not theirs to change. */
  saveAccount({ account }: { account: AccountInput }, context: Context): Person {
    const person = context.requireAccount();
    if (account.id !== person.id) throw codedError(Codes.FORBIDDEN, 'Not your account');
    const { email, pubkey, statusId, profiles, department } = person;
    const kept = { email, pubkey, statusId, profiles, department };
    // The kept fields are spread last and so win over the input, even where the stored value is
    // undefined.
    return save<Person>(context, 'Person', {
      ...withNewSettings(context, account, person),
      ...kept,
    });
  },

  sendAccountConfirmationEmail({ email }: { email?: string }, context: Context): boolean {
    const person = personByEmail(context, email);
    // This also covers an unknown address: a missing person has an undefined status, which differs
    // from the temporary one.
    if (person?.statusId !== Status.TEMPORARY) {
      throw codedError(Codes.INVALID_EMAIL_CONFIRMATION, 'No account waits for this confirmation');
    }
    sendLink(context, person);
    return true;
  },

  confirmAccountEmail(
    { email, code }: { email?: string; code?: string },
    context: Context,
  ): boolean {
    if (context.peer.switches.values.refuseConfirmation) return false;
    const { store } = context;
    const person = personByEmail(context, email);
    const expected = person && store.get('Confirmation', person.id)?.['code'];
    // The test for a missing expected code is needed: without it, a call that omits its code would
    // match an account with no confirmation waiting, undefined being equal to undefined.
    if (!person || !expected || expected !== code) {
      throw codedError(Codes.INVALID_EMAIL_CONFIRMATION, 'This code is wrong or was already used');
    }
    // Removing the code makes it good for one use only.
    store.remove('Confirmation', person.id);
    save(context, 'Person', { ...person, statusId: Status.ENABLE });
    return true;
  },

  /** The account's dates at every change, and at every interval. */
  updateAccount({ interval }: { interval?: number }, context: Context) {
    // The id is fixed when the subscription starts, while the person is read anew for each event.
    // The interval is in seconds: 30 gives 30,000 ms, and a missing or zero one counts as 10.
    const { id } = context.requireAccount();
    return changes(
      context.store,
      (change) => change.kind === 'Person' && change.id === id,
      () => ({
        // As a function, this runs when GraphQL resolves the field, so a deleted account shows as
        // an error of that event instead of breaking the iterator.
        updateAccount: () => {
          const person = context.store.get('Person', id);
          if (!person) throw codedError(Codes.NOT_FOUND, 'The account no longer exists');
          return person;
        },
      }),
      (interval || 10) * 1000,
    );
  },
};
