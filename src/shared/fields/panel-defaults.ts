import { createCloseScrollStrategy, ScrollStrategy } from '@angular/cdk/overlay';
import { Directive, inject, Injector } from '@angular/core';
import {
  MAT_AUTOCOMPLETE_DEFAULT_OPTIONS,
  MAT_AUTOCOMPLETE_SCROLL_STRATEGY,
} from '@angular/material/autocomplete';
import { MAT_SELECT_SCROLL_STRATEGY } from '@angular/material/select';

/**
 * Autocomplete and select panels close when the page scrolls; the former offer their first option. Stands beside the
 * fields, not among the application's providers: the control kit then loads with the first form.
 */
@Directive({
  selector: 'mat-autocomplete, mat-select, [matAutocomplete]',
  providers: [
    { provide: MAT_AUTOCOMPLETE_DEFAULT_OPTIONS, useValue: { autoActiveFirstOption: true } },
    { provide: MAT_AUTOCOMPLETE_SCROLL_STRATEGY, useFactory: closeOnScroll },
    { provide: MAT_SELECT_SCROLL_STRATEGY, useFactory: closeOnScroll },
  ],
})
export class PanelDefaults {}

function closeOnScroll(): () => ScrollStrategy {
  const injector = inject(Injector);
  return () => createCloseScrollStrategy(injector);
}
