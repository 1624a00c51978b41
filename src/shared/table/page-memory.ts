import { Location } from '@angular/common';
import { inject, Injectable } from '@angular/core';
import { MatSortable } from '@angular/material/sort';
import { isSameValue } from './same-value';

/** The rows that a list shows. */
export interface TablePage {
  pageIndex: number;
  pageSize: number;
  sort?: MatSortable;
  /** With another filter, the same page would hold other rows. */
  filter: unknown;
}

interface HistoryEntry {
  tablePages?: Record<string, TablePage>;
  /** The record that was opened last. */
  openedRow?: { tableId: string; id: number };
}

/**
 * Keeps the page that a list shows, and the row that was opened in it, in its entry of the browser's history: the way back
 * and a reload find them again, another visit begins at the first page.
 */
@Injectable({ providedIn: 'root' })
export class PageMemory {
  private readonly location = inject(Location);

  find(tableId: string): TablePage | undefined {
    return this.entry.tablePages?.[tableId];
  }

  findIndex(tableId: string, filter: unknown): number {
    const page = this.find(tableId);
    return page && isSameValue(page.filter, asKept(filter)) ? page.pageIndex : 0;
  }

  keep(tableId: string, page: TablePage): void {
    const { entry } = this;
    const kept = { ...page, filter: asKept(page.filter) };
    if (isSameValue(entry.tablePages?.[tableId], kept)) return;
    this.write({ ...entry, tablePages: { ...entry.tablePages, [tableId]: kept } });
  }

  findOpenedId(tableId: string): number | undefined {
    const { openedRow } = this.entry;
    return openedRow?.tableId === tableId ? openedRow.id : undefined;
  }

  keepOpenedId(tableId: string, id: number): void {
    this.write({ ...this.entry, openedRow: { tableId, id } });
  }

  private write(entry: HistoryEntry): void {
    this.location.replaceState(this.location.path(true), '', entry);
  }

  private get entry(): HistoryEntry {
    return (this.location.getState() as HistoryEntry | null) ?? {};
  }
}

/** The browser's history takes no dates of ours. */
function asKept(filter: unknown): unknown {
  return JSON.parse(JSON.stringify(filter ?? null));
}
