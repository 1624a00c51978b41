/*
 * Builds the form group of the settings, with defaults for a missing record, and checks the server
 * address in two stages. Its syntax is checked at once; if that passes, the network service is
 * asked after a delay whether a server answers there. Offline, the second stage passes without a
 * request.
 */
import { inject, Injectable } from '@angular/core';
import { AbstractControl, ValidationErrors, ValidatorFn, Validators } from '@angular/forms';
import { map, Observable, of, switchMap, timer } from 'rxjs';
import { NetworkService } from '@core/network/network.service';
import { readPeer } from '@core/network/peer';
import { LocalSettings } from '@core/settings/local-settings';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

const PEER_CHECK_DELAY_MS = 500;

/**
 * An empty value passes here, because the required validator reports it already.
 */
const isPeerAddress: ValidatorFn = ({ value }) =>
  !value || readPeer(value) ? null : { peerUrl: true };

/** The form of this installation's settings. Its options are the business of the form that edits them. */
@Injectable({ providedIn: 'root' })
export class LocalSettingsValidatorService extends AppValidatorService<LocalSettings> {
  private readonly network = inject(NetworkService);

  override getFormGroupConfig(settings?: LocalSettings | null): FormGroupConfig {
    return {
      accountInheritance: [settings?.accountInheritance ?? true, Validators.required],
      locale: [settings?.locale ?? null, Validators.required],
      latLongFormat: [settings?.latLongFormat ?? null, Validators.required],
      usageMode: [settings?.usageMode ?? 'DESK', Validators.required],
      peerUrl: [
        settings?.peerUrl ?? null,
        [Validators.required, isPeerAddress],
        (control: AbstractControl) => this.peerAlive(control),
      ],
      properties: this.formBuilder.array([]),
    };
  }

  /** Whether a server answers at the address; not asked while offline. */
  peerAlive(control: AbstractControl): Observable<ValidationErrors | null> {
    // Evaluated at each run, so the control must be validated again when the network changes.
    if (this.network.offline) return of(null);
    // A newer value cancels the running check, so the request goes out after a pause in typing.
    return timer(PEER_CHECK_DELAY_MS).pipe(
      switchMap(() => this.network.checkPeerAlive(control.value)),
      map((nodeInfo) => {
        if (nodeInfo) return null;
        // Material shows errors on touched fields by default. With onlySelf, the parent group is
        // not marked.
        control.markAsTouched({ onlySelf: true });
        return { peerAlive: true };
      }),
    );
  }
}
