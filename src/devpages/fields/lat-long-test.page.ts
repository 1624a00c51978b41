/*
 * Shows coordinate fields over one form that holds three latitude/longitude pairs, and fills the
 * form shortly after the page starts. The empty and the enabled pair are each joined to a list of
 * cards that vary pattern and options, so several cards work on the same two controls. The
 * disabled pair mirrors the enabled one through a subscription that lasts as long as the page.
 */
import { JsonPipe } from '@angular/common';
import { ChangeDetectorRef, Component, inject, OnInit } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { LatLongFormat } from '@core/config/environment';
import { SharedValidators } from '@core/validators/shared-validators';
import { SharedModule } from '@shared/shared.module';

interface Card {
  title: string;
  pattern: LatLongFormat;
  defaultSign?: '+' | '-';
  mobile?: boolean;
  icons?: boolean;
}

const EMPTY_CARDS: Card[] = [
  { title: "Format DD, defaultSign '-'", pattern: 'DD', defaultSign: '-', icons: true },
  { title: "Format DDMM, defaultSign '+'", pattern: 'DDMM', defaultSign: '+', icons: true },
  { title: 'Mobile=true', pattern: 'DDMM', defaultSign: '+', mobile: true },
];
const VALUE_CARDS: Card[] = [
  { title: 'Format DD', pattern: 'DD' },
  { title: 'Format DDMM', pattern: 'DDMM' },
  { title: 'Format DDMMSS', pattern: 'DDMMSS' },
];

/** Tries out the coordinate field: three patterns, with and without value, disabled, read-only. */
@Component({
  selector: 'app-latlong-test',
  imports: [JsonPipe, SharedModule],
  host: { class: 'ion-page' },
  templateUrl: './lat-long-test.page.html',
  styleUrl: './field-test.scss',
})
export class LatLongTestPage implements OnInit {
  protected readonly form = new FormGroup({
    empty: newPosition(Validators.required),
    enable: newPosition(),
    disable: newPosition(),
  });
  protected readonly types = ['latitude', 'longitude'] as const;
  protected readonly sections = [
    { title: 'Empty, with defaults', group: this.form.controls.empty, cards: EMPTY_CARDS },
    { title: 'With value', group: this.form.controls.enable, cards: VALUE_CARDS },
  ];
  private readonly changes = inject(ChangeDetectorRef);

  constructor() {
    const { enable, disable } = this.form.controls;
    disable.disable();
    // takeUntilDestroyed() without an argument needs an injection context, so this subscription
    // has to be made in the constructor.
    enable.valueChanges
      .pipe(takeUntilDestroyed())
      .subscribe(() => disable.setValue(enable.getRawValue()));
  }

  ngOnInit(): void {
    setTimeout(() => this.loadData(), 250);
  }

  protected loadData(): void {
    const position = { latitude: 50.1, longitude: -2 };
    // setValue() demands a value for every control and throws otherwise, so a group added to the
    // form must be added here too.
    this.form.setValue({
      empty: { latitude: null, longitude: null },
      enable: position,
      disable: position,
    });
    this.changes.markForCheck();
  }

  /**
   * preventDefault() keeps a button within the form from submitting it, and stopPropagation()
   * keeps outer click handlers out of it.
   */
  protected geoPosition(event: Event): boolean {
    console.debug('Click on geoLocation button', event);
    event.preventDefault();
    event.stopPropagation();
    return false;
  }

  protected doSubmit(): void {
    console.debug('Validate form: ', this.form.value);
  }
}

function newPosition(...validators: (typeof Validators.required)[]) {
  return new FormGroup({
    latitude: new FormControl<number | null>(null, [...validators, SharedValidators.latitude]),
    longitude: new FormControl<number | null>(null, [...validators, SharedValidators.longitude]),
  });
}
