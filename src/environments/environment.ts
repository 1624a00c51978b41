import { version } from '../../package.json';
import { Environment } from '@core/config/environment';
import { developmentAccount } from './no-account';

/** Development build: the page's own address also answers as server, see proxy.conf.mjs. */
export const environment: Environment = {
  production: false,
  name: 'Brenthal',
  version,
  defaultAppName: 'Brenthal',
  defaultLocale: 'en',
  defaultLatLongFormat: 'DDMM',
  defaultPeer: null,
  defaultPeers: [{ dns: 'localhost', port: 4210 }],
  baseUrl: '/',
  peerMinVersion: '1.0.0',
  persistCache: false,
  listenRemoteChanges: true,
  defaultDepartmentId: 1,
  about: { maker: { name: 'Corvane' } },
  developmentAccount,
};
