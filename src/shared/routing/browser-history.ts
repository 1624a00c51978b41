import { DOCUMENT, Location } from '@angular/common';
import { inject, Injectable } from '@angular/core';
import {
  Event,
  NavigationCancel,
  NavigationEnd,
  NavigationError,
  NavigationSkipped,
  NavigationStart,
  Router,
} from '@angular/router';
import { Platform } from '@ionic/angular/platform';
import { filter, firstValueFrom } from 'rxjs';
import { DeviceApplication } from '@core/device/device-application';
import { topOverlay } from '@shared/modals/top-overlay';

/** Below the back buttons of pages, which have the number 0. */
const LAST_PRIORITY = -1;

/** Passed as `info` of a navigation that is to be shown as a step back. */
export const STEP_BACK = Symbol('step back');

/** What the browser keeps with each entry of its history, also over a reload. */
interface HistoryEntry {
  /** Numbers the application's entries, given canceledNavigationResolution 'computed'. A private name of the router. */
  ɵrouterPageId?: number;
  /** Set by the menu's links: `[state]="{ fromMenu: true }"`. */
  fromMenu?: boolean;
}

/** The application's back buttons take the same step as the browser's. */
@Injectable({ providedIn: 'root' })
export class BrowserHistory {
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly document = inject(DOCUMENT);
  private readonly application = inject(DeviceApplication);
  /** Of the pages that were shown since the start, by the numbers of their entries. */
  private readonly addresses = new Map<number, string>();
  private goingBack?: Promise<unknown>;

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd) {
        this.addresses.set(this.position, event.urlAfterRedirects);
      }
      if (event instanceof NavigationStart && event.navigationTrigger === 'popstate') {
        this.closeOverlayFirst();
      }
    });
    inject(Platform).backButton.subscribeWithPriority(LAST_PRIORITY, () => void this.leavePage());
  }

  /** Whether a page offers a back button of itself: not the first page, nor one that the menu opened. */
  get canGoBack(): boolean {
    return this.hasPreviousPage && !this.entry.fromMenu;
  }

  get hasPreviousPage(): boolean {
    return this.position > 0;
  }

  /** Goes to the previous page. Ends with the navigation, whether or not the page could be left. */
  async goBack(): Promise<void> {
    if (!this.goingBack) {
      this.goingBack = firstValueFrom(this.router.events.pipe(filter(endsNavigation)));
      this.location.back();
    }
    await this.goingBack; // a double click is one step
    this.goingBack = undefined;
  }

  /** Shows another page as the one before this one, which it may be. */
  async goBackTo(href: string): Promise<void> {
    if (this.addresses.get(this.position - 1) === href) return this.goBack();
    await this.router.navigateByUrl(href, { replaceUrl: true, info: STEP_BACK });
  }

  private get position(): number {
    return this.entry.ɵrouterPageId ?? 0;
  }

  private get entry(): HistoryEntry {
    return (this.location.getState() as HistoryEntry | null) ?? {};
  }

  /** Android's Back button on a page without one: from the first page, it leads out of the application. */
  private async leavePage(): Promise<void> {
    if (!this.hasPreviousPage) await this.application.minimize();
    else if (!topOverlay(this.document)) await this.goBack();
  }

  /** The browser's Back button closes what lies over the page, as Android's does, and leaves the page alone. */
  private closeOverlayFirst(): void {
    if (!topOverlay(this.document)) return;
    this.router.getCurrentNavigation()?.abort();
    this.document.dispatchEvent(new window.Event('backbutton'));
  }
}

function endsNavigation(event: Event): boolean {
  return (
    event instanceof NavigationEnd ||
    event instanceof NavigationCancel ||
    event instanceof NavigationError ||
    event instanceof NavigationSkipped
  );
}
