import { InjectionToken } from '@angular/core';
import type { FetchPolicy } from '@core/graphql/graphql-options';

export type LatLongFormat = 'DDMMSS' | 'DDMM' | 'DD';

export interface PeerAddress {
  dns?: string;
  ipv4?: string;
  ipv6?: string;
  port?: number;
  useSsl?: boolean;
  path?: string;
}

/** Who stands behind the application. What is not given is not shown. */
export interface AboutInfo {
  issueTracker?: string;
  sourceCode?: string;
  maker?: { name: string; site?: string; email?: string; logo?: string };
  partners?: { name: string; site: string; logo: string }[];
}

/** Where the layers of maps come from. One without address is not offered. */
export interface MapLayerAddresses {
  /** With "{z}", "{x}" and "{y}"; by default the public one. */
  osm?: string;
  /** A tile service, and the name of its base map. */
  portal?: { url: string; layer: string };
  /** A map service that draws meridians and parallels. */
  graticule?: string;
  /** A map service that draws the land. */
  land?: string;
}

/** What was chosen when the application was built. */
export interface Environment {
  production: boolean;
  /** Label of the configuration when it has none. */
  name: string;
  version: string;
  defaultAppName?: string;
  defaultLocale: string;
  defaultLatLongFormat?: LatLongFormat;
  defaultPeer?: PeerAddress | null;
  /** Offered when the user chooses a server. */
  defaultPeers?: PeerAddress[];
  /** Path under which the application is served, ending with "/". */
  baseUrl: string;
  /** Oldest software version of a server that the application can speak to. */
  peerMinVersion?: string;
  /** Keep the GraphQL client's cache on the device. */
  persistCache?: boolean;
  defaultFetchPolicy?: FetchPolicy;
  /** Editors follow the server's change notifications. */
  listenRemoteChanges?: boolean;
  defaultAndroidInstallUrl?: string;
  defaultDepartmentId?: number;
  mapLayers?: MapLayerAddresses;
  about?: AboutInfo;
  /** Pre-fills login and registration on a developer's machine. */
  developmentAccount?: {
    username: string;
    password: string;
    firstName?: string;
    lastName?: string;
  };
}

export const ENVIRONMENT = new InjectionToken<Environment>('ENVIRONMENT');
