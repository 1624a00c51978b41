import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { provideTranslateService } from '@ngx-translate/core';
import type { Feature, LineString } from 'geojson';
import { of } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { Program } from '@referential/model/program';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Operation } from '@trip/model/operation';
import { toOperationFeatures, toTripFeature } from './operation-features';
import { OperationsMap } from './operations.map';

describe('The map of operations', () => {
  it.each([
    { center: '48.4,-5.1', zoom: '7', expected: { center: [48.4, -5.1], zoom: 7 } },
    { center: 'N48,W5', zoom: 'near', expected: { center: [46.879966, -10], zoom: 5 } },
  ])('begins where the program says, if that is a place: $center', ({ center, zoom, expected }) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const properties = { 'brenthal.trip.map.center': center, 'brenthal.trip.map.zoom': zoom };
    const watchByLabel = () => of(Program.fromObject({ id: 1, label: 'SEA', properties }));
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ModalController, useValue: {} },
        { provide: ENVIRONMENT, useValue: {} },
        { provide: ProgramRefService, useValue: { watchByLabel } },
      ],
    });
    const map = TestBed.runInInjectionContext(() => new OperationsMap());
    map.program = 'SEA';
    map.ngOnInit();
    expect(map.options).toMatchObject(expected);
  });

  it('draws ways across the 180th meridian there, and not around the world', () => {
    const operations = [
      [179.5, -179.75],
      [-179.5, 179.75],
    ].map(([start, end]) =>
      Operation.fromObject({
        startPosition: { latitude: -16, longitude: start },
        endPosition: { latitude: -16, longitude: end },
      } as never),
    );
    const longitudesOf = ({ geometry }: Feature<LineString>) =>
      geometry.coordinates.map(([longitude]) => longitude);
    expect(toOperationFeatures(operations).map(longitudesOf)).toEqual([
      [179.5, 180.25],
      [180.5, 179.75],
    ]);
    expect(longitudesOf(toTripFeature(operations))).toEqual([179.5, 180.25, 180.5, 179.75]);
  });
});
