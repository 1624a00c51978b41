import { Component, input } from '@angular/core';
import { getPropertyByPath } from '@core/functions';
import { splitByMatches } from '@core/pipes/highlight.pipe';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';

export interface SuggestionColumn {
  path: string;
  /** Translation key. */
  title: string;
  /** Without it, the column shares what the others leave, but keeps room for a word: codes don't break. */
  flex?: string;
}

/** The cells of one suggestion, with the searched text in bold; without an item, the titles of the columns. */
@Component({
  selector: 'app-suggestion-row',
  imports: [TranslateHtmlPipe],
  template: `
    @for (column of columns(); track column.path) {
      @let flex = column.flex ?? '1 9 30%';
      @if (item()) {
        <span [style.flex]="flex">
          @for (part of partsOf(column); track $index) {
            <span [class.found]="$odd" [textContent]="part"></span>
          }
        </span>
      } @else {
        <span [style.flex]="flex" [innerHTML]="column.title | translateHtml"></span>
      }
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

    .found {
      font-weight: bold;
    }

    /* A phone has no room for so many words beside each other: they follow each other as one text. */
    @media (width < 576px) {
      :host(.many) {
        display: block;
        font-size: 14px;
      }
      :host(.many.titles) > span {
        display: none;
      }
      :host(.many) > span:has(:not(:empty)) ~ span:has(:not(:empty))::before {
        content: ' · ';
      }
    }
  `,
  host: { '[class.many]': 'columns().length > 3' },
})
export class SuggestionRow {
  readonly columns = input.required<SuggestionColumn[]>();
  readonly item = input<unknown>();
  readonly search = input<unknown>();

  protected partsOf({ path }: SuggestionColumn): string[] {
    return splitByMatches(getPropertyByPath(this.item(), path), this.search());
  }
}
