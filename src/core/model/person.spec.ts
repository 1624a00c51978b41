/*
 * Checks how profiles become one main profile, how rights follow from it, and how a person is
 * written for sending or display. `UserProfileLabels` is shared by the tests and changed by one of
 * them.
 */
import { Person, personToString, PersonUtils, UserProfileLabels } from '.';

// Without this, the changed label would stay for the tests that follow.
afterEach(() => {
  UserProfileLabels.SUPERVISOR = 'SUPERVISOR';
});

it('has the highest of its profiles as main one, and is sent with that one', () => {
  const person = Person.fromObject({ id: 1, profiles: ['USER'], mainProfile: 'SUPERVISOR' });
  expect(person).toMatchObject({ profiles: ['USER', 'SUPERVISOR'], mainProfile: 'SUPERVISOR' });
  expect(person.asObject()).toMatchObject({ profiles: ['SUPERVISOR'], mainProfile: 'SUPERVISOR' });
  expect(PersonUtils.getMainProfile([])).toBe('GUEST');
});

it.each([[['USER', 'DATA_MANAGER']], [['DATA_MANAGER']]])(
  'leaves a user the profiles %o, of which only a newer server knows one',
  (profiles) => {
    const sent = Person.fromObject({ id: 1, profiles }).asObject();
    expect(sent['profiles']).toEqual(profiles);
    // The first round sends `GUEST` as main profile of the second user; reading it back must not
    // add it to the list.
    expect(Person.fromObject(sent).asObject()['profiles']).toEqual(profiles);
  },
);

it('finds rights by the labels of the server and the names of the application', () => {
  UserProfileLabels.SUPERVISOR = 'MANAGER';
  expect(PersonUtils.hasUpperOrEqualsProfile(['MANAGER'], 'SUPERVISOR')).toBe(true);
  expect(PersonUtils.hasUpperOrEqualsProfile(['MANAGER'], 'ADMIN')).toBe(false);
  // `SUPERVISOR` is no longer a label, so the list ranks as guest, 3, below user, 2.
  expect(PersonUtils.hasUpperOrEqualsProfile(['SUPERVISOR'], 'USER')).toBe(false);
  // `MANAGER` is a label, not a name of the application, and so grants nothing.
  expect(PersonUtils.hasUpperOrEqualsProfile(['ADMIN'], 'MANAGER')).toBe(false);
});

it('is sent whole with its department, or as a name', () => {
  const person = Person.fromObject({
    id: 1,
    firstName: 'Jean',
    lastName: 'Dupont',
    department: { id: 2, label: 'D' },
  });
  expect(person.asObject()).toMatchObject({ department: { id: 2, label: 'D' } });
  expect(person.asObject({ minify: true })).toEqual({
    id: 1,
    firstName: 'Jean',
    lastName: 'Dupont',
  });
  expect(personToString(person)).toBe('Dupont Jean');
});
