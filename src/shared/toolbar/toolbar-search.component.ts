import {
  afterNextRender,
  Component,
  CUSTOM_ELEMENTS_SCHEMA,
  ElementRef,
  output,
  viewChild,
} from '@angular/core';
import type { SearchbarCustomEvent } from '@ionic/angular';
import { defineCustomElement as defineSearchbar } from '@ionic/core/components/ion-searchbar.js';
import { TranslatePipe } from '@ngx-translate/core';

const FOCUS_DELAY = 300;

/** The search field that takes the place of a page header's search button. */
@Component({
  selector: 'app-toolbar-search',
  imports: [TranslatePipe],
  // The field as an element: its wrapper would bring Angular's forms into the first download.
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
  template: `
    <ion-searchbar
      #searchbar
      animated="true"
      show-cancel-button="always"
      [placeholder]="'COMMON.BTN_SEARCH' | translate"
      [cancelButtonText]="'COMMON.BTN_CANCEL' | translate"
      (ionInput)="searched.emit($event)"
      (ionCancel)="cancelled.emit()"
    />
  `,
})
export class ToolbarSearchComponent {
  readonly searched = output<SearchbarCustomEvent>();
  readonly cancelled = output<void>();

  private readonly searchbar = viewChild.required<ElementRef<HTMLIonSearchbarElement>>('searchbar');

  constructor() {
    defineSearchbar();
    afterNextRender(() => setTimeout(() => this.searchbar().nativeElement.setFocus(), FOCUS_DELAY));
  }
}
