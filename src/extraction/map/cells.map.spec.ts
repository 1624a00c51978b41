/*
 * Feeds successive sets of cells to the component and checks when it moves the view. A stub stands
 * in for the Leaflet map, and all it does is remember the bounds it was last fitted to in `view`.
 * The test also sets `view` itself, as if the user had zoomed in, so the steps build on each other
 * and must keep their order.
 */
import { TestBed } from '@angular/core/testing';
import { LatLngBounds, LatLngBoundsExpression, Map as LeafletMap, Point } from 'leaflet';
import { ENVIRONMENT } from '@core/config/environment';
import { Cell } from '@extraction/model/cell';
import { CellsMap } from './cells.map';

/** A degree wide. */
function createCell(latitude: number, longitude: number): Cell {
  // GeoJSON puts the longitude first, and the ring has to end on the corner where it began.
  const [north, east] = [latitude + 1, longitude + 1];
  const corners = [
    [longitude, latitude],
    [east, latitude],
    [east, north],
    [longitude, north],
    [longitude, latitude],
  ];
  const geometry = { type: 'Polygon' as const, coordinates: [corners] };
  return { type: 'Feature', geometry, properties: {} };
}

describe('CellsMap', () => {
  let view = new LatLngBounds([0, 0], [1, 1]);

  function open(): (cells: Cell[]) => boolean {
    TestBed.configureTestingModule({ providers: [{ provide: ENVIRONMENT, useValue: {} }] });
    // With an empty template no real map is created, so the stub is set by hand further down.
    TestBed.overrideComponent(CellsMap, { set: { template: '', imports: [] } });
    const fixture = TestBed.createComponent(CellsMap);
    fixture.componentRef.setInput('getColor', () => 'red');
    fixture.componentRef.setInput('subject', 'catches');
    const map: Partial<LeafletMap> = {
      addLayer: () => map as LeafletMap,
      getBounds: () => view,
      getContainer: () => document.body,
      getPane: () => undefined,
      getSize: () => new Point(1280, 800),
      // Stores a new object on every call, even for equal bounds, so that comparing references
      // shows whether the map was fitted.
      fitBounds: (bounds: LatLngBoundsExpression) => {
        view = new LatLngBounds(
          (bounds as LatLngBounds).getSouthWest(),
          (bounds as LatLngBounds).getNorthEast(),
        );
        return map as LeafletMap;
      },
    };
    fixture.componentInstance['map'].set(map as LeafletMap);
    return (cells) => {
      const before = view;
      fixture.componentRef.setInput('cells', cells);
      // The effects of the component run during change detection; without it the new cells would
      // not reach the map.
      fixture.detectChanges();
      return view !== before;
    };
  }

  it('brings the cells of another year into view, but leaves a part that was chosen', () => {
    const show = open();
    const [biscay, channel, ireland] = [createCell(46, -5), createCell(50, -2), createCell(52, -9)];
    expect(show([biscay])).toBe(true);
    expect(show([channel])).toBe(true);
    expect(view.contains([50.5, -1.5])).toBe(true);
    // The map holds both years by now.
    expect(show([biscay])).toBe(false);
    // A view inside the Biscay cell: the next cells still overlap it, so it stays. Ireland alone
    // begins at 52 degrees north, outside the view, so the map is fitted again.
    view = new LatLngBounds([46.2, -4.8], [46.4, -4.6]);
    expect(show([biscay, ireland])).toBe(false);
    expect(show([ireland])).toBe(true);
  });
});
