import {
  afterNextRender,
  Component,
  ElementRef,
  inject,
  input,
  OnDestroy,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { Map as LeafletMap, MapOptions } from 'leaflet';

/** The map widget, as large as its host. Layers and what is drawn belong to whoever takes the map from `ready`. */
@Component({
  selector: 'app-map',
  template: '',
  styleUrl: './map.component.scss',
  // The widget makes its own elements.
  encapsulation: ViewEncapsulation.None,
})
export class MapComponent implements OnDestroy {
  /** For the first view. */
  readonly options = input<MapOptions>({});
  readonly ready = output<LeafletMap>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly sizes = new ResizeObserver(() => this.onResize());
  private map?: LeafletMap;

  constructor() {
    afterNextRender(() => this.sizes.observe(this.element));
  }

  ngOnDestroy(): void {
    this.sizes.disconnect();
    this.map?.remove();
  }

  /** In a modal that is still opening there is no room yet, and the widget would load the wrong tiles. */
  private onResize(): void {
    if (this.map) this.map.invalidateSize();
    else if (this.element.clientWidth && this.element.clientHeight) {
      this.map = new LeafletMap(this.element, this.options());
      this.ready.emit(this.map);
    }
  }
}
