import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { RootDataEntity } from '@data/model/root-data-entity';
import { DataStateComponent } from '@data/quality/data-state.component';
import { EditedPage } from '@shared/editor/edited-page';
import { SharedModule } from '@shared/shared.module';

export interface EditorAction {
  text: string;
  run: () => unknown;
}

/** At the end of a record's toolbar: whether it waits to be sent, and the menu that deletes and resets it. */
@Component({
  selector: 'app-data-options',
  imports: [DataStateComponent, SharedModule],
  templateUrl: './data-options.component.html',
  styles: ':host { display: contents }',
  // Shows the state of its editor, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class DataOptions {
  readonly editor = input.required<EditedPage & { readonly data: RootDataEntity | null }>();
  /** Offered by the menu as well. */
  readonly actions = input<readonly EditorAction[]>([]);
}
