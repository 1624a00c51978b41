import { inject, Injectable } from '@angular/core';
import { OverlayContainer } from '@angular/cdk/overlay';
import { TranslateService } from '@ngx-translate/core';
import { Subscription } from 'rxjs';

/**
 * Holds the open menus. They lie outside of the page, where those who go from landmark to landmark would not find them.
 */
@Injectable()
export class OverlayLandmark extends OverlayContainer {
  private readonly translate = inject(TranslateService);
  private naming?: Subscription;

  override ngOnDestroy(): void {
    this.naming?.unsubscribe();
    super.ngOnDestroy();
  }

  protected override _createContainer(): void {
    super._createContainer();
    const landmark = this._containerElement!;
    landmark.setAttribute('role', 'region');
    this.naming = this.translate
      .stream('COMMON.BTN_OPTIONS')
      .subscribe((name: string) => landmark.setAttribute('aria-label', name));
  }
}
