import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { guarded } from '../../../lib/guarded';
import { inTime } from '../../../lib/inTime';
import { uptimeMs } from '../../../lib/Stopwatch';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { copyMark } from './copyMark';
import { makeRoomFor } from './forgetOwner';
import { beginSession, storeLogin } from './session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/** Between two questions of a screen that the server doesn't know. */
const PAUSE = { baseMs: 120_000, maxMs: 3_600_000 };

/** A disk that doesn't answer must not keep a screen from its account. */
const LONGEST_READ_MS = 10_000;

/** "unanswered": nothing is known, whatever came in the answer's place. */
export type DeviceAnswer = 'known' | 'unknown' | 'unanswered';

/**
 * For a screen that has lost its storage, was off when it was paired, or whose login is refused: the server may know the
 * device, and then gives it another login. A screen that was removed doesn't ask: nobody wants its old pairing back.
 */
export async function recoverByDevice(store: TVStoreApi): Promise<DeviceAnswer> {
  if (await inTime(copyMark.read(), LONGEST_READ_MS, null)) return 'unknown';
  const { removalInProgress, _wasRemoved, _deviceMisses: misses, _deviceMissedAt } = store.getState();
  if (removalInProgress || _wasRemoved) return 'unknown';
  const pauseMs = computeBackoffDelay({ attempt: misses, ...PAUSE });
  if (misses > 0 && uptimeMs() - _deviceMissedAt < pauseMs) return 'unknown';

  const pairing = await guarded(log.warn, 'Tentativa de recovery por device falhou (não crítico)', () =>
    tvIdentityManager.tryRecoverFromServer(),
  );
  if (pairing === undefined) return 'unanswered';
  if (!pairing || store.getState().removalInProgress) {
    store.setState({ _deviceMisses: misses + 1, _deviceMissedAt: uptimeMs() });
    return 'unknown';
  }
  log.info('Pareamento recuperado via fingerprint do dispositivo', {
    tvId: pairing.tvId,
    recoveryCount: pairing.recoveryCount,
  });
  await makeRoomFor(store, pairing.userId);
  beginSession(store, pairing);
  await storeLogin(store, pairing);
  // It has ended with the login of another account, and while the connection stands nobody else starts it again.
  if (!store.getState().isScreenLocked) store.getState().startMediaSyncScheduler();
  return 'known';
}
