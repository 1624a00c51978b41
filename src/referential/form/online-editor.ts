import { Directive, inject, ViewChild } from '@angular/core';
import { ENVIRONMENT } from '@core/config/environment';
import { Entity } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { DataServiceOptions } from '@core/services/data-service';
import { AppEntityEditor } from '@shared/editor/entity-editor';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { OnlineToolbar } from './online-toolbar.component';

/** Base of the pages that edit reference data, which is kept on the server alone. */
@Directive()
export abstract class OnlineEditor<T extends Entity> extends AppEntityEditor<T> {
  override debug = !inject(ENVIRONMENT).production;
  private readonly network = inject(NetworkService);
  @ViewChild(OnlineToolbar, { static: true }) private readonly onlineToolbar?: OnlineToolbar;

  override get appToolbar(): ToolbarComponent | undefined {
    return this.onlineToolbar?.toolbar() ?? super.appToolbar;
  }

  /** Never from the cache: nobody must edit what another one has changed meanwhile. */
  override load(id?: number, options?: DataServiceOptions): Promise<void> {
    return super.load(id, { ...options, fetchPolicy: 'network-only' });
  }

  /** Without a network, the save would wait without a word. */
  override async save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    if (this.dirty && this.network.offline) {
      this.setError({ message: 'ERROR.NETWORK_REQUIRED' });
      return false;
    }
    return super.save(event, options);
  }
}
