/*
 * Sets up the inherited software editor for the Software entity, by handing its class, service,
 * validator and extra options to the base class. What is left here is how the page presents
 * itself: its icons, where back leads, its entry in the history and its address.
 */
import { Component, inject } from '@angular/core';
import { addIcons } from 'ionicons';
import { informationCircle, server } from 'ionicons/icons';
import { EXTRA_CONFIG_OPTIONS } from '@core/config/core-config-options';
import { Software } from '@core/config/software';
import { SoftwareService } from '@core/config/software.service';
import { escapeHtmlParameters } from '@core/functions';
import { HistoryPageReference } from '@core/settings/local-settings';
import { AbstractSoftwarePage } from '@referential/form/abstract-software.page';
import { OnlineToolbar } from '@referential/form/online-toolbar.component';
import { ReferentialForm } from '@referential/form/referential.form';
import { SoftwareValidatorService } from '@referential/form/software.validator';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';

/** Edits one program that works with the server, and its options. */
@Component({
  selector: 'app-software-page',
  templateUrl: './software.page.html',
  imports: [EDITOR_IMPORTS, OnlineToolbar, ReferentialForm],
  host: { class: 'ion-page' },
})
export class SoftwarePage extends AbstractSoftwarePage<Software> {
  constructor() {
    // A constructor runs in an injection context, so inject can be called within these arguments.
    // Without a provider for the extra options, null is passed instead of an error being thrown.
    super(
      Software,
      inject(SoftwareService),
      inject(SoftwareValidatorService),
      inject(EXTRA_CONFIG_OPTIONS, { optional: true }),
    );
    this.defaultBackHref = '/referential/list?entity=Software';
    this.historyIcon = { icon: 'server' };
    addIcons({ informationCircle, server });
  }

  protected override async computePageHistory(title: string): Promise<HistoryPageReference> {
    // Needs a loaded record: destructuring null would throw.
    const { label } = this.data!;
    return {
      ...(await super.computePageHistory(title)),
      title: this.translate.instant('CONFIGURATION.EDIT.TITLE', escapeHtmlParameters({ label })),
    };
  }

  /**
   * A record that isn't saved yet gets /referential/software/new.
   */
  protected override computePageUrl(id: number | 'new'): string {
    return `/referential/software/${id}`;
  }
}
