import { DOCUMENT, inject, Injectable } from '@angular/core';
import { ChildrenOutletContexts } from '@angular/router';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { Toasts } from '@core/messages/toasts';
import { NetworkService } from '@core/network/network.service';
import { LeavablePage } from '@shared/routing/unsaved-changes.guard';

/** How browsers say that `import()` could not fetch a file. */
const IMPORT_FAILED = /dynamically imported module|importing a module script failed/i;

/**
 * Screens are fetched when they are first opened. After an update the server no longer has those of the version that
 * runs: only a reload helps.
 */
@Injectable({ providedIn: 'root' })
export class MissingCode {
  private readonly document = inject(DOCUMENT);
  private readonly toasts = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private readonly network = inject(NetworkService);
  private readonly outlets = inject(ChildrenOutletContexts);
  private isTold = false;

  /** No click waits for its own failure: all of them end here. */
  watch(): void {
    this.document.defaultView?.addEventListener('unhandledrejection', ({ reason }) => {
      if (IMPORT_FAILED.test(reason?.message)) void this.tell();
    });
  }

  private async tell(): Promise<void> {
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
    if (answer?.role === 'reload' && (await this.mayLeave())) this.document.location.reload();
  }

  private async mayLeave(): Promise<boolean> {
    for (const page of openPages(this.outlets)) {
      if (!((await page.confirmLeave?.()) ?? true)) return false;
    }
    return true;
  }
}

/** The page on screen, after those around it. */
function openPages(outlets: ChildrenOutletContexts): Partial<LeavablePage>[] {
  const context = outlets.getContext('primary');
  if (!context?.outlet?.isActivated) return [];
  return [context.outlet.component as Partial<LeavablePage>, ...openPages(context.children)];
}
