import { EVENT } from '../../../constants/events';
import { errorText } from '../../../lib/errorText';
import { asRecord, asText, isRecord } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import type { Media } from '../../../services/media/Media';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { readMediaFields, toMedia } from '../../../services/media/serverMedia';
import { systemEventBatcher } from '../../../services/telemetry/systemEventBatcher';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import type { TVStoreApi } from '../state';
import { addressedTo, type HandlerTable } from './handlerTable';

const log = getLogger('media-handlers');

const BATCH_MS = 200;

/** The playlists that the server pushes, its changes to single items, and the dashboard's remote control. */
export function createMediaHandlers(store: TVStoreApi): HandlerTable {
  const forThisScreen = addressedTo(store);
  const { getState: get, setState: set } = store;
  /** Of single items, not yet applied. */
  let changes: { id: string; action: string; media: unknown }[] = [];
  let batch: ReturnType<typeof setTimeout> | null = null;

  function play(medias: readonly Media[]): void {
    // A new list knows of everything that the held changes tell.
    changes = [];
    const { authenticated, _mediaController } = get();
    // A playlist makes the store "playing", which counts as authenticated: an unpaired screen would get no code.
    if (!authenticated) return;
    _mediaController
      ?.setMedias(medias)
      .catch((error: unknown) => log.error('Erro ao aplicar setMedias', { error: errorText(error) }));
  }

  /** False for what is no playlist: it must not clear the screen. An empty one does. */
  function playWhole(items: unknown): items is readonly unknown[] {
    if (!Array.isArray(items)) return false;
    const medias = toMedias(items);
    if (medias.length === 0 && items.length > 0) return false;
    play(medias);
    if (get().authenticated && items.length === 0) set({ tvState: 'paired' });
    return true;
  }

  async function applyChanges(): Promise<void> {
    batch = null;
    // Not what is played: that lacks the items that are switched off or whose time has yet to come.
    const stored = await mediaCacheService.getCachedMediaList();
    if (changes.length === 0) return;
    const medias = new Map([...get()._rawMedias, ...stored].map((media) => [media.id, media]));
    for (const { id, action, media } of changes) {
      const known = medias.get(id);
      const changed = known ? { ...known, ...readMediaFields(media) } : toMedia(media);
      if (action === 'media_deleted' || !changed) medias.delete(id);
      else medias.set(id, changed);
    }
    log.info('Applying batched media_status_updates', { updates: changes.length, medias: medias.size });
    play([...medias.values()]);
  }

  /** The screen goes on with the old file until the new one is whole. */
  async function replaceFile({ id = '', url }: Partial<Media>): Promise<void> {
    log.info('Processando refresh devido a otimização de mídia', { id });
    const isReplaced = await get()._mediaController?.invalidateMediaCache(id, {
      ...(url && { newUrl: url }),
    });
    if (isReplaced) log.info('Redownload da mídia otimizada concluído', { id });
    else log.warn('Falha ao invalidar/baixar mídia otimizada', { id });
  }

  function acknowledge(syncId: unknown, outcome: object): void {
    if (!syncId) return;
    const timestamp = new Date().toISOString();
    get()._webSocketService?.sendMessage({
      type: 'playlist_sync_ack',
      data: { syncId, ...outcome, timestamp },
      timestamp,
    });
  }

  const handleControl = forThisScreen('media_control para outra TV - ignorando', (message) => {
    const { action, index, mediaId } = isRecord(message.data) ? message.data : message;
    log.info('Controle de mídia recebido', { action, index, mediaId });
    const isKnown = control(store, action, { index, mediaId });
    if (typeof action !== 'string' || action === '') return;
    systemEventBatcher.enqueue({
      eventType: isKnown ? 'command_executed' : 'command_failed',
      detail: action,
    });
  });

  return {
    [EVENT.MEDIAS_UPDATED]: forThisScreen('medias_updated para outra TV - ignorando', (message) => {
      const { medias, syncId, source } = asRecord(message.data);
      log.info('Processando atualização de mídias via medias_updated', { syncId, source });
      if (playWhole(medias)) {
        if (get().authenticated) acknowledge(syncId, { status: 'success', mediaCount: medias.length });
        return;
      }
      log.warn('Dados inválidos em medias_updated', { syncId, source });
      acknowledge(syncId, {
        status: 'failed',
        error: 'Invalid payload - medias array missing or malformed',
      });
    }),

    [EVENT.PLAYLIST_UPDATED]: forThisScreen('playlist_updated para outra TV - ignorando', (message) => {
      const { medias, media } = asRecord(message.data);
      if (!playWhole(medias ?? media)) log.warn('Payload inválido em playlist_updated');
    }),

    [EVENT.MEDIA_LIST_RESPONSE]({ data }: IncomingMessage) {
      const { media, medias, forceRefresh, optimizedMediaId } = asRecord(data);
      const items = media ?? medias;
      const received = Array.isArray(items) ? toMedias(items).filter(({ url }) => url) : [];
      if (!Array.isArray(items) || (received.length === 0 && items.length > 0)) {
        log.error('Lista de mídias inválida recebida');
        return;
      }
      play(received);
      const optimized = items.map(asRecord).find(({ id }) => id === optimizedMediaId);
      if (forceRefresh && optimized?.['forceDownload'] === true) void replaceFile(readMediaFields(optimized));
    },

    [EVENT.MEDIA_STATUS_UPDATE]: forThisScreen('media_status_update para outra TV - ignorando', (message) => {
      const data = asRecord(message.data);
      const action = asText(data['action']);
      const { id } = readMediaFields(data['media']);
      log.debug('media_status_update recebido', { action, id });
      if (!action || action === 'media_reordered') return;
      if (!id) {
        log.warn('media_status_update sem media.id', { action });
        return;
      }
      changes.push({ id, action, media: data['media'] });
      // Not put off by the next change: a server that sends one after the other would never see any applied.
      batch ??= setTimeout(() => void applyChanges(), BATCH_MS);
    }),

    [EVENT.MEDIA_CONTROL]: handleControl,
    [EVENT.MEDIA_COMMAND]: handleControl,
  };
}

/** False for an action that nobody knows. */
function control(store: TVStoreApi, action: unknown, target: { index: unknown; mediaId: unknown }): boolean {
  switch (action) {
    case 'next':
      store.getState().nextMedia();
      return true;
    case 'previous':
      store.getState().previousMedia();
      return true;
    case 'goto': {
      const { index, mediaId } = target;
      const position =
        typeof index === 'number' ? index : store.getState().medias.findIndex(({ id }) => id === mediaId);
      if (position >= 0) store.getState().goToMedia(position);
      else log.warn('Comando goto sem índice/ID resolvido', target);
      return true;
    }
    case 'play':
    case 'pause':
      log.debug('Comando de player recebido (não implementado)', { action });
      return true;
    default:
      log.debug('Ação de controle não reconhecida', { action });
      return false;
  }
}

function toMedias(items: readonly unknown[]): Media[] {
  return items.flatMap((item) => toMedia(item) ?? []);
}
