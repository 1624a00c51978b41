import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { MatSwipeField } from './swipe.field';

const ITEMS = ['A', 'B', 'C'].map((label, id) => ({ id, label }));

@Component({
  imports: [MatSwipeField, ReactiveFormsModule],
  template: `<mat-swipe-field clearable [formControl]="control" [items]="items()" />`,
})
class Host {
  readonly control = new FormControl<unknown>({ ...ITEMS[1] });
  readonly items = signal<object[] | undefined>(undefined);
}

it('shows its value once the items arrive, steps through them, and can be written after a clear', async () => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe = () => undefined;
      disconnect = () => undefined;
    },
  );
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const fixture = TestBed.createComponent(Host);
  const { control, items } = fixture.componentInstance;
  const shown = async () => {
    await fixture.whenStable();
    return fixture.nativeElement.querySelector('.slides > :not([aria-hidden])')?.textContent;
  };
  const press = (icon: string) =>
    [...fixture.nativeElement.querySelectorAll('button')]
      .find((button: HTMLButtonElement) => button.textContent?.includes(icon))
      .click();
  await shown();
  items.set(ITEMS);
  expect(await shown()).toBe('B');
  expect(control.dirty).toBe(false);

  press('chevron_right');
  expect([await shown(), control.value]).toEqual(['C', ITEMS[2]]);
  press('chevron_right');
  expect(control.value).toBe(ITEMS[2]);

  press('close');
  expect(control.value).toBeNull();
  control.setValue(ITEMS[0]);
  expect(await shown()).toBe('A');
});
