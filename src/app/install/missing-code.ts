import { ErrorHandler, inject, Injectable, Injector } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { Toasts } from '@core/messages/toasts';
import { NetworkService } from '@core/network/network.service';
import { ClosingTab } from '@shared/routing/closing-tab';

/** How browsers say that `import()` could not fetch a file. */
const IMPORT_FAILED = /dynamically imported module|importing a module script failed/i;

/** Gets the errors that nobody has caught: no click waits for the failure of its own `import()`. */
@Injectable()
export class MissingCodeHandler extends ErrorHandler {
  private readonly injector = inject(Injector);

  override handleError(error: unknown): void {
    super.handleError(error);
    const { message } = (error ?? {}) as Partial<Error>;
    if (IMPORT_FAILED.test(message ?? '')) void this.injector.get(MissingCode).tell();
  }
}

/**
 * Screens are fetched when they are first opened. After an update the server no longer has those of the version that
 * runs: only a reload helps.
 */
@Injectable({ providedIn: 'root' })
export class MissingCode {
  private readonly toasts = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private readonly network = inject(NetworkService);
  private readonly closingTab = inject(ClosingTab);
  private isTold = false;

  async tell(): Promise<void> {
    if (this.isTold) return;
    this.isTold = true;
    try {
      await (this.network.offline ? this.tellNoNetwork() : this.offerReload());
    } finally {
      this.isTold = false;
    }
  }

  private async tellNoNetwork(): Promise<void> {
    await Toasts.show(this.toasts, this.translate, {
      type: 'error',
      message: 'ERROR.NETWORK_REQUIRED',
      showCloseButton: true,
    });
  }

  private async offerReload(): Promise<void> {
    const answer = await Toasts.show(this.toasts, this.translate, {
      type: 'warning',
      message: 'INFO.RELOAD_APP',
      duration: 0,
      showCloseButton: true,
      buttons: [
        { text: this.translate.instant('COMMON.BTN_RELOAD'), role: 'reload' },
        { text: 'COMMON.BTN_CLOSE', role: 'close' },
      ],
    });
    if (answer?.role === 'reload') await this.closingTab.reload();
  }
}
