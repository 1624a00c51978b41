import { HttpClient } from '@angular/common/http';
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { map } from 'rxjs';

@Component({
  selector: 'app-root',
  template: `<h1>{{ label() }}</h1>`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppComponent {
  protected readonly label = toSignal(
    inject(HttpClient)
      .post<{
        data: { data: { label: string } };
      }>('/graphql', { query: 'query Configuration { data: configuration { label } }' })
      .pipe(map(({ data }) => data.data.label)),
  );
}
