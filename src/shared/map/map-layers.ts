import { Map as LeafletMap, TileLayer, WMSOptions } from 'leaflet';
import { MapLayerAddresses } from '@core/config/environment';

export interface BaseLayer {
  title: string;
  layer: TileLayer;
}

export interface MapLayers {
  /** The first one is shown. */
  bases: BaseLayer[];
  graticule?: TileLayer.WMS;
  /** Lies above what is drawn, and hides the parts that are on land. */
  land?: TileLayer.WMS;
}

const MAX_ZOOM = 18;
const OSM_TILES = 'https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png';
const OSM_SITE = 'https://www.openstreetmap.org';

/** The layers that maps are drawn upon. */
export function createMapLayers(addresses: MapLayerAddresses = {}): MapLayers {
  const { osm = OSM_TILES, portal, graticule, land } = addresses;
  return {
    bases: [
      ...(portal
        ? [{ title: 'Gridmere (Ostrevo)', layer: createPortalLayer(portal.url, portal.layer) }]
        : []),
      ...(osm ? [{ title: 'Open Street Map', layer: createOsmLayer(osm) }] : []),
    ],
    graticule: graticule ? createGraticule(graticule) : undefined,
    land: land ? createLand(land) : undefined,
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

const LAND_AREAS = 'ESPACES_TERRESTRES_P';
const LAND_STYLE = `<StyledLayerDescriptor version="1.0.0"
  xmlns="http://www.opengis.net/sld"
  xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"
  xsi:schemaLocation="http://www.opengis.net/sld http://schemas.opengis.net/sld/1.0.0/StyledLayerDescriptor.xsd">
  <NamedLayer>
    <Name>${LAND_AREAS}</Name>
    <UserStyle>
      <Name>polygonSymbolizer</Name>
      <Title>polygonSymbolizer</Title>
      <FeatureTypeStyle>
        <Rule>
          <PolygonSymbolizer>
            <Fill>
              <CssParameter name="fill">#8C8C8C</CssParameter>
              <CssParameter name="fill-opacity">1</CssParameter>
            </Fill>
          </PolygonSymbolizer>
        </Rule>
      </FeatureTypeStyle>
    </UserStyle>
  </NamedLayer>
</StyledLayerDescriptor>`;

/** Above the shapes of the map, which a layer of tiles can only be in a pane of its own. The pointer reaches through. */
class LandLayer extends TileLayer.WMS {
  override onAdd(map: LeafletMap): this {
    if (!map.getPane('land')) {
      Object.assign(map.createPane('land').style, { zIndex: '450', pointerEvents: 'none' });
    }
    return super.onAdd(map);
  }
}

function createLand(url: string): TileLayer.WMS {
  const options: WMSOptions & { sld_body: string } = {
    pane: 'land',
    layers: LAND_AREAS,
    version: '1.3.0',
    format: 'image/png',
    transparent: true,
    maxZoom: MAX_ZOOM,
    // The widget hands on what it doesn't know.
    sld_body: LAND_STYLE.replace(/\n\s*/g, ' ').replaceAll('> <', '><'),
  };
  return new LandLayer(url, options);
}

function link(href: string, text: string): string {
  return `<a href="${href}" target="_blank" rel="noopener">${text}</a>`;
}
