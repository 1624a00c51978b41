import { concatMap, Observable, Subscription } from 'rxjs';
import { sleep } from '@core/functions';
import { ShowToastOptions } from '@core/messages/toasts';
import { StorageMigration } from '@core/storage/storage.service';

type ShowToast = (options: ShowToastOptions) => Promise<HTMLIonToastElement>;

/** Long enough to be read, however quick the move was. */
const MIN_DURATION_MS = 2000;

/** Tells the user that the data of an earlier version is being moved, and how that ended. */
export function showMigrationToasts(
  migrations: Observable<StorageMigration>,
  showToast: ShowToast,
): Subscription {
  let begin = 0;
  let toast: HTMLIonToastElement | undefined;
  const tell = async (migration: StorageMigration) => {
    if (migration === 'started') {
      begin = Date.now();
      toast = await showToast({ message: 'INFO.DATA_MIGRATION_STARTED', duration: 30_000 });
      return;
    }
    const succeeded = migration === 'succeeded';
    if (succeeded) await sleep(MIN_DURATION_MS - (Date.now() - begin));
    await toast?.dismiss();
    await showToast({
      message: succeeded ? 'INFO.DATA_MIGRATION_SUCCEED' : 'ERROR.DATA_MIGRATION_FAILED',
      type: succeeded ? 'info' : 'error',
      showCloseButton: true,
    });
  };
  return migrations.pipe(concatMap(tell)).subscribe({
    error: (error) => console.error('[platform] Unable to tell of the migration', error),
  });
}
