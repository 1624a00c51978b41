import { EditorFooter } from '@shared/editor/editor-footer.component';
import { EditorTabs } from '@shared/editor/editor-tabs.directive';
import { EditorToolbar } from '@shared/editor/editor-toolbar.component';
import { EntityMetadataComponent } from '@shared/editor/entity-metadata.component';
import { OwnTurn } from '@shared/editor/own-turn.directive';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { ReadOnlyNotice } from '@shared/editor/read-only-notice.component';
import { SharedModule } from '@shared/shared.module';
import { ResetOption } from '@shared/toolbar/reset-option.component';

/** What the template of an editor's page needs. */
export const EDITOR_IMPORTS = [
  EditorFooter,
  EditorTabs,
  EditorToolbar,
  EntityMetadataComponent,
  OwnTurn,
  ResetOption,
  SharedModule,
  TabLabelComponent,
  ReadOnlyNotice,
] as const;
