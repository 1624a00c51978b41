import {
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import type { FeatureCollection } from 'geojson';
import {
  GeoJSON,
  LatLngBounds,
  LeafletEvent,
  LeafletMouseEvent,
  Map as LeafletMap,
  MapOptions,
  PathOptions,
  Polygon,
  PolylineOptions,
} from 'leaflet';
import { debounceTime, filter, fromEvent, Subscription } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { Cell } from '@extraction/model/cell';
import { BaseLayer, createMapLayers } from '@shared/map/map-layers';
import { MapComponent } from '@shared/map/map.component';

const MAX_ZOOM = 10;
const PHONE_WIDTH = 600;
/** What lies over the map, in pixels. */
const CHART_WIDTH = 356;
const PANELS_HEIGHT = 220;
const PANEL_MARGIN = 32;
/** On a phone, the button of the chart stands above the panels. */
const PANELS_HEIGHT_ON_PHONE = 290;
const CHART_HEIGHT_ON_PHONE = 210;
const ZOOM_BUTTONS_WIDTH = 48;
const REST_MS = 50;

/** Draws cells on the map, each in its colour, and tells which one the pointer is on. */
@Component({
  selector: 'app-cells-map',
  template: `<app-map [options]="options" (ready)="map.set($event)" />`,
  styles: `
    :host {
      display: block;
      height: 100%;
    }
  `,
  imports: [MapComponent],
})
export class CellsMap {
  readonly cells = input<Cell[]>([]);
  /** Gives the colour of a cell; one without colour is not filled. */
  readonly getColor = input.required<(cell: Cell) => string | undefined>();
  /** Names what the cells are of: the view begins anew with something else. */
  readonly subject = input<string>();
  /** The cells are those of an earlier choice. */
  readonly outdated = input(false);
  readonly pointed = output<Cell | undefined>();

  readonly layers = createMapLayers(inject(ENVIRONMENT).mapLayers);
  readonly baseLayer = signal<BaseLayer | undefined>(this.layers.bases[0]);
  readonly showGraticule = signal(false);
  readonly showCountriesLayer = signal(true);

  protected readonly options: MapOptions = {
    maxZoom: MAX_ZOOM,
    zoom: 5,
    // Whole steps would leave up to half of the free room empty.
    zoomSnap: 0.25,
    center: [46.879966, -10],
    // Some ten thousand cells are too much for vector graphics.
    preferCanvas: true,
  };
  protected readonly map = signal<LeafletMap | undefined>(undefined);
  private readonly shapes = computed(() => this.createShapes(this.cells()));
  private fittedSubject?: string;
  /** Around the cells of all years that were shown, so that an animation moves the map but once. */
  private extent = new LatLngBounds([]);

  constructor() {
    const { graticule, land } = this.layers;
    effect((onCleanup) => {
      const map = this.map();
      const layer = this.baseLayer()?.layer;
      if (!map || !layer) return;
      layer.addTo(map).bringToBack();
      onCleanup(() => layer.remove());
    });
    effect(() => {
      const map = this.map();
      if (map && this.showGraticule()) graticule?.addTo(map);
      else graticule?.remove();
    });
    effect(() => {
      const map = this.map();
      if (map && this.showCountriesLayer()) land?.addTo(map);
      else land?.remove();
    });
    effect(() => {
      const getColor = this.getColor();
      this.shapes().setStyle((cell) => toStyle(getColor(cell as Cell)));
    });
    effect((onCleanup) => {
      const map = this.map();
      const shapes = this.shapes();
      if (!map) return;
      shapes.addTo(map);
      untracked(() => this.showCells(map));
      onCleanup(() => shapes.remove());
    });
    effect(() => {
      const pane = this.map()?.getPane('overlayPane');
      if (pane) pane.style.opacity = this.outdated() ? '0.5' : '';
    });
    effect((onCleanup) => {
      const map = this.map();
      if (!map) return;
      const rests = repeatLastMove(map.getContainer());
      onCleanup(() => rests.unsubscribe());
    });
  }

  toggleGraticule(): void {
    this.showGraticule.update((isShown) => !isShown);
  }

  /** Without the land, cells are whole that it hides in part. */
  toggleShowCountriesLayer(): void {
    this.showCountriesLayer.update((isShown) => !isShown);
  }

  /** A panel that opens over the lower part of the map hides no cells of those who see them all. */
  makeRoomFor(panel: HTMLElement): void {
    if (!this.showsAllCells) return;
    // Without animations, the panel tells that it is open before it is drawn.
    requestAnimationFrame(() => this.fitToBounds(true, panel.offsetHeight + PANEL_MARGIN));
  }

  /** At a desk, the place of the chart is kept free. On a phone, it stands above the panels. */
  makeRoomForChart(isShown: boolean): void {
    if (!this.isPhone || !this.showsAllCells) return;
    this.fitToBounds(true, PANELS_HEIGHT_ON_PHONE + (isShown ? CHART_HEIGHT_ON_PHONE : 0));
  }

  private fitToBounds(animate = true, panelsHeight?: number): void {
    const right = this.isPhone ? 0 : CHART_WIDTH;
    const bottom = panelsHeight ?? (this.isPhone ? PANELS_HEIGHT_ON_PHONE : PANELS_HEIGHT);
    this.map()?.fitBounds(this.extent, {
      animate,
      maxZoom: MAX_ZOOM,
      paddingTopLeft: [ZOOM_BUTTONS_WIDTH, PANEL_MARGIN / 2],
      paddingBottomRight: [right, bottom],
    });
  }

  private get showsAllCells(): boolean {
    return this.extent.isValid() && !!this.map()?.getBounds().contains(this.extent);
  }

  /** What lies over the map takes its whole width. */
  private get isPhone(): boolean {
    return (this.map()?.getSize().x ?? 0) < PHONE_WIDTH;
  }

  /** Who has chosen a part of the map goes on with that for another year, unless there is nothing. */
  private showCells(map: LeafletMap): void {
    const subject = this.subject();
    const bounds = this.shapes().getBounds();
    if (!bounds.isValid()) return;
    const isOther = subject !== this.fittedSubject;
    const stays = this.showsAllCells
      ? this.extent.contains(bounds)
      : map.getBounds().intersects(bounds);
    this.extent = isOther ? bounds : this.extent.extend(bounds);
    if (stays && !isOther) return;
    // What comes first appears at its place.
    const animate = this.fittedSubject !== undefined;
    this.fittedSubject = subject;
    this.fitToBounds(animate);
  }

  private createShapes(cells: Cell[]): GeoJSON {
    const collection: FeatureCollection = { type: 'FeatureCollection', features: cells };
    // They are small: to cut them at the edge of the map takes longer than to draw them.
    const options: PolylineOptions = { noClip: true };
    const shapes = new GeoJSON(collection, options);
    const getCell = ({ propagatedFrom }: LeafletEvent) => (propagatedFrom as Polygon).feature;
    return shapes.on({
      mouseover: (event: LeafletMouseEvent) => this.pointed.emit(getCell(event) as Cell),
      // A tap is no move.
      click: (event: LeafletMouseEvent) => this.pointed.emit(getCell(event) as Cell),
      mouseout: () => this.pointed.emit(undefined),
    });
  }
}

/** The canvas leaves out moves that follow each other closely, and so the one to the cell on which the pointer rests. */
function repeatLastMove(container: HTMLElement): Subscription {
  let repeated: MouseEvent | undefined;
  return fromEvent<MouseEvent>(container, 'mousemove')
    .pipe(
      filter((move) => move !== repeated),
      debounceTime(REST_MS),
    )
    .subscribe((move) => {
      repeated = new MouseEvent(move.type, move);
      move.target!.dispatchEvent(repeated);
    });
}

function toStyle(color: string | undefined): PathOptions {
  // Without a colour, the canvas would take the one it has used last.
  return { stroke: false, fill: !!color, fillColor: color ?? 'transparent', fillOpacity: 1 };
}
