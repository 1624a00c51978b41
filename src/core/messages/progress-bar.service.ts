import { Injectable } from '@angular/core';
import { Observable, Subject } from 'rxjs';

export type ProgressMode = 'query' | 'none';

/** Counts the requests and saves that are running: the toolbars show their progress bar by it. */
@Injectable({ providedIn: 'root' })
export class ProgressBarService {
  private readonly changes = new Subject<ProgressMode>();
  private count = 0;

  readonly onProgressChanged: Observable<ProgressMode> = this.changes.asObservable();

  increase(): void {
    this.count++;
    if (this.count === 1) this.changes.next('query');
  }

  decrease(): void {
    if (this.count > 0) this.count--;
    if (this.count === 0) this.changes.next('none');
  }

  list(): number {
    return this.count;
  }
}
