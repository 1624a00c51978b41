import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { MatSelectModule } from '@angular/material/select';
import { SelectTyping } from './select-typing.directive';

@Component({
  imports: [MatSelectModule, ReactiveFormsModule, SelectTyping],
  template: `
    <mat-select [formControl]="control">
      <mat-option value="C">Country</mat-option>
      <mat-option value="D">Division</mat-option>
      <mat-option value="P">Port</mat-option>
    </mat-select>
  `,
})
class Host {
  readonly control = new FormControl('C');
}

it.each(['Tab', 'Control'])('keeps what was typed right before %s', async (last) => {
  const fixture = TestBed.createComponent(Host);
  await fixture.whenStable();
  const select = (fixture.nativeElement as HTMLElement).querySelector('mat-select')!;
  for (const key of ['p', 'o', last]) {
    const keyCode = key === 'Tab' ? 9 : key.toUpperCase().charCodeAt(0);
    select.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode }));
  }
  select.dispatchEvent(new FocusEvent('blur'));
  expect(fixture.componentInstance.control.value).toBe('P');
});
