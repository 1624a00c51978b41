/*
 * Puts a reset entry behind a menu button, for small screens. While `canReset` is false, neither
 * the button nor the menu is rendered. The host has `display: contents`, so it makes no box of its
 * own and the button is laid out as if it stood there directly.
 */
import { Component, input, output } from '@angular/core';
import { MatIcon } from '@angular/material/icon';
import { MatMenu, MatMenuItem, MatMenuTrigger } from '@angular/material/menu';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { TitleDirective } from '@shared/toolbar/title.directive';

/** The Reset of phones, which have no footer: `<app-reset-option slot="end" [canReset]="canReset" (reset)="cancel($event)" />`. */
@Component({
  selector: 'app-reset-option',
  imports: [
    IonButton,
    MatIcon,
    MatMenu,
    MatMenuItem,
    MatMenuTrigger,
    TitleDirective,
    TranslatePipe,
  ],
  template: `
    @if (canReset()) {
      <ion-button [matMenuTriggerFor]="menu" appTitle="COMMON.BTN_OPTIONS">
        <mat-icon slot="icon-only">more_vert</mat-icon>
      </ion-button>
      <mat-menu #menu>
        <button mat-menu-item type="button" (click)="reset.emit($event)">
          <mat-icon>refresh</mat-icon>
          {{ 'COMMON.BTN_RESET' | translate }}
        </button>
      </mat-menu>
    }
  `,
  styles: ':host { display: contents }',
  host: { class: 'visible-xs visible-sm visible-mobile' },
})
export class ResetOption {
  readonly canReset = input.required<boolean>();
  /**
   * Carries the click on the menu entry; the click that opens the menu is not reported.
   */
  readonly reset = output<Event>();
}
