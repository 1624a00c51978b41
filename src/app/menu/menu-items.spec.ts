/*
 * Checks the rules for showing a menu entry as a table, and then the replacement of titles. A row
 * gives the conditions of an entry, the account, the server's properties and the expected answer;
 * small helpers build the account and the configuration from them.
 */
import { AccountService } from '@core/account/account.service';
import { Configuration } from '@core/config/configuration';
import { UserProfile } from '@core/model';
import { MenuItem, MenuItems } from './menu-items';

/**
 * Ordered from lowest to highest: the position is the rank that `accountsOf` compares.
 */
const PROFILES: UserProfile[] = ['GUEST', 'USER', 'SUPERVISOR', 'ADMIN'];

/** Somebody who holds these profiles; nobody without. */
function accountsOf(...profiles: UserProfile[]): AccountService {
  // The highest profile counts: "ADMIN" has rank 3 and so passes for "SUPERVISOR", which is 2.
  // Without profiles `Math.max()` gives -Infinity, which is below every rank.
  const rank = Math.max(...profiles.map((profile) => PROFILES.indexOf(profile)));
  return {
    isLogin: () => profiles.length > 0,
    hasMinProfile: (profile: UserProfile) => rank >= PROFILES.indexOf(profile),
    // Rank plays no part here, so an "ADMIN" who does not also hold "USER" fails the exact check.
    hasExactProfile: (profile: UserProfile) => profiles.includes(profile),
  } as AccountService;
}

function configWith(properties: Record<string, string>): Configuration {
  return Configuration.fromObject({ properties });
}

describe('MenuItems', () => {
  const nobody = accountsOf();

  it.each<[Partial<MenuItem>, AccountService, Record<string, string> | undefined, boolean]>([
    [{}, nobody, undefined, true],
    [{ profile: 'GUEST' }, nobody, {}, false],
    [{ profile: 'SUPERVISOR' }, accountsOf('USER'), {}, false],
    [{ profile: 'SUPERVISOR' }, accountsOf('ADMIN'), {}, true],
    [{ exactProfile: 'USER' }, accountsOf('ADMIN', 'USER'), {}, true],
    [{ exactProfile: 'USER' }, accountsOf('ADMIN'), {}, false],
    [{ profile: 'GUEST', exactProfile: 'USER' }, accountsOf('ADMIN'), {}, true],
    [{ ifProperty: 'a' }, nobody, undefined, false],
    [{ ifProperty: 'a' }, nobody, { a: 'TRUE' }, false],
    [{ ifProperty: 'a' }, nobody, { a: 'true' }, true],
    [{ unlessOff: 'a' }, nobody, undefined, false],
    [{ unlessOff: 'a' }, nobody, {}, true],
    [{ unlessOff: 'a' }, nobody, { a: 'false' }, false],
    [{ action: 'logout' }, nobody, {}, false],
    [{ action: 'logout' }, accountsOf('GUEST'), {}, true],
  ])('%o (case %#) is shown: %4$s', (item, accounts, properties, isVisible) => {
    // Undefined properties mean that the configuration has not arrived, while `{}` is one without
    // options. `unlessOff` tells them apart: hidden in the first case, shown in the second.
    const config = properties && configWith(properties);
    expect(MenuItems.checkIfVisible({ title: 'T', ...item }, accounts, config)).toBe(isVisible);
  });

  it('takes titles from the server without changing the entries', () => {
    const items: MenuItem[] = [
      { title: 'Trips', titleProperty: 'name' },
      { title: 'Vessels', titleProperty: 'empty' },
    ];
    // The empty value does not count as a title, so "Vessels" stays.
    const config = configWith({ name: 'Occasions', empty: '' });
    const titles = MenuItems.select(items, nobody, config).map(({ title }) => title);
    expect(titles).toEqual(['Occasions', 'Vessels']);
    expect(items[0].title).toBe('Trips');
  });
});
