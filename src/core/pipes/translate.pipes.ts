/*
 * Two pipes for translated texts: one looks a key up within a context through the shared service,
 * the other extends the library's pipe for texts with markup.
 */
import { inject, Injectable, Pipe, PipeTransform } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { escapeHtmlParameters } from '@core/functions';
import { TranslateContextService } from './translate-context.service';

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'translateContext' })
export class TranslateContextPipe implements PipeTransform {
  private readonly service = inject(TranslateContextService);

  transform(key: string, context: string | null | undefined): string {
    return this.service.instant(key, context);
  }
}

/** For translations that hold markup: bind the result to `innerHTML`. Parameters show literally. */
@Pipe({ name: 'translateHtml', pure: false })
export class TranslateHtmlPipe extends TranslatePipe implements PipeTransform {
  override transform(key: string | null | undefined, parameters?: object): string {
    // Parameters must be escaped before they are inserted: afterwards their tags could not be told
    // from those of the translation.
    return super.transform(key, escapeHtmlParameters(parameters)) ?? '';
  }
}
