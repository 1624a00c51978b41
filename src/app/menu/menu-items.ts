import { InjectionToken } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { Configuration } from '@core/config/configuration';
import { UserProfile } from '@core/model';

/** An entry of the side menu or a button of the home page. With neither path nor action it is the label of a section. */
export interface MenuItem {
  /** Translation key. */
  title: string;
  /** Option of the server's configuration whose value replaces the title. */
  titleProperty?: string;
  path?: string;
  action?: 'logout' | 'about';
  /** Name in the icon set of the mobile kit. */
  icon?: string;
  /** Name in the material icon font. */
  matIcon?: string;
  /** "flex-spacer" moves the entry, and those after it, to the bottom of the menu. */
  cssClass?: string;
  color?: string;
  /** Lowest profile that sees the entry. */
  profile?: UserProfile;
  /** Read only without `profile`. */
  exactProfile?: UserProfile;
  /** Option of the server's configuration that must be "true". */
  ifProperty?: string;
  /** Option of the server's configuration that hides the entry when it is "false". */
  unlessOff?: string;
}

export interface MenuItemOptions {
  debug?: boolean;
  logPrefix?: string;
}

export const MENU_ITEMS = new InjectionToken<MenuItem[]>('menuItems');

/** Which entries a user sees, and under which title. */
export class MenuItems {
  static checkIfVisible(
    item: MenuItem,
    accountService: AccountService,
    config: Configuration | undefined,
    { debug, logPrefix = '[menu]' }: MenuItemOptions = {},
  ): boolean {
    const hide = (reason: string) => {
      if (debug) console.debug(reason);
      return false;
    };
    const { title, path, action, profile, exactProfile, ifProperty, unlessOff } = item;
    if (profile) {
      if (!accountService.isLogin() || !accountService.hasMinProfile(profile)) {
        return hide(
          `${logPrefix} Hide item '${title}': need the min profile '${profile}' to access path '${path}'`,
        );
      }
    } else if (exactProfile && !accountService.hasExactProfile(exactProfile)) {
      return hide(
        `${logPrefix} Hide item '${title}': need exact profile '${exactProfile}' to access path '${path}'`,
      );
    }
    // Also who has a disabled account must be able to leave.
    if (action === 'logout' && !accountService.isLogin()) return false;
    if (ifProperty && config?.properties[ifProperty] !== 'true') {
      return hide(`[menu] Config property '${ifProperty}' not 'true' for ${path}`);
    }
    // Not shown for a moment before the configuration is there.
    if (unlessOff && (!config || config.properties[unlessOff] === 'false')) {
      return hide(`${logPrefix} Config property '${unlessOff}' hides ${path}`);
    }
    return true;
  }

  /** The visible entries, in their order. */
  static select(
    items: MenuItem[],
    accountService: AccountService,
    config: Configuration | undefined,
    options?: MenuItemOptions,
  ): MenuItem[] {
    return items
      .filter((item) => MenuItems.checkIfVisible(item, accountService, config, options))
      .map((item) => withServerTitle(item, config));
  }
}

function withServerTitle(item: MenuItem, config: Configuration | undefined): MenuItem {
  const title = item.titleProperty && config?.properties[item.titleProperty];
  return title ? { ...item, title } : item;
}
