/*
 * Renders a modal toolbar beside a footer within one `ion-modal`, and checks the roles that both
 * bars carry afterwards.
 */
import { Component, CUSTOM_ELEMENTS_SCHEMA } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular/provide';
import { provideTranslateService } from '@ngx-translate/core';
import { ModalToolbarComponent } from './modal-toolbar.component';

@Component({
  imports: [ModalToolbarComponent],
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
  template: `
    <ion-modal>
      <app-modal-toolbar />
      @if (true) {
        <ion-footer />
      }
    </ion-modal>
  `,
})
class ModalInPage {}

it('leaves the landmarks of the page behind the only ones of their kind', () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular(), provideTranslateService()] });
  const fixture = TestBed.createComponent(ModalInPage);
  fixture.detectChanges();
  const page: HTMLElement = fixture.nativeElement;
  const roles = ['ion-header', 'ion-footer'].map((bar) =>
    page.querySelector(bar)?.getAttribute('role'),
  );
  // The header has its role from the toolbar's template, the footer from its `ngAfterViewInit`.
  expect(roles).toEqual(['none', 'none']);
});
