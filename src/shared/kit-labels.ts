import { inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';

/** Gives texts of the control kit, which are English, in the language of the user: `keys` names the translation of each. */
export function translateLabels<K extends string>(
  labels: NoInfer<Record<K, string>> & { changes: Subject<void> },
  keys: Record<K, string>,
): void {
  const names = Object.keys(keys) as K[];
  inject(TranslateService, { optional: true })
    ?.stream(Object.values(keys))
    .pipe(takeUntilDestroyed())
    .subscribe((texts: Record<string, string>) => {
      names.forEach((name) => ((labels as Record<K, string>)[name] = texts[keys[name]]));
      labels.changes.next();
    });
}
