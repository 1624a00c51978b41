import {
  HTTP_INTERCEPTORS,
  HttpClient,
  provideHttpClient,
  withInterceptorsFromDi,
} from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { ProgressBarService } from '@core/messages/progress-bar.service';
import { ProgressInterceptor } from './progress.interceptor';

it('counts each request once, however it ends', () => {
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(withInterceptorsFromDi()),
      provideHttpClientTesting(),
      { provide: HTTP_INTERCEPTORS, useClass: ProgressInterceptor, multi: true },
    ],
  });
  const progress = TestBed.inject(ProgressBarService);
  const server = TestBed.inject(HttpTestingController);
  const get = (url: string) =>
    TestBed.inject(HttpClient)
      .get(url)
      .subscribe({ error: () => undefined });

  get('/answered');
  get('/failing');
  const abandoned = get('/abandoned');
  expect(progress.list()).toBe(3);

  server.expectOne('/answered').flush({});
  server.expectOne('/failing').error(new ProgressEvent('error'));
  expect(progress.list()).toBe(1);
  abandoned.unsubscribe();
  expect(progress.list()).toBe(0);
});
