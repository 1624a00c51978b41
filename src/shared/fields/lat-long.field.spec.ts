import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { LatLongFormat } from '@core/config/environment';
import { MatLatLongField } from './lat-long.field';

@Component({
  imports: [MatLatLongField, ReactiveFormsModule],
  template: `<mat-latlong-field [formControl]="control" [latLongPattern]="pattern" />`,
})
class Host {
  readonly control = new FormControl<number | null>(-1);
  pattern: LatLongFormat = 'DDMM';
}

it.each<[LatLongFormat, string, number | null, object | null]>([
  ['DDMM', "47° 30.500'", -47.5083333, null],
  ['DDMM', "_0° __.___'", 0, null],
  ['DDMM', "95° __.___'", -95, { latitude: true }],
  ['DDMM', "__° 30.500'", -1, { latitude: true }],
  ['DDMM', "47° 30.5_1'", -1, { latitude: true }],
  ['DDMM', "47° __.30_'", -1, { latitude: true }],
  ['DDMM', "47° _5.___'", -47.0833333, null],
  ['DDMMSS', `47° 30' 18.00"`, -47.505, null],
  ['DDMMSS', `47° 30' __.50"`, -1, { latitude: true }],
  ['DDMMSS', `47° __' 18.00"`, -1, { latitude: true }],
  ['DD', '+ 3.5', 3.5, null],
  ['DD', '+ .5', 0.5, null],
  ['DD', '- __.___', null, null],
])('reads a southern latitude in %s: %s', async (pattern, text, value, errors) => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const fixture = TestBed.createComponent(Host);
  const { control } = Object.assign(fixture.componentInstance, { pattern });
  await fixture.whenStable();
  const input: HTMLInputElement = fixture.nativeElement.querySelector('input');
  input.value = text;
  input.setSelectionRange(text.length, text.length);
  input.dispatchEvent(new Event('input'));
  expect([control.value, control.errors]).toEqual([value, errors]);
});

it('shows the direction that a typed latitude gets by itself', async () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const fixture = TestBed.createComponent(Host);
  fixture.componentInstance.control.setValue(null);
  await fixture.whenStable();
  const input: HTMLInputElement = fixture.nativeElement.querySelector('input');
  input.value = "47° 30.500'";
  input.dispatchEvent(new Event('input'));
  input.dispatchEvent(new Event('blur'));
  await fixture.whenStable();
  const direction = fixture.nativeElement.querySelector('mat-select');
  expect(direction.textContent).toContain('LAT_SIGN_N');
});
