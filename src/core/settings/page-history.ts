import dayjs from 'dayjs';
import { HistoryPageReference } from './local-settings';

export interface PageHistoryOptions {
  removePathQueryParams?: boolean;
  removeTitleSmallTag?: boolean;
}

/** The page as the history keeps it: with its time, and without what only its own address and title need. */
export function toHistoryPage(
  page: HistoryPageReference,
  options: PageHistoryOptions = {},
): HistoryPageReference {
  if (!page?.path || !page.title) {
    throw new Error("Missing required argument 'page', 'page.path' or 'page.title'");
  }
  const { removeTitleSmallTag = true, removePathQueryParams = true } = options;
  return {
    ...page,
    time: page.time ?? dayjs(),
    title: removeTitleSmallTag ? withoutSmallTag(page.title) : page.title,
    path: removePathQueryParams ? page.path.split('?')[0] : page.path,
  };
}

/** Puts the page first, or below the page that it was opened from, which keeps its place. */
export function addPage(history: HistoryPageReference[], page: HistoryPageReference): void {
  const index = history.findIndex(
    ({ path }) => path === page.path || page.path.startsWith(`${path}/`),
  );
  const found = history[index];
  if (found && found.path !== page.path) {
    found.children ??= [];
    found.time = page.time;
    addPage(found.children, page);
    return;
  }
  if (found) {
    history.splice(index, 1);
    page.children = found.children ?? [];
  }
  history.unshift(page);
}

/** Leaves as many pages as the home page lists, and as many below each of them. */
export function shortenHistory(history: HistoryPageReference[], size: number): void {
  history.splice(size);
  history.forEach(({ children }) => children && shortenHistory(children, size));
}

/** Removes the page wherever it stands; false when it is nowhere. */
export function removePage(history: HistoryPageReference[], path: string): boolean {
  const index = history.findIndex((page) => page.path === path);
  if (index >= 0) history.splice(index, 1);
  return index >= 0 || history.some(({ children }) => !!children && removePage(children, path));
}

function withoutSmallTag(title: string): string {
  const end = title.indexOf('</small>');
  const rest = end < 0 ? title : title.slice(end + '</small>'.length);
  return rest.replace(/ *class='hidden-xs hidden-sm'/g, '');
}
