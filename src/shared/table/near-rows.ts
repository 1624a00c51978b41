import { EmbeddedViewRef } from '@angular/core';
import type { MatTable } from '@angular/material/table';

/** Shorter tables are quick enough, whole. */
const LONG_TABLE = 50;
/** Rows are brought up to date this much before they come into sight. */
const MARGIN = '100% 0px';

interface RowContext {
  $implicit?: unknown;
}
type RowView = EmbeddedViewRef<RowContext>;

/**
 * Keeps only those rows of a long table up to date that are in sight or near it: else each typed letter would cost a
 * check of every cell. The others are shown as they were, until they come near or get another record.
 */
export class NearRows {
  private readonly views = new Map<Element, RowView>();
  /** What each was drawn for. */
  private readonly records = new WeakMap<RowView, unknown>();
  private observer?: IntersectionObserver;

  /** For the rows as they are drawn now. */
  follow(table: MatTable<unknown> | undefined): void {
    const drawn = table ? rowViews(table) : [];
    if (drawn.length < LONG_TABLE) return this.stop();
    this.observer ??= createObserver((entries) => this.onMove(entries));
    const rows = new Map(drawn.map((view) => [view.rootNodes[0] as Element, view]));
    for (const element of this.views.keys()) {
      if (!rows.has(element)) this.forget(element);
    }
    for (const [element, view] of rows) {
      if (this.views.has(element)) continue;
      this.views.set(element, view);
      this.records.set(view, view.context.$implicit);
      this.observer?.observe(element);
    }
  }

  /** Before others are drawn: searches of the page, and screen readers, find them wherever they are. */
  renew(): void {
    for (const [element, view] of this.views) {
      if (view.destroyed || view.context.$implicit === this.records.get(view)) continue;
      this.forget(element);
      view.reattach();
    }
  }

  /** A row that is opened or closed changes wherever it is. */
  refresh(row: unknown): void {
    if (!row) return;
    for (const view of this.views.values()) {
      if (view.context.$implicit === row) return view.reattach();
    }
  }

  stop(): void {
    this.observer?.disconnect();
    this.observer = undefined;
    for (const view of this.views.values()) if (!view.destroyed) view.reattach();
    this.views.clear();
  }

  private forget(element: Element): void {
    this.observer?.unobserve(element);
    this.views.delete(element);
  }

  private onMove(entries: IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      const view = this.views.get(target);
      if (!view || view.destroyed) continue;
      if (isIntersecting) {
        view.reattach();
        view.markForCheck();
      } else if (!target.classList.contains('editing')) {
        view.detach();
      }
    }
  }
}

function rowViews({ _rowOutlet }: MatTable<unknown>): RowView[] {
  const { viewContainer } = _rowOutlet;
  return Array.from({ length: viewContainer.length }, (_, i) => viewContainer.get(i) as RowView);
}

/** Nothing on devices that can't tell: all rows stay up to date there. */
function createObserver(onMove: IntersectionObserverCallback): IntersectionObserver | undefined {
  if (!('IntersectionObserver' in globalThis)) return undefined;
  // The table scrolls within the page: its own margin counts as well.
  const options = { rootMargin: MARGIN, scrollMargin: MARGIN };
  return new IntersectionObserver(onMove, options);
}
