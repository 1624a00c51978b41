import { Component, computed, input } from '@angular/core';
import { toSvg } from 'jdenticon';

/** A picture drawn from an identifier, for whoever has none. */
@Component({
  selector: 'app-identicon',
  template: `<img [src]="source()" [width]="size()" [height]="size()" alt="" />`,
  styles: `
    :host {
      display: inline-flex;
    }
    img {
      border-radius: 50%;
    }
  `,
})
export class IdenticonComponent {
  readonly value = input.required<string | number>();
  readonly size = input(38);

  protected readonly source = computed(
    () => 'data:image/svg+xml,' + encodeURIComponent(toSvg(String(this.value()), this.size())),
  );
}
