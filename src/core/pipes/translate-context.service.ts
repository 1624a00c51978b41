import { inject, Injectable } from '@angular/core';
import { InterpolationParameters, TranslateService } from '@ngx-translate/core';
import { Observable, of, switchMap } from 'rxjs';
import { isNilOrBlank } from '@core/functions';

/** Translates a key within a context, such as a program; without a text there, as the plain key. */
@Injectable({ providedIn: 'root' })
export class TranslateContextService {
  private readonly translate = inject(TranslateService);

  /** Follows the language. */
  get(
    key: string,
    context: string | null | undefined,
    parameters?: InterpolationParameters,
  ): Observable<string> {
    const plain = this.translate.stream(key, parameters);
    if (isNilOrBlank(context)) return plain;
    const contextualKey = this.contextualKey(key, context);
    return this.translate
      .stream(contextualKey, parameters)
      .pipe(switchMap((text) => (text === contextualKey ? plain : of(text))));
  }

  instant(
    key: string,
    context: string | null | undefined,
    parameters?: InterpolationParameters,
  ): string {
    if (!isNilOrBlank(context)) {
      const contextualKey = this.contextualKey(key, context);
      const text = this.translate.instant(contextualKey, parameters);
      if (text !== contextualKey) return text;
    }
    return this.translate.instant(key, parameters);
  }

  /** Puts the context before the last segment of the key. */
  contextualKey(key: string, context: string): string {
    const last = key.lastIndexOf('.') + 1;
    return key.slice(0, last) + context + (context.endsWith('.') ? '' : '.') + key.slice(last);
  }
}
