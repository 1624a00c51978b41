import { OverlayContainer } from '@angular/cdk/overlay';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { OverlayLandmark } from './overlay-landmark';

it('gives open menus a landmark, named in the language of the user', () => {
  TestBed.configureTestingModule({
    providers: [provideTranslateService()],
  });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('en', { COMMON: { BTN_OPTIONS: 'Options' } });
  translate.setTranslation('fr', { COMMON: { BTN_OPTIONS: 'Choix' } });
  translate.use('en');
  TestBed.inject(OverlayLandmark).create();
  const landmark = TestBed.inject(OverlayContainer).getContainerElement();
  expect(landmark.role).toBe('region');
  expect(landmark.ariaLabel).toBe('Options');
  translate.use('fr');
  expect(landmark.ariaLabel).toBe('Choix');
});
