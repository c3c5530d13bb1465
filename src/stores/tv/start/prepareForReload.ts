import { inTime } from '../../../lib/inTime';
import { collectDeviceInfoForBackend } from '../../../services/device/deviceInfo';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { pairingPolling } from '../../../services/pairing/PairingPolling';
import { stuckStateWatchdog } from '../../../services/pairing/StuckStateWatchdog';
import type { TVStoreApi, TVStoreState } from '../state';
import { stopTimers } from '../stopTimers';

const log = getLogger('tv-store');

const DECODER_RELEASE_MS = 5_000;
const LONGEST_WAIT_FOR_DECODER_MS = 3_000;

/**
 * The action that brings the screen to rest before its logic is restarted, in phases between which an abort is heard.
 * Whoever calls it and then doesn't get the restart calls `resumeAfterShutdown`.
 */
export function createPrepareForReload(store: TVStoreApi): (signal?: AbortSignal) => Promise<void> {
  return async (signal) => {
    if (store.getState()._isPreparingReload) {
      log.warn('⚠️ prepareForReload already in progress - ignoring duplicate call');
      return;
    }
    // Players pause when they see this, and the one that holds the decoder lets go of it.
    store.setState({ _isPreparingReload: true, isShuttingDown: true, ...expectDecoderRelease() });
    let isReady = false;
    try {
      for (const phase of [stopWork, releaseDecoder, forgetConnection]) {
        if (signal?.aborted) {
          log.warn('prepareForReload aborted', { reason: 'timeout' });
          return;
        }
        await phase(store);
      }
      isReady = true;
      log.info('✅ prepareForReload complete - Ready for reload');
    } finally {
      store.setState({ _isPreparingReload: false, isShuttingDown: isReady });
    }
  };
}

/** Takes the shutdown back when no restart followed: the screen must not stay dark and offline. */
export async function resumeAfterShutdown(store: TVStoreApi): Promise<void> {
  store.setState({ isShuttingDown: false, _isPreparingReload: false });
  mediaCacheService.setDownloadsEnabled(true);
  await store.getState().initialize(collectDeviceInfoForBackend());
  store.getState().connect();
}

/** Settles by itself when no player answers. */
function expectDecoderRelease(): Pick<TVStoreState, '_decoderReleasePromise' | '_decoderReleaseResolver'> {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  return {
    _decoderReleasePromise: inTime(released, DECODER_RELEASE_MS, undefined),
    _decoderReleaseResolver: release,
  };
}

async function stopWork(store: TVStoreApi): Promise<void> {
  mediaCacheService.setDownloadsEnabled(false);
  store.getState().stopMediaSyncScheduler();
  // It would take the rest for being stuck, and reconnect.
  stuckStateWatchdog.clear();
  pairingPolling.stop();
  stopTimers(store, '_pairingMetadataInterval', '_priceTableFetchTimeout');
  store.getState()._webSocketService?.disconnect();
}

async function releaseDecoder(store: TVStoreApi): Promise<void> {
  const { _decoderReleasePromise } = store.getState();
  if (_decoderReleasePromise) await inTime(_decoderReleasePromise, LONGEST_WAIT_FOR_DECODER_MS, undefined);
  store.setState({ _decoderReleasePromise: null, _decoderReleaseResolver: null });
}

async function forgetConnection(store: TVStoreApi): Promise<void> {
  store.setState({ tvState: 'initializing' });
}
