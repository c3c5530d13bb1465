import { inTime } from '../../../lib/inTime';
import { collectDeviceInfoForBackend } from '../../../services/device/deviceInfo';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { clearStuckStateWatchdog } from '../pairingPollingService';
import type { GetTVStore, SetTVStore, TVStoreState } from '../state';
import { stopTimers } from '../stopTimers';

const log = getLogger('tv-store');

const DECODER_RELEASE_MS = 5_000;
const LONGEST_WAIT_FOR_DECODER_MS = 3_000;

/**
 * The action that brings the screen to rest before its logic is restarted, in phases between which an abort is heard.
 * Whoever calls it and then doesn't get the restart calls `resumeAfterShutdown`.
 */
export function createPrepareForReload(
  set: SetTVStore,
  get: GetTVStore,
): (signal?: AbortSignal) => Promise<void> {
  return async (signal) => {
    if (get()._isPreparingReload) {
      log.warn('⚠️ prepareForReload already in progress - ignoring duplicate call');
      return;
    }
    // Players pause when they see this, and the one that holds the decoder lets go of it.
    set({ _isPreparingReload: true, isShuttingDown: true, ...expectDecoderRelease() });
    let isReady = false;
    try {
      for (const phase of [stopWork, releaseDecoder, forgetConnection]) {
        if (signal?.aborted) {
          log.warn('prepareForReload aborted', { reason: 'timeout' });
          return;
        }
        await phase(set, get);
      }
      isReady = true;
      log.info('✅ prepareForReload complete - Ready for reload');
    } finally {
      set({ _isPreparingReload: false, isShuttingDown: isReady });
    }
  };
}

/** Takes the shutdown back when no restart followed: the screen must not stay dark and offline. */
export async function resumeAfterShutdown(set: SetTVStore, get: GetTVStore): Promise<void> {
  set({ isShuttingDown: false, _isPreparingReload: false });
  mediaCacheService.setDownloadsEnabled(true);
  await get().initialize(collectDeviceInfoForBackend());
  get().connect();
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

async function stopWork(set: SetTVStore, get: GetTVStore): Promise<void> {
  mediaCacheService.setDownloadsEnabled(false);
  get().stopMediaSyncScheduler();
  // It would take the rest for being stuck, and reconnect.
  clearStuckStateWatchdog();
  stopTimers(set, get, '_pairingMetadataInterval', '_priceTableFetchTimeout');
  get()._webSocketService?.disconnect();
}

async function releaseDecoder(set: SetTVStore, get: GetTVStore): Promise<void> {
  const { _decoderReleasePromise } = get();
  if (_decoderReleasePromise) await inTime(_decoderReleasePromise, LONGEST_WAIT_FOR_DECODER_MS, undefined);
  set({ _decoderReleasePromise: null, _decoderReleaseResolver: null });
}

async function forgetConnection(set: SetTVStore): Promise<void> {
  set({ connected: false, connecting: false, _isConnecting: false, tvState: 'initializing' });
}
