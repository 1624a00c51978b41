import { HttpEvent, HttpHandler, HttpInterceptor, HttpRequest } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { defer, finalize, Observable } from 'rxjs';
import { ProgressBarService } from '@core/messages/progress-bar.service';

/** Counts each request while it runs, also one that fails or is abandoned. */
@Injectable()
export class ProgressInterceptor implements HttpInterceptor {
  private readonly progress = inject(ProgressBarService);

  intercept(request: HttpRequest<unknown>, next: HttpHandler): Observable<HttpEvent<unknown>> {
    return defer(() => {
      this.progress.increase();
      return next.handle(request).pipe(finalize(() => this.progress.decrease()));
    });
  }
}
