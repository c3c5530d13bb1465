import { getLogger } from '../../../services/logging/getLogger';
import { batchQueueService } from '../../../services/queue/batchQueueService';
import type { TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';

const log = getLogger('tv-store');

/** A dashboard that goes away without a word must not leave the screen reporting every step for good. */
const STREAMING_SAFETY_MS = 600_000;

/** While somebody watches the screen on a dashboard, its status goes out at every step and not in batches. */
export function startStreaming(store: TVStoreApi): void {
  stopTimers(store, '_streamingModeTimeout');
  const _streamingModeTimeout = setTimeout(() => {
    log.warn('Streaming safety timeout fired — reverting to IDLE');
    stopStreaming(store);
  }, STREAMING_SAFETY_MS);
  store.setState({ _streamingModeTimeout });
  batchQueueService.setStreamingMode('streaming');
}

export function stopStreaming(store: TVStoreApi): void {
  stopTimers(store, '_streamingModeTimeout');
  batchQueueService.setStreamingMode('idle');
}
