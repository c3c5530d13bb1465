import { getLogger } from '../../../services/logging/getLogger';

const log = getLogger('pairing-polling');

/**
 * What outlives one run of polling: whether no further run may start, and how often the running one has asked.
 * Apart from the polling itself because the factory reset clears it, and the polling can lead to a factory reset.
 */
export const pollingLatch = { isStopped: false, polls: 0 };

export function isPairingPermanentlyStopped(): boolean {
  return pollingLatch.isStopped;
}

/** Lets polling run for the next code. */
export function clearPairingPermanentStop(): void {
  if (pollingLatch.isStopped || pollingLatch.polls > 0) {
    log.info('clearPairingPermanentStop: resetando flag permanently_stopped');
  }
  pollingLatch.isStopped = false;
  pollingLatch.polls = 0;
}
