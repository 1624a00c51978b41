import { Directive } from '@angular/core';
import { Alerts } from '@core/messages/alerts';
import { Entity } from '@core/model';
import { LeavablePage } from '@shared/routing/unsaved-changes.guard';
import { AppTable } from './app-table';

/** Base of the pages that are one table edited in place: who leaves one decides about the rows that are not saved. */
@Directive()
export abstract class AppTablePage<T extends Entity, F = unknown>
  extends AppTable<T, F>
  implements LeavablePage
{
  async confirmLeave(): Promise<boolean> {
    // What is on its way to the server can no longer be given up.
    await this.saveUnderWay?.catch(() => undefined);
    if (!this.dirty) return true;
    const save = await Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate);
    return save ? this.savePending() : save === false;
  }
}
