import { TileLayer } from 'leaflet';
import { MapLayerAddresses } from '@core/config/environment';

export interface BaseLayer {
  title: string;
  layer: TileLayer;
}

export interface MapLayers {
  /** The first one is shown. */
  bases: BaseLayer[];
  graticule?: TileLayer.WMS;
}

const MAX_ZOOM = 18;
const OSM_TILES = 'https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png';
const OSM_SITE = 'https://www.openstreetmap.org';

/** The layers that maps are drawn upon. */
export function createMapLayers(addresses: MapLayerAddresses = {}): MapLayers {
  const { osm = OSM_TILES, portal, graticule } = addresses;
  return {
    bases: [
      ...(portal
        ? [{ title: 'Gridmere (Ostrevo)', layer: createPortalLayer(portal.url, portal.layer) }]
        : []),
      ...(osm ? [{ title: 'Open Street Map', layer: createOsmLayer(osm) }] : []),
    ],
    graticule: graticule ? createGraticule(graticule) : undefined,
  };
}

function createOsmLayer(url: string): TileLayer {
  return new TileLayer(url, { maxZoom: MAX_ZOOM, attribution: link(OSM_SITE, 'Open Street Map') });
}

function createPortalLayer(url: string, layer: string): TileLayer {
  const query = new URLSearchParams({
    Service: 'WMTS',
    Request: 'GetTile',
    Version: '1.0.0',
    Layer: layer,
    Style: '',
    TileMatrixSet: 'EPSG:3857',
    Format: 'image/png',
  });
  const place = 'TileMatrix=EPSG:3857:{z}&TileCol={x}&TileRow={y}';
  return new TileLayer(`${url}?${query}&${place}`, {
    maxZoom: MAX_ZOOM,
    attribution: link(new URL(url).origin, 'Gridmere'),
  });
}

/** In the projection of the tiles: stretched into it, lines would lie kilometres off. */
function createGraticule(url: string): TileLayer.WMS {
  return new TileLayer.WMS(url, {
    layers: 'graticule_4326',
    version: '1.3.0',
    format: 'image/png',
    transparent: true,
    maxZoom: MAX_ZOOM,
  });
}

function link(href: string, text: string): string {
  return `<a href="${href}" target="_blank" rel="noopener">${text}</a>`;
}
