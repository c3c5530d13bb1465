/** What a connected screen tells the server of its own accord. */
import { EVENT } from '../../../../constants/events';
import { guarded, guardedSync } from '../../../../lib/guarded';
import { continuousLogBatcher } from '../../../../services/continuousLogBatcher';
import { deviceTelemetryService } from '../../../../services/deviceTelemetryService';
import { getLogger } from '../../../../services/logging/getLogger';
import { getStaleUrlRecoveryService } from '../../../../services/media/staleUrlRecovery';
import { mediaCacheService } from '../../../../services/mediaCacheService';
import { metricsBatcher } from '../../../../services/metricsBatcher';
import { batchQueueService } from '../../../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../../../services/queue/downloadEventQueueService';
import { healthEventBatcher } from '../../../../services/telemetry/healthEventBatcher';
import { systemEventBatcher } from '../../../../services/telemetry/systemEventBatcher';
import { sendToServer } from '../../sendToServer';
import type { GetTVStore } from '../../state';
import { canSendAuthenticatedMessages } from '../pairing/authenticatedWork';

const log = getLogger('tv-store');

/** Opens the way for what waited for a connection, and starts the workers that report over HTTP. */
export async function startReports(get: GetTVStore): Promise<void> {
  // Evaluated at each call against the current store, so a login or logout after the start takes
  // effect without setting the callbacks again.
  const maySend = () => canSendAuthenticatedMessages(get());

  // Each queue has a guard of its own, so trouble in this one doesn't keep the next one or the
  // uploaders from starting.
  await guarded(log.warn, 'Erro ao inicializar queue de eventos de download (pré-auth)', async () => {
    await downloadEventQueueService.initialize();
    // The event's own timestamp is passed along with it, since it may have waited in the queue for
    // a connection.
    downloadEventQueueService.setCallbacks(
      ({ type, data, timestamp }) => sendToServer(get, type, data, timestamp),
      maySend,
    );
  });
  await guarded(log.warn, 'Erro ao inicializar batchQueueService (não-crítico)', async () => {
    await batchQueueService.initialize();
    batchQueueService.setStreamingMode('idle');
    // The token is handed over as a function, not as a value, so that a renewed token is found
    // when it is next needed.
    batchQueueService.setCallbacks(
      (data) => sendToServer(get, EVENT.BATCH_EVENTS, data),
      maySend,
      () => get().token,
    );
    // Has to follow setCallbacks, which gives the queue its way to send. It isn't awaited, so a
    // long backlog doesn't delay the uploaders below.
    if (batchQueueService.getPendingCount() > 0) void batchQueueService.flush();
  });

  // Each start is wrapped in a function, so nothing runs while the list is built and the loop can
  // put each one under its own guard and failure text.
  const uploaders: [string, () => Promise<void>][] = [
    ['Erro ao inicializar metricsBatcher (não-crítico)', () => metricsBatcher.initialize()],
    ['Erro ao inicializar healthEventBatcher (não-crítico)', () => healthEventBatcher.initialize()],
    ['Erro ao inicializar systemEventBatcher (não-crítico)', () => systemEventBatcher.initialize()],
    ['Erro ao iniciar deviceTelemetryService (não-crítico)', () => deviceTelemetryService.start()],
    ['Erro ao iniciar continuousLogBatcher (não-crítico)', () => continuousLogBatcher.start()],
  ];
  // One after another, in the order of the list; a start that fails is logged and the next one
  // still gets its turn.
  for (const [failureText, start] of uploaders) await guarded(log.warn, failureText, start);
}

/** Has the media cache tell the server what it downloads. Each open replaces the sinks of the one before. */
export function reportDownloads(get: GetTVStore): void {
  // The tvId is read when the event occurs. It stands after the spread, so it replaces a tv_id
  // that the event may already carry.
  const report = (type: string, event: object) =>
    void downloadEventQueueService.enqueue(type, { ...event, tv_id: get().tvId });

  // The three callbacks are set under separate guards, so that failing to set one leaves the
  // others in place.
  guardedSync(log.warn, 'Erro ao configurar callback de falha de download', () =>
    mediaCacheService.setDownloadFailedCallback((event) => {
      report(EVENT.MEDIA_DOWNLOAD_FAILED, event);
      // A failed download is not only reported. The recovery service also receives it, together
      // with a function through which it can have the playlist fetched again.
      void getStaleUrlRecoveryService().handleDownloadFailure(
        { mediaId: event.media_id, errorCode: event.error_code, isPermanent: event.is_permanent },
        (reason) => get().refreshMediasNow(reason, true),
      );
    }),
  );
  guardedSync(log.warn, 'Erro ao configurar callback de início de download', () =>
    mediaCacheService.setDownloadStartedCallback((event) => report(EVENT.MEDIA_DOWNLOAD_STARTED, event)),
  );
  // Like the start of a download, its completion is only queued as a report and leads to no
  // further action here.
  guardedSync(log.warn, 'Erro ao configurar callback de download concluído', () =>
    mediaCacheService.setDownloadCompletedCallback((event) => report(EVENT.MEDIA_DOWNLOAD_COMPLETED, event)),
  );
}
