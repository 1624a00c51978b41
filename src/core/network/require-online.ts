import { appError } from '@core/functions';
import { NetworkService } from '@core/network/network.service';

/** With a code, lists show it, too. */
const NETWORK_REQUIRED = appError('UNREACHABLE_NETWORK_ERROR', 'ERROR.NETWORK_REQUIRED');

/** For what only a server can do: tries to reach it again, and fails when that is in vain. */
export async function requireOnline(network: NetworkService): Promise<void> {
  if (!(await isReachable(network))) throw NETWORK_REQUIRED;
}

/** The same for a tap: false when the user has been told. The action can be tried again from the message. */
export async function goOnline(network: NetworkService, action: () => unknown): Promise<boolean> {
  const isOnline = await isReachable(network);
  if (!isOnline) void network.showOfflineToast({ onRetrySuccess: () => void action() });
  return isOnline;
}

async function isReachable(network: NetworkService): Promise<boolean> {
  if (network.offline) await network.tryOnline({ showLoadingToast: false, showOnlineToast: false });
  return !network.offline;
}
