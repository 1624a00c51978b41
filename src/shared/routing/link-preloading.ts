import {
  afterNextRender,
  DestroyRef,
  Directive,
  ElementRef,
  inject,
  Injectable,
} from '@angular/core';
import { PreloadingStrategy, Route, RouterLink, RouterPreloader, UrlTree } from '@angular/router';
import { catchError, EMPTY, Observable } from 'rxjs';
import { browserIdle } from '@core/functions';

const PAGE_FIRST_MS = 2000;
/** Who knows the page taps soon. */
const LINKS_FIRST_MS = 500;

/** What a browser may tell about its connection. */
interface Connection {
  saveData?: boolean;
  effectiveType?: string;
}

/** Fetches the code of those features that a link on screen leads to. */
@Injectable({ providedIn: 'root' })
export class LinkPreloading implements PreloadingStrategy {
  /** The segments of each address that was seen on screen. */
  private readonly seen = new Map<string, string[]>();

  /** Gives false for an address that was seen before. */
  add(url: UrlTree): boolean {
    const segments = url.root.children['primary']?.segments.map(({ path }) => path) ?? [];
    const key = segments.join('/');
    if (this.seen.has(key)) return false;
    this.seen.set(key, segments);
    return true;
  }

  preload(route: Route, load: () => Observable<unknown>): Observable<unknown> {
    const wanted =
      route.data?.['preload'] !== false &&
      !isConnectionPoor() &&
      [...this.seen.values()].some((segments) => leadsThrough(segments, route.path));
    // What is missing is told to who opens the link.
    return wanted ? load().pipe(catchError(() => EMPTY)) : EMPTY;
  }
}

/** Fetches the code of a page that is likely to be opened next. */
@Injectable({ providedIn: 'root' })
export class PagePreloading {
  private readonly links = inject(LinkPreloading);
  private readonly preloader = inject(RouterPreloader);

  /** What the page on screen still loads comes first. */
  expect(url: UrlTree): void {
    whenIdle(() => {
      if (this.links.add(url)) this.preloader.preload().subscribe();
    }, LINKS_FIRST_MS);
  }
}

/** Tells the preloading of each link that comes into view. */
@Directive({ selector: '[routerLink]' })
export class PreloadLink {
  constructor() {
    const link = inject(RouterLink, { optional: true, self: true });
    const element = inject<ElementRef<Element>>(ElementRef).nativeElement;
    const preloading = inject(PagePreloading);
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      if (!link || typeof IntersectionObserver === 'undefined') return;
      const observer = new IntersectionObserver((entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        observer.disconnect();
        if (link.urlTree) preloading.expect(link.urlTree);
      });
      observer.observe(element);
      destroyRef.onDestroy(() => observer.disconnect());
    });
  }
}

/** Whether a route's own path occurs in an address; parameters stand for any segment. */
function leadsThrough(segments: string[], path = ''): boolean {
  const parts = path.split('/').filter((part) => part);
  return segments.some((_, start) =>
    parts.every((part, index) => {
      const segment = segments[start + index];
      return segment !== undefined && (part.startsWith(':') || part === segment);
    }),
  );
}

function isConnectionPoor(): boolean {
  const { connection } = navigator as Navigator & { connection?: Connection };
  return !!connection?.saveData || !!connection?.effectiveType?.includes('2g');
}

/** The page itself comes first: what it still loads must not wait for what may never be opened. */
export function whenIdle(task: () => void, delay = PAGE_FIRST_MS): void {
  setTimeout(() => void browserIdle().then(task), delay);
}
