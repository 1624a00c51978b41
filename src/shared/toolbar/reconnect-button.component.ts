/*
 * Offers a connection check beside an error, if the error is one of two known keys. A press tries
 * to go online, and a toast tells if that fails.
 */
import { Component, computed, inject, Injector, input } from '@angular/core';
import { MatButton } from '@angular/material/button';
import { TranslatePipe } from '@ngx-translate/core';
import { NetworkService } from '@core/network/network.service';

const OFFLINE_ERRORS = ['ERROR.NETWORK_REQUIRED', 'ERROR.NOT_ON_DEVICE'];

/** Stands beside an error, and shows where only the network is missing. What waits for it then loads by itself. */
@Component({
  selector: 'app-reconnect-button',
  imports: [MatButton, TranslatePipe],
  template: `
    @if (isOffline()) {
      <button matButton type="button" (click)="reconnect()">
        {{ 'NETWORK.BTN_CHECK_ALIVE' | translate }}
      </button>
    }
  `,
})
export class ReconnectButtonComponent {
  readonly error = input<string | null>();

  /**
   * Compares whole keys; a missing error becomes an empty text, which is not in the list, so the
   * button stays hidden.
   */
  protected readonly isOffline = computed(() => OFFLINE_ERRORS.includes(this.error() ?? ''));
  private readonly injector = inject(Injector);

  protected async reconnect(): Promise<void> {
    // Looked up at the press, so showing the button doesn't by itself create the service.
    const network = this.injector.get(NetworkService);
    if (!(await network.tryOnline())) await network.showOfflineToast({ showRetryButton: false });
  }
}
