/*
 * Runs the retry loop on fake timers, with a network whose state is one BehaviorSubject, and
 * counts how often the code is asked for. The failure message holds no address, so the same
 * function is called again each time.
 */
import { TestBed } from '@angular/core/testing';
import { BehaviorSubject } from 'rxjs';
import { ConnectionType, NetworkService } from '@core/network/network.service';
import { PatientImport } from './patient-import';

describe('PatientImport', () => {
  afterEach(() => vi.useRealTimers());

  it('asks again at the next connection and each minute, not at once', async () => {
    vi.useFakeTimers();
    const status = new BehaviorSubject<ConnectionType>('wifi');
    const network = {
      onNetworkStatusChanges: status,
      get online() {
        return status.value !== 'none';
      },
    };
    TestBed.configureTestingModule({ providers: [{ provide: NetworkService, useValue: network }] });
    let isThere = false;
    const code = vi.fn(async () => {
      if (!isThere) throw new TypeError('Failed to fetch dynamically imported module');
      return 'code';
    });

    const loaded = TestBed.inject(PatientImport).load(code);
    await vi.advanceTimersByTimeAsync(59_000);
    // The replayed "wifi" was skipped and "none" fails the online check, so the count stays at 1.
    // The timer at 60 s makes it 2, and the next "wifi" brings the third call.
    status.next('none');
    await vi.advanceTimersByTimeAsync(0);
    expect(code).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(1000);
    expect(code).toHaveBeenCalledTimes(2);
    isThere = true;
    status.next('wifi');
    await expect(loaded).resolves.toBe('code');
  });
});
