/** The store's side of the pairing code, which belongs to the socket's `PairingCodeManager`. */
import { getLogger } from '../../../services/logging/getLogger';
import type { ShownPairingCode } from '../../../services/websocket/PairingCodeManager';
import { recoverByDevice } from '../login/recoverByDevice';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/** Shows a code that the server has sent of its own accord. */
export function showPairingCode(store: TVStoreApi, code: string): void {
  store.getState()._webSocketService?.pairing.handlePairingCodeReceived(code);
}

interface CodeRequest {
  /** The code that the screen has is of no use any more, whatever its age. */
  isReplacement?: boolean;
}

/**
 * Gets a code from the server and shows it. False when there is none to be had now: the manager tells why, and tries
 * again. Never rejects.
 */
export async function requestAndShowCode(
  store: TVStoreApi,
  context: string,
  { isReplacement = false }: CodeRequest = {},
): Promise<boolean> {
  const { pairing } = store.getState()._webSocketService ?? {};
  log.debug('Código de pareamento solicitado', { context, isReplacement });
  const request = isReplacement
    ? pairing?.forceNewPairingCodeGeneration()
    : pairing?.ensurePairingCodeGeneration();
  return Boolean(await request?.catch(() => null));
}

export function mirrorPairingCode(store: TVStoreApi, shown: ShownPairingCode): void {
  const { pairingCode, connected } = store.getState();
  const isNew = shown.pairingCode !== '' && shown.pairingCode !== pairingCode;
  store.setState(isNew ? { ...shown, error: null } : shown);
  if (isNew && connected) void lookForOldPairing(store);
}

/** A server that has forgotten the screen for a while takes it back without anybody typing the code. */
async function lookForOldPairing(store: TVStoreApi): Promise<void> {
  if ((await recoverByDevice(store)) !== 'known') return;
  // The next connection begins with the login.
  store.getState().requestReconnect('recovered_by_device', { forceDisconnect: true });
}
