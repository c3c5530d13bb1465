import { guarded } from '../../../lib/guarded';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { beginSession, storeLogin } from '../session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/**
 * For a screen that has lost its storage, was off when it was paired, or lost the answer that renewed its login: the
 * server may know the device. A login that it gives and then refuses as well ends at a code: it is asked once after each pairing.
 */
export async function recoverByDevice(store: TVStoreApi): Promise<boolean> {
  const { removalInProgress, _hasAskedForDevice } = store.getState();
  if (removalInProgress || _hasAskedForDevice) return false;
  const pairing = await guarded(log.warn, 'O servidor não disse se conhece o dispositivo', () =>
    tvIdentityManager.tryRecoverFromServer(),
  );
  if (pairing === undefined) return false;
  const isAnswered = { _hasAskedForDevice: true };
  store.setState(isAnswered);
  if (!pairing || store.getState().removalInProgress) return false;
  log.info('Pareamento recuperado via fingerprint do dispositivo', {
    tvId: pairing.tvId,
    recoveryCount: pairing.recoveryCount,
  });
  beginSession(store, pairing);
  store.setState(isAnswered);
  await storeLogin(store, pairing);
  return true;
}
