/*
 * Drives the save key of the buttons bar through a small host component, with real key events on
 * the document. The host's `dirty` signal feeds `disabled`, so each press can be timed before or
 * after the bar has learned of a change.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { FormButtonsBar } from './form-buttons-bar.component';

@Component({
  imports: [FormButtonsBar],
  template: '<form-buttons-bar [disabled]="!dirty()" (onSave)="save()" />',
})
class Editor {
  readonly dirty = signal(false);
  readonly save = vi.fn();
}

it('saves by keys, also what was typed a moment ago, and nothing when nothing was', async () => {
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: ModalController, useValue: {} }],
  });
  const fixture = TestBed.createComponent(Editor);
  const { dirty, save } = fixture.componentInstance;
  const pressSave = () =>
    document.dispatchEvent(
      new KeyboardEvent('keydown', { key: 's', ctrlKey: true, bubbles: true }),
    );
  await fixture.whenStable();

  pressSave();
  await fixture.whenStable();
  expect(save).not.toHaveBeenCalled();

  // No rendering happens between these two lines, so at the press the bar's `disabled` is still
  // true.
  dirty.set(true);
  pressSave();
  await fixture.whenStable();
  expect(save).toHaveBeenCalledTimes(1);

  // Nothing changed since the last save, yet the press must still bring about the render that the
  // save waits for.
  pressSave();
  await fixture.whenStable();
  expect(save).toHaveBeenCalledTimes(2);
});
