import { DOCUMENT } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ClosingTab } from './closing-tab';

it('An application that the browser brings back as it was left starts anew', () => {
  const defaultView = new EventTarget();
  const reload = vi.fn();
  const document = { defaultView, location: { reload } };
  TestBed.configureTestingModule({ providers: [{ provide: DOCUMENT, useValue: document }] });
  TestBed.inject(ClosingTab).watch();
  const show = (persisted: boolean) =>
    defaultView.dispatchEvent(Object.assign(new Event('pageshow'), { persisted }));
  show(false);
  expect(reload).not.toHaveBeenCalled();
  show(true);
  expect(reload).toHaveBeenCalledOnce();
});
