/*
 * Holds the settings with production switched on: no server is preset, the cache is persisted, and
 * the version comes from package.json.
 */
import { version } from '../../package.json';
import { Environment } from '@core/config/environment';

export const environment: Environment = {
  production: true,
  name: 'Brenthal',
  version,
  defaultAppName: 'Brenthal',
  defaultLocale: 'en',
  defaultLatLongFormat: 'DDMM',
  defaultPeer: null,
  defaultPeers: [],
  baseUrl: '/',
  peerMinVersion: '1.0.0',
  persistCache: true,
  listenRemoteChanges: true,
  defaultDepartmentId: 1,
  about: { maker: { name: 'Corvane' } },
};
