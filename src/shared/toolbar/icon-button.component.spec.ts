/*
 * Renders two icon buttons, one with `tabindex` and one without, and compares what the native
 * buttons inside them end up with.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { IconButtonComponent } from './icon-button.component';

@Component({
  imports: [IconButtonComponent],
  template: `
    <app-icon-button icon="add" text="COMMON.BTN_ADD" />
    <app-icon-button icon="search" text="COMMON.BTN_SEARCH" tabindex="-1" />
  `,
})
class Page {}

it('lets the keyboard pass over the buttons of fields alone', () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const fixture = TestBed.createComponent(Page);
  fixture.detectChanges();
  const buttons = [...(fixture.nativeElement as HTMLElement).querySelectorAll('button')];
  // In template order: without the input a button keeps its place in the tab order, 0; the text
  // "-1" arrives as the number -1.
  expect(buttons.map(({ tabIndex }) => tabIndex)).toEqual([0, -1]);
});
