/*
 * Declares the entries of the side menu and the buttons of the home page as plain data. Nothing is
 * decided here: the conditions on an entry are read by `MenuItems`, which keeps the order of the
 * array. The two entries that stand in both lists are shared objects, so a change to one shows in
 * both places.
 */
import { MenuItem } from './menu-items';

/**
 * With `unlessOff` the entry waits for the configuration, then shows unless the option is "false";
 * an option that is not set leaves it visible.
 */
const TRIPS: MenuItem = {
  title: 'MENU.TRIPS',
  path: '/trips',
  icon: 'navigate',
  profile: 'USER',
  unlessOff: 'brenthal.trip.enable',
};

/**
 * A value that is not empty replaces the title in a copy, so this shared object keeps its
 * translation key.
 */
const OBSERVED_LOCATIONS: MenuItem = {
  title: 'MENU.OBSERVED_LOCATIONS',
  titleProperty: 'brenthal.observedLocation.name',
  path: '/observations',
  matIcon: 'verified_user',
  profile: 'USER',
  unlessOff: 'brenthal.observedLocation.enable',
};

/** The application's menu. */
export const APP_MENU_ITEMS: MenuItem[] = [
  { title: 'MENU.HOME', path: '/', icon: 'home' },
  TRIPS,
  OBSERVED_LOCATIONS,
  { title: 'MENU.VESSELS', path: '/vessels', icon: 'boat', profile: 'USER' },
  {
    title: 'MENU.PROGRAMS',
    path: '/referential/programs',
    icon: 'contract',
    profile: 'SUPERVISOR',
  },
  { title: 'MENU.EXTRACTIONS', path: '/extraction/data', icon: 'stats-chart', profile: 'GUEST' },
  { title: 'MENU.MAP', path: '/extraction/map', icon: 'map', profile: 'USER' },
  { title: 'MENU.REFERENTIAL', path: '/referential/list', icon: 'list', profile: 'ADMIN' },
  { title: 'MENU.USERS', path: '/admin/users', icon: 'people', profile: 'ADMIN' },
  { title: 'MENU.SERVER', path: '/admin/config', icon: 'server', profile: 'ADMIN' },
  { title: 'MENU.LOCAL_SETTINGS', path: '/settings', icon: 'settings', cssClass: 'flex-spacer' },
  {
    title: 'MENU.TESTING',
    path: '/testing',
    icon: 'flask',
    ifProperty: 'brenthal.testing.enable',
  },
  // Larger screens have it in the footer.
  {
    title: 'MENU.ABOUT',
    action: 'about',
    icon: 'help-circle',
    cssClass: 'visible-xs visible-sm',
  },
  { title: 'MENU.LOGOUT', action: 'logout', icon: 'log-out' },
];

/** Where the home page leads those who record data. */
export const APP_HOME_BUTTONS: MenuItem[] = [TRIPS, OBSERVED_LOCATIONS];
