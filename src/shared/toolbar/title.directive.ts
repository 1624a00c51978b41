import { Directive, inject, input } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

/** For what shows only an icon: says what it does, to the mouse and to screen readers. */
@Directive({
  selector: '[appTitle]',
  host: { '[attr.title]': 'text()', '[attr.aria-label]': 'text()' },
})
export class TitleDirective {
  /** Translation key. */
  readonly appTitle = input.required<string>();
  protected readonly text = inject(TranslateService).translate(this.appTitle);
}
