import { EVENT } from '../../../constants/events';
import { guarded } from '../../../lib/guarded';
import { asRecord, asText, type JsonObject } from '../../../lib/records';
import { readWireField } from '../../../services/auth/authTokenResponse';
import { getLogger } from '../../../services/logging/getLogger';
import type { Media } from '../../../services/media/Media';
import { readMediaFields, toMedia } from '../../../services/media/serverMedia';
import { getMediaRefreshGate } from '../../../services/playlist/mediaRefreshGate';
import { systemEventBatcher } from '../../../services/telemetry/systemEventBatcher';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { PushedPlaylist } from '../playlist/PushedPlaylist';
import { selectCurrentMedia } from '../selectors';
import { sendToServer } from '../sendToServer';
import type { TVStoreApi } from '../state';
import { type HandlerTable, payloadOf } from './handlerTable';

const log = getLogger('media-handlers');

/** The playlists that the server pushes, its changes to single items, and the dashboard's remote control. */
export function createMediaHandlers(store: TVStoreApi): HandlerTable {
  const { getState: get } = store;
  const playlist = new PushedPlaylist(store);

  /** False for what is no playlist: it must not clear the screen. An empty one does, and at once. */
  function playWhole(items: unknown, name: string): items is readonly unknown[] {
    if (!Array.isArray(items)) return false;
    const medias = toMedias(items);
    if (medias.length > 0) playlist.playSoon(medias);
    else if (items.length === 0) clearPlaylist(name);
    else return false;
    return true;
  }

  function clearPlaylist(name: string): void {
    playlist.play([]);
    if (!get().authenticated) return;
    log.info(`${name} vazia — tvState → PAIRED (bypass debounce)`);
  }

  /** The screen goes on with the old file until the new one is whole. */
  async function replaceFile({ id = '', url }: Partial<Media>): Promise<void> {
    log.info('Processando refresh devido a otimização de mídia', { id });
    const isShown = selectCurrentMedia(get())?.id === id;
    if (!url) {
      const text = isShown
        ? 'URL da mídia otimizada ausente no payload - pulando invalidação agora'
        : 'Sem URL no payload para mídia otimizada não atual - adiar invalidação';
      log.warn(text, { id });
      return;
    }
    const isReplaced = await get()._mediaController?.invalidateMediaCache(id, { newUrl: url });
    if (!isShown) {
      if (isReplaced) log.info('Cache atualizado via SafeSwap para mídia otimizada (não atual)', { id });
      else log.warn('Falha ao atualizar cache de mídia não atual', { id });
    } else if (isReplaced) {
      log.info('Redownload da mídia otimizada concluído', { id });
      systemEventBatcher.enqueue({ eventType: 'media_optimization_received', subjectId: id });
    } else log.warn('Falha ao invalidar/baixar mídia otimizada', { id });
  }

  function acknowledge(syncId: unknown, outcome: object, sentText: string): void {
    if (!syncId) return;
    const timestamp = new Date().toISOString();
    const isSent = sendToServer(store, 'playlist_sync_ack', { syncId, ...outcome, timestamp }, timestamp);
    if (isSent) log.info(sentText, { syncId });
  }

  const handleMediasUpdated = (message: IncomingMessage) => {
    const data = asRecord(message.data);
    const { medias, source } = data;
    const syncId = syncIdOf(data);
    const mediaCount = countOf(medias);
    const received = { hasData: Boolean(message.data), hasMedias: Boolean(medias), syncId };
    log.info('Evento de mídias atualizadas recebido', { ...received, mediaCount, source });
    if (playWhole(medias, 'Playlist')) {
      log.info('Processando atualização de mídias via medias_updated', { mediaCount, syncId });
      if (get().authenticated) {
        acknowledge(syncId, { status: 'success', mediaCount }, 'Playlist sync ACK enviado');
      }
      return;
    }
    log.warn('Dados inválidos em medias_updated', { ...received, isMediasArray: Array.isArray(medias) });
    acknowledge(
      syncId,
      { status: 'failed', error: 'Invalid payload - medias array missing or malformed' },
      'Playlist sync NACK enviado (payload inválido)',
    );
  };

  const handleMediaControl = (message: IncomingMessage) => {
    const { action, index, mediaId } = payloadOf(message);
    log.info('Controle de mídia recebido', { action, index, mediaId });
    const isKnown = control(store, action, { index, mediaId });
    if (typeof action !== 'string' || action === '') return;
    systemEventBatcher.enqueue({
      eventType: isKnown ? 'command_executed' : 'command_failed',
      detail: action,
    });
  };

  return {
    [EVENT.MEDIAS_UPDATED]: handleMediasUpdated,

    /** Either the playlist itself, or the notice that there is a new one to be fetched. */
    [EVENT.PLAYLIST_SYNC](message: IncomingMessage) {
      const data = asRecord(message.data);
      if (Array.isArray(data['medias'])) {
        log.debug('playlist_sync com medias inline — tratando como medias_updated');
        handleMediasUpdated(message);
        return;
      }
      const syncId = syncIdOf(data);
      log.info('playlist_sync (notificação) — disparando refresh de mídias', {
        playlistId: data['playlistId'] ?? data['playlist_id'],
        syncId,
      });
      playlist.playWaiting();
      void guarded(log.warn, 'Falha no refresh disparado por playlist_sync', async () => {
        const isAnswerOnItsWay = getMediaRefreshGate().isInFlight();
        await get().refreshMediasNow('playlist_sync', true);
        // It is played, but may be older than the notice.
        if (isAnswerOnItsWay) await get().refreshMediasNow('playlist_sync', true);
      });
      acknowledge(syncId, { status: 'success' }, 'playlist_sync ACK enviado (notificação → refresh)');
    },

    [EVENT.PLAYLIST_UPDATED](message: IncomingMessage) {
      const { medias, media } = asRecord(message.data);
      const items = medias ?? media;
      log.info('playlist_updated recebido', { count: countOf(items) });
      if (!playWhole(items, 'playlist_updated')) log.warn('Payload inválido em playlist_updated');
    },

    [EVENT.MEDIA_LIST_RESPONSE]({ data }: IncomingMessage) {
      const { media, medias, forceRefresh = false, optimizedMediaId } = asRecord(data);
      const items = media ?? medias;
      log.info('Lista de mídias recebida', { count: countOf(items), forceRefresh, optimizedMediaId });
      const received = Array.isArray(items) ? toMedias(items).filter(({ url }) => url) : [];
      if (!Array.isArray(items) || (received.length === 0 && items.length > 0)) {
        log.error('Lista de mídias inválida recebida');
        return;
      }
      if (received.length < items.length) {
        log.warn('Filtrando itens sem URL da lista recebida', {
          received: items.length,
          kept: received.length,
        });
      }
      const optimized = items.map(asRecord).find(({ id }) => id === optimizedMediaId);
      if (forceRefresh && optimized?.['forceDownload'] === true) {
        playlist.play(received);
        void replaceFile(readMediaFields(optimized));
      } else playlist.playSoon(received);
    },

    [EVENT.MEDIA_STATUS_UPDATE](message: IncomingMessage) {
      const data = asRecord(message.data);
      const action = asText(data['action']);
      const { media } = data;
      const { id } = readMediaFields(media);
      log.info('media_status_update recebido', { action, hasMedia: Boolean(media) });
      if (!action || action === 'media_reordered') return;
      if (!id) {
        log.warn('media_status_update sem media.id', { action });
        return;
      }
      playlist.change({ id, action, media });
    },

    [EVENT.MEDIA_CONTROL]: handleMediaControl,
    [EVENT.MEDIA_COMMAND]: handleMediaControl,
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
      if (position < 0) {
        log.warn('Comando goto sem índice/ID resolvido', target);
        return true;
      }
      log.info('Executando goto para índice', { index: position });
      store.getState().goToMedia(position);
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

const syncIdOf = (data: JsonObject) => readWireField(data, 'syncId', 'sync_id');

const countOf = (items: unknown): number => (Array.isArray(items) ? items.length : 0);
