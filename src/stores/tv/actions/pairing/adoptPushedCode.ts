import type { GetTVStore } from '../../state';

/**
 * Hands a code that the server sent of its own accord to the pairing code manager. The countdown follows the
 * manager, and would soon bring back the code that the server has replaced.
 */
export function adoptPushedCode(get: GetTVStore, code: string): void {
  const service = get()._webSocketService;
  if (service && service.getPairingCodeState().code !== code) service.handlePairingCodeReceived(code);
}
