import { inject, Injectable } from '@angular/core';
import { defer, filter, firstValueFrom, race, retry, skip, timer } from 'rxjs';
import { NetworkService } from '@core/network/network.service';
import { repeatable } from './repeatable-import';

const RETRY_MS = 60_000;

/**
 * For code that nobody waits for. A first visit may lose the network before all of it is there: it is asked for again
 * at the next connection, and each minute.
 */
@Injectable({ providedIn: 'root' })
export class PatientImport {
  private readonly network = inject(NetworkService);

  /** `await patientImport.load(() => import('…'))`. Never fails. */
  load<T>(code: () => Promise<T>): Promise<T> {
    return firstValueFrom(defer(repeatable(code)).pipe(retry({ delay: () => this.nextChance() })));
  }

  private nextChance() {
    const connections = this.network.onNetworkStatusChanges.pipe(
      skip(1),
      filter(() => this.network.online),
    );
    return race(connections, timer(RETRY_MS));
  }
}
