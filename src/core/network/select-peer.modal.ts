/*
 * Probes the offered servers and lets the user pick one or type an address. Lists arrive through
 * `peers`; every server in them is asked for its node information at once, and the rows grow as
 * answers come in. The probe writes what it learned into the peer itself, and the later checks of
 * reachability and version read it from there. Both ways of choosing end in `selectPeer`, which
 * closes the modal with the peer.
 */
import { HttpClient } from '@angular/common/http';
import { Component, DestroyRef, Input, OnInit, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import {
  IonAvatar,
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSpinner,
  IonTitle,
  IonToolbar,
  ModalController,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBack, closeCircle, desktop, refresh, warning } from 'ionicons/icons';
import { Observable, Subject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { VersionUtils, compareValues } from '@core/functions';
import { NodeInfoUtils } from './node-info';
import { Peer, readPeer } from './peer';

/** Lists the known servers as they answer, and closes with the one that the user picks. */
@Component({
  selector: 'select-peer-modal',
  templateUrl: './select-peer.modal.html',
  styleUrl: './select-peer.modal.scss',
  imports: [
    IonAvatar,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    IonTitle,
    IonToolbar,
    MatFormFieldModule,
    MatInputModule,
    ReactiveFormsModule,
    TranslatePipe,
  ],
})
export class SelectPeerModal implements OnInit {
  private readonly http = inject(HttpClient);
  private readonly modalController = inject(ModalController);
  private readonly destroyRef = inject(DestroyRef);

  /** Who must choose may also type an address. Others do so in the settings. */
  @Input() canCancel = true;
  /** A peer that doesn't answer, or is too old, may be picked. */
  @Input() allowSelectDownPeer = true;
  /** Fired when the user asks for a refresh; a new list comes through `peers`. */
  @Input() onRefresh?: Subject<unknown>;
  @Input() peers?: Observable<Peer[]>;

  protected readonly peerMinVersion = inject(ENVIRONMENT).peerMinVersion;
  /**
   * True from the start, as the first list is still to come.
   */
  protected readonly loading = signal(true);
  protected readonly displayedPeers = signal<Peer[]>([]);
  protected readonly address = new FormControl('', { nonNullable: true });

  constructor() {
    addIcons({ arrowBack, closeCircle, desktop, refresh, warning });
  }

  ngOnInit(): void {
    this.peers
      ?.pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((peers) => void this.refreshPeers(peers));
  }

  selectPeer(peer: Peer): void {
    // When unusable servers are barred, a peer must have answered and be recent enough. A tap on
    // another row does nothing.
    if (!this.allowSelectDownPeer && !(peer.reachable && this.isCompatible(peer))) return;
    console.info(`[select-peer-modal] Selected peer: {url: '${peer.url}'}`);
    void this.modalController.dismiss(peer);
  }

  /** Most people leave out how an address begins. */
  async useAddress(): Promise<void> {
    const { value } = this.address;
    const peer = readPeer(value) ?? readPeer(`https://${value.trim()}`);
    if (!peer) return this.refuseAddress('SETTINGS.ERROR.PEER_NOT_VALID');
    this.loading.set(true);
    // Has to be awaited: the status and version checked below are set by this probe.
    await this.refreshPeer(peer);
    this.loading.set(false);
    if (!peer.reachable) this.refuseAddress('NETWORK.PEER.OFFLINE');
    else if (!this.isCompatible(peer)) {
      this.refuseAddress('NETWORK.PEER.SELECT_MODAL.NOT_COMPATIBLE_HELP');
    } else this.selectPeer(peer);
  }

  cancel(): void {
    void this.modalController.dismiss();
  }

  refresh(event: unknown): void {
    this.loading.set(true);
    // The new list comes back through `peers`, and `refreshPeers` ends the loading state.
    this.onRefresh?.next(event);
  }

  isCompatible({ softwareVersion }: Peer): boolean {
    // Without a minimum every server will do. With one, a server that tells no version is refused.
    if (!this.peerMinVersion) return true;
    return !!softwareVersion && VersionUtils.isCompatible(this.peerMinVersion, softwareVersion);
  }

  async refreshPeers(peers: Peer[]): Promise<void> {
    // Belongs to this run alone: the rows of an earlier run stay until the first answer of this
    // one replaces them.
    const answered: Peer[] = [];
    // One silent server doesn't hold back the others, and a failed probe doesn't reject, so the
    // loading state ends once all have answered or failed.
    await Promise.all(
      peers.map(async (peer) => {
        await this.refreshPeer(peer);
        // The modal may have been closed while the request was under way.
        if (this.destroyRef.destroyed) return;
        answered.push(peer);
        // The copy is needed because `sort` works in place, and a signal set to the same array
        // wouldn't notify the template.
        this.displayedPeers.set([...answered.sort(byReachability)]);
      }),
    );
    this.loading.set(false);
  }

  /**
   * Changes the given peer and turns a failure into the status DOWN instead of a rejection. An
   * empty answer counts as a failure too, as taking it apart throws inside the `try`.
   */
  async refreshPeer(peer: Peer): Promise<void> {
    try {
      const info = await NodeInfoUtils.getNodeInfo(this.http, peer);
      const { softwareName, softwareVersion, nodeLabel: label, nodeName: name } = info;
      Object.assign(peer, { status: 'UP', softwareName, softwareVersion, label, name });
    } catch (error) {
      peer.status = 'DOWN';
      if (!this.destroyRef.destroyed) {
        console.error(`[select-peer] ${(error as Error).message}`);
      }
    }
  }

  private refuseAddress(reason: string): void {
    // The error lasts until the text changes, which validates the field anew. It is marked as
    // touched because Material shows errors of an untouched field only after a submit.
    this.address.setErrors({ reason });
    this.address.markAsTouched();
  }
}

function byReachability(a: Peer, b: Peer): number {
  // With a down and b up the difference is 1 - 0 = 1, which puts b first. Equal states give 0 and
  // leave the order to the address.
  return Number(b.reachable) - Number(a.reachable) || compareValues(a.hostAndPort, b.hostAndPort);
}
