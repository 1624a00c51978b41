import { AsyncPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, input, viewChild } from '@angular/core';
import { IonSpinner } from '@ionic/angular';
import { EditedPage } from '@shared/editor/edited-page';
import { ResetOption } from '@shared/toolbar/reset-option.component';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';

/** The title of an `OnlineEditor`; on phones, also Save and Reset. */
@Component({
  selector: 'app-online-toolbar',
  imports: [AsyncPipe, IonSpinner, ResetOption, ToolbarComponent],
  template: `
    <app-toolbar
      [title]="editor().title$ | async"
      [defaultBackHref]="editor().defaultBackHref"
      [hasValidate]="!editor().loading && editor().dirty"
      (onValidate)="editor().save($event)"
    >
      @if (editor().loading) {
        <ion-spinner slot="end" />
      }
      <app-reset-option
        slot="end"
        [canReset]="editor().canReset"
        (reset)="editor().cancel($event)"
      />
    </app-toolbar>
  `,
  // Shows the state of its editor, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class OnlineToolbar {
  readonly editor = input.required<EditedPage>();

  readonly toolbar = viewChild.required(ToolbarComponent);
}
