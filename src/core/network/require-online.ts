import { NetworkService } from '@core/network/network.service';

/** For what only a server can do: tries to reach it again, and fails when that is in vain. */
export async function requireOnline(network: NetworkService): Promise<void> {
  if (network.online) return;
  await network.tryOnline({ showLoadingToast: false, showOnlineToast: false });
  if (network.offline) throw { message: 'ERROR.NETWORK_REQUIRED' };
}
