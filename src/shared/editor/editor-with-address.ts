import { Directive, inject } from '@angular/core';
import { Params } from '@angular/router';
import { BehaviorSubject } from 'rxjs';
import { isNil, isNotNil } from '@core/functions';
import { Entity } from '@core/model/entity';
import { HistoryPageReference } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { PageHistoryOptions } from '@core/settings/page-history';
import { AppTabEditor } from './tab-editor';

/** The part of `AppEntityEditor` that knows where its record is found: its address, title and place in the page history. */
@Directive()
export abstract class EditorWithAddress<T extends Entity> extends AppTabEditor {
  /** The route parameter that holds the identifier. */
  protected abstract readonly options: { pathIdAttribute?: string };
  protected readonly settings = inject(LocalSettingsService);

  readonly title$ = new BehaviorSubject<string>('');

  data: T | null = null;
  /** Address of the parent page, with or without a query. */
  defaultBackHref?: string;
  /** Icon of the page in the page history. */
  historyIcon?: Pick<HistoryPageReference, 'icon' | 'matIcon'>;

  /** May hold a small element, which the page history drops. */
  protected abstract computeTitle(data: T): Promise<string>;

  get isNewData(): boolean {
    return isNil(this.data?.id);
  }

  protected updateTabIndex(index?: number): void {
    if (isNil(index) || index === this.selectedTabIndex) return;
    this.selectedTabIndex = index;
    this.markForCheck();
  }

  /**
   * Gives the page the address of its entity. The identifier goes into the query parameters first, unseen by the
   * browser: by them the route reuse strategy recognises the page under its new address.
   */
  protected async updateTabAndRoute(data: T, options?: { openTabIndex?: number }): Promise<void> {
    this.updateTabIndex(options?.openTabIndex);
    if (!this.hasAddress || this.destroyed) return;
    // The tab group reports the tab it is given: with the tab noted here, that report starts no rival navigation.
    // What a new entity began with has no place in its own address.
    this.queryParams = { tab: this.selectedTabIndex };
    const { queryParams } = this;
    if (isNotNil(data.id)) {
      await this.router.navigate(['.'], {
        relativeTo: this.route,
        queryParams: { ...queryParams, [this.options.pathIdAttribute!]: data.id },
        skipLocationChange: true,
      });
    }
    await this.updateRoute(data, queryParams);
  }

  protected async updateRoute(data: T, queryParams: Params): Promise<void> {
    const url = this.computePageUrl(data.id ?? 'new');
    if (!url?.length) {
      console.warn('Skip page route update. Invalid page path: ' + url);
      return;
    }
    // The page stays, with what the user may have typed since the save.
    await this.openPage(this.toCommands(url), { queryParams, replaceUrl: true });
  }

  /** The page's own address, as a text or as commands for the router. */
  protected computePageUrl(id: number | 'new'): string | unknown[] | undefined {
    const parentUrl = this.getParentPageUrl();
    return parentUrl && `${parentUrl}/${id}`;
  }

  protected getParentPageUrl(withQueryParams = false): string | undefined {
    return withQueryParams ? this.defaultBackHref : this.defaultBackHref?.split('?')[0];
  }

  protected async updateTitle(data: T | null = this.data): Promise<void> {
    if (!data) return;
    const title = await this.computeTitle(data);
    if (this.destroyed) return;
    this.title$.next(title);
    if (isNil(data.id)) return;
    const page = await this.computePageHistory(title);
    if (!this.destroyed) await this.addToPageHistory(page);
  }

  protected async computePageHistory(title: string): Promise<HistoryPageReference> {
    return { title, path: this.pagePath, ...this.historyIcon };
  }

  protected async addToPageHistory(
    page: HistoryPageReference,
    options?: PageHistoryOptions,
  ): Promise<void> {
    await this.settings.addToPageHistory(page, {
      removePathQueryParams: true,
      removeTitleSmallTag: true,
      ...options,
    });
  }

  protected async removePageHistory(): Promise<void> {
    await this.settings.removePageHistory(this.pagePath);
  }

  /** Of records that were deleted in a list of this page. */
  protected async forgetPages(
    rows: { currentData: { id?: number } }[],
    folder = '',
  ): Promise<void> {
    for (const { currentData } of rows) {
      await this.settings.removePageHistory(`${this.pagePath}/${folder}/${currentData.id}`);
    }
  }

  /** Path of the page's own address, whichever page is on screen. */
  protected get pagePath(): string {
    const url = this.computePageUrl(this.data?.id ?? 'new');
    return url?.length
      ? this.router.createUrlTree(this.toCommands(url)).toString()
      : this.router.url.split('?')[0];
  }

  private toCommands(url: string | unknown[]): unknown[] {
    if (typeof url !== 'string') return url;
    const { segments } = this.router.parseUrl(url).root.children['primary'] ?? { segments: [] };
    return ['/', ...segments.map(({ path }) => path)];
  }
}
