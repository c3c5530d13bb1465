import { errorText } from '../../../lib/errorText';
import { inTime } from '../../../lib/inTime';
import { Stopwatch } from '../../../lib/Stopwatch';
import { collectDeviceInfoForBackend } from '../../../services/device/deviceInfo';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import type { TVStoreApi, TVStoreState } from '../state';
import { stopTimers } from '../stopTimers';
import { restWorkers, startWorkers } from '../workers/workers';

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
    log.info('🔄 Iniciando prepareForReload - 6 fases de shutdown coordenado');
    // Players pause when they see this, and the one that holds the decoder lets go of it.
    store.setState({ _isPreparingReload: true, isShuttingDown: true, ...expectDecoderRelease(store) });
    let isReady = false;
    const isAborted = (label: string) => {
      if (signal?.aborted) log.warn(`prepareForReload aborted at ${label}`, { reason: 'timeout' });
      return signal?.aborted ?? false;
    };
    try {
      if (isAborted('PHASE 2/3')) return;
      await stopWork(store);
      if (isAborted('PHASE 3/3.5')) return;
      await releaseDecoder(store);
      if (isAborted('PHASE 3.5/4')) return;
      isReady = true;
      log.info('✅ prepareForReload complete - Ready for reload');
    } catch (error) {
      log.error('❌ CRITICAL: prepareForReload FAILED', {
        error: errorText(error),
        ...(error instanceof Error && { errorType: error.name, stack: error.stack }),
      });
      throw error;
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
  await startWorkers(store);
}

/** Settles by itself when no player answers. */
function expectDecoderRelease({
  getState,
}: TVStoreApi): Pick<TVStoreState, '_decoderReleasePromise' | '_decoderReleaseResolver'> {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  return {
    _decoderReleasePromise: inTime(released, DECODER_RELEASE_MS, undefined, () => {
      const isAwaited = getState()._decoderReleasePromise !== null;
      if (isAwaited) log.warn('PHASE 1: Decoder release timeout (5s) - continuing anyway');
    }),
    _decoderReleaseResolver: release,
  };
}

async function stopWork(store: TVStoreApi): Promise<void> {
  stopTimers(store, '_priceTableFetchTimeout');
  store.getState()._webSocketService?.disconnect();
  await restWorkers(store);
}

async function releaseDecoder(store: TVStoreApi): Promise<void> {
  const { _decoderReleasePromise } = store.getState();
  if (_decoderReleasePromise) {
    const waiting = new Stopwatch();
    waiting.start();
    await inTime(_decoderReleasePromise, LONGEST_WAIT_FOR_DECODER_MS, undefined);
    log.info(`PHASE 3.5: Decoder released or timeout reached (${Math.round(waiting.elapsedMs)}ms)`);
  }
  store.setState({ _decoderReleasePromise: null, _decoderReleaseResolver: null });
}
