import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { Program } from '@referential/model/program';
import { ProgramRefService } from '@referential/services/program-ref.service';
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
});
