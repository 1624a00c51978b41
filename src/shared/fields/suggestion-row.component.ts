import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { getPropertyByPath } from '@core/functions';
import { HighlightPipe } from '@core/pipes/highlight.pipe';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';

export interface SuggestionColumn {
  path: string;
  /** Translation key. */
  title: string;
  /** Without one, the column shares what the others leave. */
  width?: string;
}

/** The cells of one suggestion, with the searched text in bold; without an item, the titles of the columns. */
@Component({
  selector: 'app-suggestion-row',
  changeDetection: ChangeDetectionStrategy.OnPush,
  imports: [HighlightPipe, TranslateHtmlPipe],
  template: `
    @for (column of columns(); track column.path) {
      <span
        [style.flex]="column.width ? '0 1 ' + column.width : '1 1 0'"
        [innerHTML]="
          item()
            ? (getPropertyByPath(item(), column.path) | highlight: { search: search() })
            : (column.title | translateHtml)
        "
      ></span>
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: flex;
      gap: 8px;
      width: 100%;
    }

    span {
      min-width: 40px;
      overflow-wrap: break-word;
    }
  `,
})
export class SuggestionRow {
  readonly columns = input.required<SuggestionColumn[]>();
  readonly item = input<unknown>();
  readonly search = input<unknown>();

  protected readonly getPropertyByPath = getPropertyByPath;
}
