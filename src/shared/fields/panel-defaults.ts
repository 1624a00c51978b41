import {
  CloseScrollStrategy,
  createCloseScrollStrategy,
  OverlayRef,
  ScrollStrategy,
} from '@angular/cdk/overlay';
import { afterNextRender, Directive, inject, Injector } from '@angular/core';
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
  return () => new CloseOnLaterScroll(injector);
}

/**
 * Lets pass the scrolling that brings a focused field into view. It would close the panel before the control kit looks
 * whether it is open, and the keys would go on choosing in a list that nobody sees.
 */
class CloseOnLaterScroll implements ScrollStrategy {
  private readonly strategy: CloseScrollStrategy;
  private isEnabled = false;

  constructor(private readonly injector: Injector) {
    this.strategy = createCloseScrollStrategy(injector);
  }

  attach(overlay: OverlayRef): void {
    this.strategy.attach(overlay);
  }

  enable(): void {
    this.isEnabled = true;
    // A browser tells of what has scrolled ahead of the next frame.
    const start = () => requestAnimationFrame(() => this.isEnabled && this.strategy.enable());
    afterNextRender(start, { injector: this.injector });
  }

  disable(): void {
    this.isEnabled = false;
    this.strategy.disable();
  }

  detach(): void {
    this.isEnabled = false;
    this.strategy.detach();
  }
}
