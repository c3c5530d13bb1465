import { errorText } from '../../lib/errorText';
import { asRecord, asText, isRecord } from '../../lib/records';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { readMediaFields, toMedia } from '../../services/media/serverMedia';
import { systemEventBatcher } from '../../services/telemetry/systemEventBatcher';
import type { IncomingMessage } from '../../services/websocket/socketTypes';
import { alvoEhEstaTV } from './actions/messages/addressee';
import type { TVStoreApi } from './state';

const log = getLogger('media-handlers');

const BATCH_MS = 200;

/** The playlists that the server pushes, its changes to single items, and the dashboard's remote control. */
export function createMediaHandlers(store: TVStoreApi) {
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

  /** Gives whether the screen takes playlists. */
  function playWhole(items: readonly unknown[]): boolean {
    play(toMedias(items));
    const { authenticated } = get();
    if (authenticated && items.length === 0) set({ tvState: 'paired' });
    return authenticated;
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

  return {
    handleMediasUpdated(message: IncomingMessage): void {
      if (!alvoEhEstaTV(store, message, 'medias_updated para outra TV - ignorando')) return;
      const { medias, syncId, source } = asRecord(message.data);
      if (!Array.isArray(medias)) {
        log.warn('Dados inválidos em medias_updated', { syncId, source });
        const error = 'Invalid payload - medias array missing or malformed';
        acknowledge(syncId, { status: 'failed', error });
        return;
      }
      log.info('Processando atualização de mídias via medias_updated', {
        count: medias.length,
        syncId,
        source,
      });
      if (playWhole(medias)) acknowledge(syncId, { status: 'success', mediaCount: medias.length });
    },

    handlePlaylistUpdated(message: IncomingMessage): void {
      if (!alvoEhEstaTV(store, message, 'playlist_updated para outra TV - ignorando')) return;
      const { medias, media } = asRecord(message.data);
      const items = medias ?? media ?? [];
      if (Array.isArray(items)) playWhole(items);
      else log.warn('Payload inválido em playlist_updated');
    },

    handleMediaListResponse({ data }: IncomingMessage): void {
      const { media, medias, forceRefresh, optimizedMediaId } = asRecord(data);
      const items = media ?? medias ?? [];
      if (!Array.isArray(items)) {
        log.error('Lista de mídias inválida recebida');
        return;
      }
      play(toMedias(items).filter(({ url }) => url));
      const optimized = items.map(asRecord).find(({ id }) => id === optimizedMediaId);
      if (forceRefresh && optimized?.['forceDownload'] === true) void replaceFile(readMediaFields(optimized));
    },

    handleMediaStatusUpdate(message: IncomingMessage): void {
      if (!alvoEhEstaTV(store, message, 'media_status_update para outra TV - ignorando')) return;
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
    },

    handleMediaControl(message: IncomingMessage): void {
      if (!alvoEhEstaTV(store, message, 'media_control para outra TV - ignorando')) return;
      const { action, index, mediaId } = isRecord(message.data) ? message.data : message;
      log.info('Controle de mídia recebido', { action, index, mediaId });
      const isKnown = control(store, action, { index, mediaId });
      if (typeof action !== 'string' || action === '') return;
      systemEventBatcher.enqueue({
        eventType: isKnown ? 'command_executed' : 'command_failed',
        detail: action,
      });
    },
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
