/** What a connected screen tells the server of its media, its picture and its radio. */
import { EVENT } from '../../constants/events';
import { guarded, guardedSync } from '../../lib/guarded';
import { getLogger } from '../../services/logging/getLogger';
import { getStaleUrlRecoveryService } from '../../services/playlist/staleUrlRecovery';
import { mediaCacheService } from '../../services/mediaCacheService';
import { batchQueueService } from '../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../services/queue/downloadEventQueueService';
import { sendRadioState } from '../../services/radio/radioService';
import { useOrientationStore } from '../orientationStore';
import type { TVStoreApi } from './state';

const log = getLogger('tv-store');

/** Sends what waited for a connection on which the server knows the screen. */
export function flushAuthedQueues(tag: string): void {
  void guarded(log.warn, `Falha ao drenar downloadEventQueue [${tag}]`, () =>
    downloadEventQueueService.flushPendingEvents(),
  );
  void guarded(log.warn, `Falha ao drenar batchQueue [${tag}]`, () => batchQueueService.flush());
}

/**
 * How the picture is turned, which media are on the disk, which radio configuration is applied and which of its sounds
 * are missing.
 */
export function tellWhatIsThere(store: TVStoreApi): void {
  useOrientationStore.getState().sendOrientationStatus(true);
  const { tvId } = store.getState();
  void guarded(log.error, 'Erro ao enfileirar MEDIA_STATUS_SYNC', async () => {
    const medias = await mediaCacheService.getDownloadedMediaStatusList();
    if (medias.length === 0) return;
    const timestamp = new Date().toISOString();
    await downloadEventQueueService.enqueue(EVENT.MEDIA_STATUS_SYNC, { medias, timestamp, tvId });
  });
  guardedSync(log.warn, 'Falha ao reportar RADIO_STATE', sendRadioState);
}

/** Has the media cache tell the server what it downloads. */
export function reportDownloads(store: TVStoreApi): void {
  const report = (type: string, event: object) =>
    void downloadEventQueueService.enqueue(type, { ...event, tv_id: store.getState().tvId });

  guardedSync(log.warn, 'Erro ao configurar relatos de download', () => {
    mediaCacheService.setDownloadStartedCallback((event) => report(EVENT.MEDIA_DOWNLOAD_STARTED, event));
    mediaCacheService.setDownloadCompletedCallback((event) => report(EVENT.MEDIA_DOWNLOAD_COMPLETED, event));
    mediaCacheService.setDownloadFailedCallback((event) => {
      report(EVENT.MEDIA_DOWNLOAD_FAILED, event);
      void getStaleUrlRecoveryService().handleDownloadFailure(
        { mediaId: event.media_id, errorCode: event.error_code, isPermanent: event.is_permanent },
        (reason) => store.getState().refreshMediasNow(reason, true),
      );
    });
  });
}
