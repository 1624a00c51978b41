/*
 * Settles which server the application talks to. The sources are tried in a fixed order, and the
 * user is asked when the others give nothing. The question is a modal fed by two streams: its
 * refresh requests go out through a subject, and lists of servers come back through an observable
 * built on that subject. The same question can be put at another time through `ask`, and may then
 * be cancelled.
 */
import { DOCUMENT, Injectable, inject } from '@angular/core';
import { ModalController } from '@ionic/angular/modal-controller';
import { Platform } from '@ionic/angular/platform';
import { Subject, switchMap } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { DeviceKeyboard } from '@core/device/device-keyboard';
import { DeviceSplashScreen } from '@core/device/device-splash-screen';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Peer, readPeer } from './peer';

export interface SelectPeerOptions {
  canCancel?: boolean;
  allowSelectDownPeer?: boolean;
}

/** Finds the server to talk to: the one used before, the build's, the page's own, or the one that the user picks. */
@Injectable({ providedIn: 'root' })
export class PeerFinder {
  private readonly environment = inject(ENVIRONMENT);
  private readonly settings = inject(LocalSettingsService);
  private readonly modalController = inject(ModalController);
  private readonly keyboard = inject(DeviceKeyboard);
  private readonly splashScreen = inject(DeviceSplashScreen);
  private readonly platform = inject(Platform);
  private readonly location = inject(DOCUMENT).location;

  /**
   * Each `??` starts the next source only when the one before gave nothing. A stored or configured
   * peer is returned without a probe; `isAlive` is called for the page's own server alone.
   */
  async find(isAlive: (peer: Peer) => Promise<unknown>): Promise<Peer> {
    return (
      (await this.stored()) ??
      Peer.fromObject(this.environment.defaultPeer) ??
      (await this.ownServer(isAlive)) ??
      (await this.askUntilChosen())
    );
  }

  /** The peer that was used last, nothing when its address can't be read. */
  async stored(): Promise<Peer | undefined> {
    const { peerUrl } = await this.settings.ready();
    const peer = readPeer(peerUrl);
    if (peerUrl && !peer) {
      console.error(`[network] Ignoring the stored peer, which is not an address: ${peerUrl}`);
    }
    return peer;
  }

  defaultPeers(): Peer[] {
    return (this.environment.defaultPeers ?? []).map((peer) => Peer.fromObject(peer));
  }

  async ask({ canCancel = true, allowSelectDownPeer = true }: SelectPeerOptions = {}): Promise<
    Peer | undefined
  > {
    const onRefresh = new Subject<unknown>();
    // A refresh reads the offered peers anew, and `switchMap` drops a list that a later request
    // has overtaken.
    const peers = onRefresh.pipe(switchMap(async () => this.offeredPeers()));
    const { SelectPeerModal } = await import('./select-peer.modal');
    const modal = await this.modalController.create({
      component: SelectPeerModal,
      componentProps: { canCancel, allowSelectDownPeer, onRefresh, peers },
      backdropDismiss: canCancel,
    });
    await this.keyboard.hide();
    await modal.present();
    // Must follow `present`: the modal subscribes to `peers` when it is initialised, and a plain
    // subject doesn't replay, so an earlier request would be lost and no list would come.
    onRefresh.next(undefined);
    // There is no data when the modal closes without a pick, as on cancel.
    const { data } = await modal.onWillDismiss<Peer>();
    onRefresh.complete();
    return data;
  }

  /** With the page's own server, which may only have been silent for a moment. */
  private offeredPeers(): Peer[] {
    const own = this.ownPeer();
    // The own server goes first and isn't repeated: own A with defaults A and B gives A, B.
    const others = this.defaultPeers().filter(({ url }) => url !== own?.url);
    return own ? [own, ...others] : others;
  }

  /** Nothing in the packaged application: the address of its pages is the phone itself. */
  private ownPeer(): Peer | undefined {
    const { protocol, host } = this.location;
    if (!protocol.startsWith('http') || this.platform.is('capacitor')) return undefined;
    return Peer.parseUrl(`${protocol}//${host}${this.environment.baseUrl}`);
  }

  private async ownServer(isAlive: (peer: Peer) => Promise<unknown>): Promise<Peer | undefined> {
    const peer = this.ownPeer();
    // `isAlive` has to resolve to something falsy for a dead server. A rejection would end `find`
    // before the user is asked.
    return peer && (await isAlive(peer)) ? peer : undefined;
  }

  private async askUntilChosen(): Promise<Peer> {
    // The splash screen would otherwise stay over the question.
    await this.splashScreen.hide();
    // A modal closed without a peer is opened again, so this resolves only with a peer.
    for (;;) {
      console.info('[network] No peer defined. Asking user to choose a peer.');
      const peer = await this.ask({ canCancel: false, allowSelectDownPeer: false });
      if (peer) return peer;
    }
  }
}
