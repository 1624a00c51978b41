import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { confirmUnsavedChanges, LeavablePage } from './unsaved-changes.guard';

const confirmLeave = vi.fn<() => Promise<boolean>>();

@Component({ template: '' })
class Page implements LeavablePage {
  readonly dirty = true;
  readonly confirmLeave = confirmLeave;
}

it('A page is left after one answer, though a double tap has asked twice', async () => {
  const routes = [
    { path: 'form', component: Page, canDeactivate: [confirmUnsavedChanges] },
    { path: 'home', component: Page },
  ];
  TestBed.configureTestingModule({ providers: [provideRouter(routes)] });
  await RouterTestingHarness.create('/form');
  const router = TestBed.inject(Router);
  let answer!: (leaves: boolean) => void;
  // The question is on the screen, and is not asked again.
  confirmLeave.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  confirmLeave.mockResolvedValue(false);
  void router.navigateByUrl('/home');
  await vi.waitFor(() => expect(confirmLeave).toHaveBeenCalled());
  const second = router.navigateByUrl('/home');
  setTimeout(() => answer(true), 50);
  await second;
  expect(router.url).toBe('/home');
});
