import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { NumberInput } from './number-input';

@Component({
  template: '<input appNumber="integer" [formControl]="count" />',
  imports: [NumberInput, ReactiveFormsModule],
})
class CountPage {
  readonly count = new FormControl<number | null>(null);
}

it('takes the comma where a whole number is asked for, and says that: 12,5 would become 125', () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const page = TestBed.createComponent(CountPage);
  page.detectChanges();
  const input: HTMLInputElement = page.nativeElement.querySelector('input');
  for (const key of '12,5') {
    const isTyped = input.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }));
    if (isTyped) input.value += key;
    input.dispatchEvent(new Event('input'));
  }
  expect(page.componentInstance.count.errors).toEqual({ integer: true });
});
