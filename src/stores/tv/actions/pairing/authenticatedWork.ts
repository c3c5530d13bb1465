/*
 * Does the work that needs a valid login: it hands the token to the HTTP side, drains the queues
 * and reports the screen's media and radio to the server. The functions take a snapshot of the
 * store rather than its getter, so they work with the values of the moment of the call. Failures
 * end in the log and are not passed on, so that a caller can start the reports without waiting for
 * them.
 */
import { EVENT } from '../../../../constants/events';
import { errorText } from '../../../../lib/errorText';
import { guardedSync } from '../../../../lib/guarded';
import { httpService } from '../../../../services/http/httpService';
import { getLogger } from '../../../../services/logging/getLogger';
import { mediaCacheService } from '../../../../services/mediaCacheService';
import { batchQueueService } from '../../../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../../../services/queue/downloadEventQueueService';
import { buildRadioStateReport } from '../../../../services/radio/radioService';
import type { TVStoreState } from '../../state';

const log = getLogger('auth-handlers');

/** Gives the token to everything that calls the server over HTTP. */
export function syncAuthToken({ _mediaService }: TVStoreState, token: string | null, source: string): void {
  // A null token is passed on like any other value. The media service comes first, and the HTTP
  // service is set directly just when the store has no media service.
  guardedSync(log.warn, `Falha ao sincronizar token [${source}]`, () => {
    if (_mediaService) {
      _mediaService.setAuthToken(token);
      log.info(`Token sincronizado via _mediaService [${source}]`);
    } else {
      httpService.setAuthToken(token);
      log.warn(`Token sincronizado diretamente com httpService (fallback) [${source}]`);
    }
  });
}

/**
 * A login alone is not enough: with no socket service, or with one that is not connected, the
 * answer is false.
 */
export function canSendAuthenticatedMessages({ _webSocketService, authenticated }: TVStoreState): boolean {
  return authenticated && (_webSocketService?.isConnectedWs() ?? false);
}

/** Sends what waited for an authenticated socket. */
export function flushAuthedQueues(tag: string): void {
  // Neither flush is awaited, so the two run side by side and this returns before they end. Each
  // has its own catch: a rejection in one neither stops the other nor goes unhandled.
  const pending = downloadEventQueueService.getPendingCount();
  if (pending > 0) {
    log.info(`flushAuthedQueues: drenando ${pending} eventos de download [${tag}]`);
    downloadEventQueueService
      .flushPendingEvents()
      .catch((error: unknown) =>
        log.warn(`Falha ao drenar downloadEventQueue [${tag}]`, { error: errorText(error) }),
      );
  }
  batchQueueService
    .flush()
    .catch((error: unknown) => log.warn(`Falha ao drenar batchQueue [${tag}]`, { error: errorText(error) }));
}

/** Tells the server which media are on the disk. */
export async function sendMediaStatusSync({ tvId }: TVStoreState): Promise<void> {
  try {
    const medias = await mediaCacheService.getDownloadedMediaStatusList();
    // An empty list is not reported at all, so the server gets no message saying that the disk is
    // empty.
    if (medias.length === 0) {
      log.debug('sendMediaStatusSync: Nenhuma mídia baixada para reportar');
      return;
    }
    const timestamp = new Date().toISOString();
    const isQueued = await downloadEventQueueService.enqueue(EVENT.MEDIA_STATUS_SYNC, {
      medias,
      timestamp,
      tvId,
    });
    if (isQueued) log.info('MEDIA_STATUS_SYNC enfileirado com sucesso', { count: medias.length });
    else log.warn('Falha ao enfileirar MEDIA_STATUS_SYNC');
  } catch (error) {
    log.error('Erro ao enfileirar MEDIA_STATUS_SYNC', { error: errorText(error) });
  }
}

/** Tells the server which radio configuration is applied and which of its sounds are missing. */
export async function sendRadioStateSync({ _webSocketService, tvId }: TVStoreState): Promise<void> {
  try {
    const report = await buildRadioStateReport();
    // The store's tvId is spread in last and wins over one in the report. Without a socket service
    // the result is undefined, which counts as not sent.
    const isSent = _webSocketService?.sendMessage({
      type: 'radio_state',
      data: { ...report, tvId },
      timestamp: new Date().toISOString(),
    });
    if (!isSent) {
      log.warn('Falha ao reportar RADIO_STATE');
      return;
    }
    log.info('RADIO_STATE reportado', {
      appliedVersion: report.applied_version,
      missingAudios: report.missing_audio_ids.length,
    });
  } catch (error) {
    log.warn('Falha ao reportar RADIO_STATE', { error: errorText(error) });
  }
}
