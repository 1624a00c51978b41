import { HttpClient } from '@angular/common/http';
import { Component, effect, inject, input, output, signal, untracked } from '@angular/core';
import { Marked, TokenizerAndRendererExtension } from 'marked';
import { firstValueFrom } from 'rxjs';
import { EMOJIS } from './emoji';

const emojiCodes: TokenizerAndRendererExtension = {
  name: 'emoji',
  level: 'inline',
  start: (source) => source.match(/:[+\-\w]+:/)?.index,
  tokenizer(source) {
    const [raw, name] = /^:([+\-\w]+):/.exec(source) ?? [];
    return raw && name in EMOJIS ? { type: 'emoji', raw, text: EMOJIS[name] } : undefined;
  },
  renderer: ({ text }) => text,
};

/** In this window, a link would take what is typed on the page below. */
const inNewWindow = (html: string) => html.replace(/<a\s/gi, '<a target="_blank" rel="noopener" ');

const renderer = new Marked({
  extensions: [emojiCodes],
  hooks: { postprocess: inNewWindow },
});

/** Shows a Markdown text, or the Markdown document at an address. Whatever could run in it is left out. */
@Component({
  selector: 'app-markdown',
  template: `<div class="markdown" [innerHTML]="html()"></div>`,
  styles: `
    :host ::ng-deep :is(th, td) {
      padding: 4px 16px 4px 0;
      border-block-end: 1px solid var(--app-line-color);
      text-align: start;
    }
  `,
})
export class MarkdownComponent {
  readonly data = input<string | null>();
  /** Address of a document. */
  readonly src = input<string | null>();

  /** The text is shown. */
  readonly ready = output<void>();
  /** The document cannot be loaded. */
  readonly error = output<unknown>();

  protected readonly html = signal('');
  private readonly http = inject(HttpClient);

  constructor() {
    effect(() => {
      const data = this.data();
      const src = this.src();
      untracked(() => void this.show(data, src));
    });
  }

  private async show(data?: string | null, src?: string | null): Promise<void> {
    try {
      const text = src
        ? await firstValueFrom(this.http.get(src, { responseType: 'text' }))
        : (data ?? '');
      if (src !== this.src() || data !== this.data()) return;
      this.html.set(await renderer.parse(text));
      if (text) this.ready.emit();
    } catch (error) {
      this.error.emit(error);
    }
  }
}
