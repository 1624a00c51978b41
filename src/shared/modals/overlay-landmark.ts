import { OverlayContainer } from '@angular/cdk/overlay';
import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

/**
 * Holds the open menus. They lie outside of the page, where those who go from landmark to landmark would not find them.
 */
@Injectable({ providedIn: 'root' })
export class OverlayLandmark {
  private readonly container = inject(OverlayContainer);
  private readonly translate = inject(TranslateService);

  /** Named in the language of the user. */
  create(): void {
    const landmark = this.container.getContainerElement();
    landmark.setAttribute('role', 'region');
    this.translate
      .stream('COMMON.BTN_OPTIONS')
      .subscribe((name: string) => landmark.setAttribute('aria-label', name));
  }
}
