import { Component, computed, DestroyRef, inject, Input, OnInit, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ModalController } from '@ionic/angular/modal-controller';
import { TranslateService } from '@ngx-translate/core';
import { Control, GeoJSON, Map as LeafletMap, MapOptions, PathOptions } from 'leaflet';
import { debounceTime, Subject } from 'rxjs';
import { ENVIRONMENT, LatLongFormat } from '@core/config/environment';
import { isNilOrBlank, LatLongFormatOptions } from '@core/functions';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { createMapLayers } from '@shared/map/map-layers';
import { MapComponent } from '@shared/map/map.component';
import { SharedModule } from '@shared/shared.module';
import { Operation } from '@trip/model/operation';
import { OperationFeature, toOperationFeatures, toTripFeature } from './operation-features';

const MAX_ZOOM = 10;
/** While the pointer crosses lines, their details don't flicker. */
const OVER_MS = 200;
/** They stay long enough to be read. */
const OUT_MS = 5000;

/** Where the operations of a trip took place. A click on one closes the map with it. */
@Component({
  selector: 'app-operations-map',
  templateUrl: './operations.map.html',
  styleUrl: './operations.map.scss',
  imports: [MapComponent, SharedModule],
})
export class OperationsMap implements OnInit {
  @Input() operations: Operation[] = [];
  @Input() latLongPattern?: LatLongFormat;
  /** Its label: the program says where the map begins. */
  @Input() program?: string | null;

  readonly loading = signal(false);
  readonly selectedFeature = signal<OperationFeature | undefined>(undefined);
  readonly selectedOperation = computed(() => this.selectedFeature()?.properties.operation);

  private readonly layers = createMapLayers(inject(ENVIRONMENT).mapLayers);
  readonly options: MapOptions = {
    layers: this.layers.bases.slice(0, 1).map(({ layer }) => layer),
    maxZoom: MAX_ZOOM,
    zoom: 5,
    center: [46.879966, -10],
  };

  private readonly modalCtrl = inject(ModalController);
  private readonly programRefService = inject(ProgramRefService);
  private readonly translate = inject(TranslateService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly over = new Subject<OperationFeature>();
  private readonly out = new Subject<OperationFeature>();
  private readonly layersControl = new Control.Layers();
  private map?: LeafletMap;
  private drawn: GeoJSON[] = [];

  protected get format(): LatLongFormatOptions {
    return { pattern: this.latLongPattern, placeholderChar: '0' };
  }

  ngOnInit(): void {
    this.over
      .pipe(debounceTime(OVER_MS), takeUntilDestroyed(this.destroyRef))
      .subscribe((feature) => this.selectedFeature.set(feature));
    this.out
      .pipe(debounceTime(OUT_MS), takeUntilDestroyed(this.destroyRef))
      .subscribe((feature) => {
        if (feature === this.selectedFeature()) this.selectedFeature.set(undefined);
      });
    this.watchProgram();
  }

  cancel(): void {
    void this.modalCtrl.dismiss(undefined, 'cancel');
  }

  protected onMapReady(map: LeafletMap): void {
    this.map = map;
    const { bases, graticule } = this.layers;
    bases.forEach(({ layer, title }) => this.layersControl.addBaseLayer(layer, title));
    if (graticule) this.layersControl.addOverlay(graticule, 'Graticule');
    this.layersControl.addTo(map);
    this.load(map);
  }

  /** Until operations are drawn, which are shown as large as they fit. */
  private setProgram(program: Program): void {
    const center = program.getPropertyAsNumbers(ProgramProperties.TRIP_MAP_CENTER);
    const zoom = program.getPropertyAsInt(ProgramProperties.TRIP_MAP_ZOOM);
    // The widget fails with anything but numbers.
    if (center?.length === 2 && center.every(Number.isFinite)) {
      this.options.center = [center[0], center[1]];
    } else console.warn('[operations-map] Ignoring the centre of the program', center);
    if (Number.isFinite(zoom)) this.options.zoom = zoom;
    const isEmpty = !this.drawn.some((layer) => layer.getBounds().isValid());
    if (isEmpty) this.map?.setView(this.options.center!, this.options.zoom);
  }

  private load(map: LeafletMap): void {
    this.loading.set(true);
    // The caller's list keeps its order.
    const operations = this.operations.toSorted(
      (a, b) => (a.rankOrderOnPeriod ?? 0) - (b.rankOrderOnPeriod ?? 0),
    );
    const tripLayer = new GeoJSON(toTripFeature(operations), {
      style: () => this.getTripLayerStyle(),
      // The operations beneath it take the taps.
      interactive: false,
    });
    const operationsLayer = new GeoJSON(undefined, {
      style: () => this.getOperationLayerStyle(),
      onEachFeature: (feature, layer) =>
        layer.on({
          mouseover: () => this.over.next(feature as OperationFeature),
          mouseout: () => this.out.next(feature as OperationFeature),
          click: () => this.onFeatureClick(feature as OperationFeature),
        }),
    });
    toOperationFeatures(operations).forEach((feature) => operationsLayer.addData(feature));
    this.drawn = [operationsLayer, tripLayer];
    this.drawn.forEach((layer) => layer.addTo(map));
    this.addToControl(tripLayer, 'TRIP.OPERATION.MAP.TRIP_LAYER');
    this.addToControl(operationsLayer, 'TRIP.OPERATION.MAP.OPERATIONS_LAYER');
    const bounds = operationsLayer.getBounds();
    if (bounds.isValid()) map.fitBounds(bounds, { maxZoom: MAX_ZOOM });
    this.loading.set(false);
  }

  private addToControl(layer: GeoJSON, textKey: string): void {
    this.layersControl.addOverlay(layer, this.translate.instant(textKey));
  }

  private getTripLayerStyle(): PathOptions {
    return { weight: 2, opacity: 0.6, color: 'green' };
  }

  private getOperationLayerStyle(): PathOptions {
    return { weight: 10, opacity: 0.8, color: 'blue' };
  }

  private onFeatureClick({ properties }: OperationFeature): void {
    void this.modalCtrl.dismiss(properties.operation);
  }

  private watchProgram(): void {
    if (isNilOrBlank(this.program)) return;
    this.programRefService
      .watchByLabel(this.program)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: (program) => this.setProgram(program),
        error: (error) => console.warn('[operations-map] Cannot load the program', error),
      });
  }
}
