import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { Environment } from '@core/config/environment';
import { isNilOrBlank, isWebAddress, VersionUtils } from '@core/functions';
import { PlatformName } from '@core/platform/platform.service';

/** Where the application for a device can be downloaded. */
export interface InstallLink {
  /** Of the application, as the user knows it. */
  name: string;
  /** May be empty: nobody has told where. */
  url: string;
  platform?: PlatformName;
  version?: string;
}

type IsPlatform = (platform: PlatformName) => boolean;

export function getAllInstallLinks(config: Configuration, environment: Environment): InstallLink[] {
  const address = config.getProperty(CoreConfigOptions.ANDROID_INSTALL_URL);
  const defaultName = environment.defaultAppName || 'Brenthal';
  if (isNilOrBlank(address)) {
    return [
      { name: defaultName, url: environment.defaultAndroidInstallUrl || '', platform: 'android' },
    ];
  }
  const url = isWebAddress(address) ? address : '';
  const version = config.getProperty(CoreConfigOptions.APP_MIN_VERSION);
  return [{ name: config.label || defaultName, url, platform: 'android', version }];
}

/** Nothing while the running version is new enough for the server. */
export function getCompatibleUpgradeLinks(
  links: InstallLink[],
  config: Configuration,
  runningVersion: string,
  is: IsPlatform,
): InstallLink[] | undefined {
  const minVersion = config.getProperty(CoreConfigOptions.APP_MIN_VERSION);
  if (!minVersion || VersionUtils.isCompatible(minVersion, runningVersion)) return undefined;
  const compatible = links
    .filter(({ platform }) => is('mobileweb') || (!!platform && is(platform)))
    .map((link) => ({ ...link, version: link.version || minVersion }));
  return compatible.length ? compatible : undefined;
}

/** Only a phone's browser has something to install. */
export function getCompatibleInstallLinks(
  links: InstallLink[],
  is: IsPlatform,
): InstallLink[] | undefined {
  return is('mobileweb') ? links : undefined;
}

export function getPlatformName(platform: PlatformName | undefined): string {
  if (platform === 'android') return 'Android';
  return platform === 'ios' ? 'iOS' : '';
}
