import { ChangeDetectionStrategy, Component, input, viewChild } from '@angular/core';
import { IonFooter } from '@ionic/angular';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { FormButtonsBar } from '@shared/toolbar/form-buttons-bar.component';
import { EditedPage } from './edited-page';

/** What went wrong, Reset and Save, where the screen has room for a footer. */
@Component({
  selector: 'app-editor-footer',
  imports: [ErrorLineComponent, FormButtonsBar, IonFooter],
  template: `
    <ion-footer class="hidden-xs hidden-sm hidden-mobile">
      <form-buttons-bar
        [disabled]="!editor().canSave"
        [disabledCancel]="!editor().canReset"
        (onCancel)="editor().cancel($event)"
        (onSave)="editor().save($event)"
      >
        <app-error-line [error]="editor().error" />
      </form-buttons-bar>
    </ion-footer>
  `,
  // Shows the state of its editor, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class EditorFooter {
  readonly editor = input.required<EditedPage>();

  readonly buttonsBar = viewChild.required(FormButtonsBar);
}
