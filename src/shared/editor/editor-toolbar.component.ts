import { AsyncPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, input, viewChild } from '@angular/core';
import { IonSpinner } from '@ionic/angular';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { EditedPage } from './edited-page';

/** The title of a record's page; on phones, also the way to save it. Buttons in its slot "end" stand at the right. */
@Component({
  selector: 'app-editor-toolbar',
  imports: [AsyncPipe, IonSpinner, ToolbarComponent],
  template: `
    <app-toolbar
      [title]="editor().title$ | async"
      [defaultBackHref]="editor().defaultBackHref"
      [hasClose]="!editor().loading && !editor().canSave"
      [hasValidate]="editor().canSave"
      (onClose)="editor().close($event)"
      (onValidate)="editor().save($event)"
      (onValidateAndClose)="editor().saveAndClose($event)"
    >
      @if (editor().loading) {
        <ion-spinner slot="end" />
      }
      <ng-content ngProjectAs="[slot=end]" />
    </app-toolbar>
  `,
  // Shows the state of its editor, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class EditorToolbar {
  readonly editor = input.required<EditedPage>();

  readonly toolbar = viewChild.required(ToolbarComponent);
}
