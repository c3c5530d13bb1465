import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { Device } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { isFileOutdated, versionOf, withCachedFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { isProbablyUnauthorizedFirebaseUrl } from '../../media/urls';
import type { Screen } from '../../screen';
import type { CacheSession } from '../CacheSession';
import type { CachedFiles } from '../files/CachedFiles';
import type { CacheDirectory } from '../files/CacheDirectory';
import type { UrlPathIndex } from '../files/UrlPathIndex';
import { checkFile } from './checkFile';
import { classifyDownloadError } from './classifyDownloadError';
import {
  buildConditionalHeaders,
  extractCacheMetadataFromHeaders,
  isNotModified,
} from './conditionalRequest';
import type { DownloadEventSinks } from './DownloadEventSinks';
import { type DownloadRetryTracker, MAX_RETRY_ATTEMPTS } from './DownloadRetryTracker';
import type { FreeSpace } from './FreeSpace';
import type { HttpCacheMetadataStore } from './HttpCacheMetadataStore';
import { BrokenLineError, DamagedFileError, type ReceivedFile } from './receivedFile';
import type { RunningDownloads } from './RunningDownloads';
import type { Transfers } from './Transfers';

const log = getLogger('media-cache');

const MAX_CONCURRENT_DOWNLOADS = 5;

/** A media on its way to the disk. */
interface Order {
  media: Media;
  url: string;
  hash: string;
  target: string;
  signal: AbortSignal;
  /** How often the line has broken with a good piece more of the file here than before. */
  pieces: number;
}

interface Options {
  isForced?: boolean;
  /** For a caller who may want the file no more when others have ended. */
  isOver?: () => boolean;
}

interface Rooms {
  device: Pick<Device, 'files' | 'network'>;
  session: CacheSession;
  directory: CacheDirectory;
  urlIndex: UrlPathIndex;
  cachedFiles: CachedFiles;
  httpCacheStore: HttpCacheMetadataStore;
  retryTracker: DownloadRetryTracker;
  events: DownloadEventSinks;
  running: RunningDownloads;
  transfers: Transfers;
}

/** Puts the file of one media on the disk. */
export class Downloader {
  constructor(
    private readonly rooms: Rooms,
    private readonly freeSpace: FreeSpace,
    private readonly screen: Pick<Screen, 'isConnected'>,
  ) {}

  /**
   * The media with its file; `isForced` fetches it anew although there is one, which stays until the new one is
   * whole. Resolves with `isDownloaded` false when others have to end first: what the caller knew of an earlier file
   * of the media then still holds. Rejects with a text that `classifyDownloadError` knows.
   */
  async downloadMedia(media: Media, { isForced = false, isOver }: Options = {}): Promise<Media> {
    const { session, directory, running, urlIndex, cachedFiles } = this.rooms;
    const { signal } = session;
    const url = this.requireUrl(media);
    const hash = await directory.hashUrl(url);
    const target = directory.fileFor(hash, url, media.type);
    const mustReplace = isForced || isFileOutdated(media);

    const present = mustReplace ? 0 : await directory.sizeOf(target);
    const found = present > 0 ? cachedFiles.adopt(media, target, present) : null;
    if (found && !isFileOutdated(found)) {
      log.info('Arquivo já existe no cache (hash url)', { id: media.id.slice(0, 8) });
      urlIndex.set(url, hash, target);
      return found;
    }

    await this.requireMeans(media, hash);
    if (isFileOutdated(found ?? media)) {
      log.info('Mídia re-otimizada detectada - forçando re-download', {
        id: media.id.slice(0, 8),
        version: versionOf(media),
        formerVersion: (found ?? media).downloadVersion,
      });
    }
    log.info('Iniciando download', { title: media.title, id: media.id.slice(0, 8), type: media.type });
    for (let other = running.find(hash); other; other = running.find(hash)) {
      log.debug('Download já em andamento (urlHash) - aguardando Promise', { id: media.id.slice(0, 8) });
      // It ends by itself when nothing comes any more.
      const joined = await other.catch(() => null);
      const { localPath, fileSize = 0 } = joined ?? {};
      if (joined && localPath && versionOf(joined) === versionOf(media)) {
        return withCachedFile(media, localPath, fileSize);
      }
    }
    if (signal.aborted) throw new Error('STALE_SESSION');
    if (isOver?.()) return withoutResult(media);
    if (running.count >= MAX_CONCURRENT_DOWNLOADS) {
      log.debug('FIX-ML-083: Download deferred (concurrency limit reached)', { id: media.id.slice(0, 8) });
      return withoutResult(media);
    }
    return running.run(hash, { mediaId: media.id, session: signal }, (own) =>
      this.fetch({ media, url, hash, target, signal: own, pieces: 0 }),
    );
  }

  private requireUrl({ url }: Media): string {
    if (!this.rooms.session.allowsDownloads) {
      log.warn('Download bloqueado (downloads desabilitados ou purge em andamento)');
      throw new Error('DOWNLOAD_DISABLED');
    }
    if (!url) throw new Error('URL da mídia não definida');
    if (isProbablyUnauthorizedFirebaseUrl(url)) {
      log.warn(
        'URL do Firebase Storage potencialmente sem autorização (faltando token/assinatura). Pulando download.',
      );
      throw new Error('URL do Firebase Storage sem token/assinatura');
    }
    return url;
  }

  private async requireMeans(media: Media, hash: string): Promise<void> {
    const { device, retryTracker, transfers } = this.rooms;
    if (retryTracker.hasPermanentFailure(media)) {
      log.debug('Download pulado - falha permanente recente (circuit-breaker)', { id: media.id.slice(0, 8) });
      throw new Error('PERMANENT_FAILURE_COOLDOWN');
    }
    const network = await guarded(log.debug, 'Não foi possível verificar estado da rede', () =>
      device.network.read(),
    );
    // The device's word is unreliable: an open socket proves it wrong.
    if (network && !network.isConnected && !this.screen.isConnected) {
      const { isConnected, isInternetReachable } = network;
      log.warn('Download bloqueado - dispositivo offline', { isConnected, isInternetReachable });
      throw new Error('NETWORK_OFFLINE');
    }
    await this.freeSpace.require(media, () => transfers.partBytes(this.objectOf(media, hash)));
  }

  private async fetch(order: Order): Promise<Media> {
    const { media, url, hash, target, signal } = order;
    const { events, retryTracker, urlIndex, cachedFiles } = this.rooms;
    const stopwatch = new Stopwatch();
    stopwatch.start();
    const attempt = retryTracker.getRetryCount(media) + 1;
    if (attempt <= MAX_RETRY_ATTEMPTS) events.notifyDownloadStarted(media, attempt);
    try {
      const { size, isNew } = await this.fetchFromAny(order);
      urlIndex.set(url, hash, target);
      cachedFiles.noteVersion(target, versionOf(media));
      retryTracker.clearRetry(media);
      if (isNew) {
        log.info('Download concluído com sucesso', { title: media.title, path: target, size });
        events.notifyDownloadCompleted(media, size, stopwatch.elapsedMs);
      }
      return withCachedFile(media, target, size);
    } catch (error) {
      if (signal.aborted) throw new Error('STALE_SESSION');
      if (order.pieces > 0 && !isLasting(error)) {
        retryTracker.forgive(media);
        throw new BrokenLineError(errorText(error));
      }
      await this.recordFailure(media, error);
      throw error;
    }
  }

  /** What the addresses of a media have in common with those of its next attempt, also after a restart. */
  private objectOf(media: Media, hash: string) {
    const part = this.rooms.directory.partFor(hash, media);
    return { url: media.url ?? '', version: versionOf(media), ...(part !== undefined && { part }) };
  }

  private async fetchFromAny(order: Order): Promise<{ size: number; isNew: boolean }> {
    const { url } = order;
    const { urlFallback } = order.media;
    const addresses = urlFallback ? [url, urlFallback] : [url];
    let lastError: unknown;
    let lastStatus = 0;
    for (const address of addresses) {
      const kind = address === url ? 'primary' : 'fallback';
      try {
        const { status, size } = await this.fetchFrom(address, order);
        if (size !== null) {
          if (kind === 'fallback') {
            log.warn('⚠️ FALLBACK USADO - URL primária falhou, usando Firebase Storage', {
              id: order.media.id.slice(0, 8),
              primaryUrl: placeOf(url),
              fallbackUrl: placeOf(address),
            });
          }
          return { size, isNew: !isNotModified(status) };
        }
        lastStatus = status;
        log.warn(`Download ${kind} falhou (HTTP ${status})`);
      } catch (error) {
        if (order.signal.aborted) throw error;
        // What costs a whole file decides how soon it may be tried again.
        if (!(lastError instanceof DamagedFileError)) lastError = error;
        log.warn(`Erro no download ${kind} - tentando próximo`, { error: errorText(error) });
      }
    }
    log.error('❌ DOWNLOAD FALHOU - Todas as URLs falharam', {
      id: order.media.id.slice(0, 8),
      title: order.media.title,
      urlsAttempted: addresses.length,
      hasFallback: Boolean(urlFallback),
      primaryUrl: placeOf(url),
      fallbackUrl: urlFallback ? placeOf(urlFallback) : 'N/A',
      lastError: lastError ? errorText(lastError) : `HTTP ${lastStatus}`,
    });
    if (lastError instanceof DamagedFileError) throw lastError;
    const suffix = urlFallback
      ? 'Fallback Firebase também falhou'
      : 'SEM FALLBACK DISPONÍVEL - apenas URL primária tentada';
    throw new Error(
      lastError
        ? `Download falhou (${addresses.length} URL(s) tentada(s), ${suffix}). Erro: ${errorText(lastError)}`
        : `Download falhou com status HTTP ${lastStatus} (${addresses.length} URL(s), ${suffix})`,
    );
  }

  /** `size` is null when the address gave no file. */
  private async fetchFrom(url: string, order: Order): Promise<{ status: number; size: number | null }> {
    const { media, hash, target, signal } = order;
    const { device, directory, httpCacheStore, transfers, urlIndex } = this.rooms;
    await directory.ensureCacheDirReady();
    // "Not modified" is of use only while there is a file that it speaks of.
    const held = await directory.sizeOf(target);
    if (held === 0) httpCacheStore.delete(hash);
    const known = httpCacheStore.get(hash);
    const check = (file: ReceivedFile) => checkFile(media, file, device.files);
    const { status, headers, size } = await transfers.fetch({
      // The second address may lead to another rendition, which has a beginning of its own.
      ...(url === media.url ? this.objectOf(media, hash) : { url, version: versionOf(media) }),
      target,
      headers: buildConditionalHeaders(known),
      md5: Boolean(media.metadata?.optimization?.md5),
      signal,
      check,
      onPiece: () => void (order.pieces += 1),
    });
    if (isNotModified(status) && known) {
      log.info('304 Not Modified - verificando cache local', { id: media.id.slice(0, 8) });
      // Two versions may share their date, and a server between us and ours may know only the old one.
      const { md5, optimizedSize } = media.metadata?.optimization ?? {};
      const isRight = await guarded(log.warn, '304 para um arquivo que não é o esperado', async () => {
        if (md5 && !optimizedSize) throw new Error('Sem tamanho para conferir');
        await check({ path: target, size: held, contentType: undefined });
        return true;
      });
      if (isRight) return { status, size: held };
      httpCacheStore.delete(hash);
      return this.fetchFrom(url, order);
    }
    if (size === null) return { status, size };
    httpCacheStore.set(hash, extractCacheMetadataFromHeaders(headers, hash));
    urlIndex.set(url, hash, target);
    return { status, size };
  }

  private async recordFailure(media: Media, error: unknown): Promise<void> {
    const { retryTracker, events } = this.rooms;
    const kind = classifyDownloadError(error);
    const isDiskFull = kind.code === 'STORAGE_FULL';
    const isCostly = isDiskFull || error instanceof DamagedFileError;
    const cause = isCostly ? 'costly' : kind.isPermanent ? 'refused' : 'passing';
    const attempt = retryTracker.recordAttempt(media, cause);
    // While a storage fails, every screen would tell the server of each attempt.
    const isReported = attempt === MAX_RETRY_ATTEMPTS || (kind.isPermanent && attempt < MAX_RETRY_ATTEMPTS);
    log.error('Erro no download', {
      id: media.id.slice(0, 8),
      title: media.title,
      error: errorText(error),
      errorCode: kind.code,
      isPermanent: kind.isPermanent,
      attempt,
      maxAttempts: MAX_RETRY_ATTEMPTS,
      willNotify: isReported,
      hasFallback: Boolean(media.urlFallback),
      primaryUrlType: media.url?.includes('cloudfront') ? 'CloudFront' : 'Firebase',
      hasOptimization: Boolean(media.metadata?.optimization),
    });
    if (isReported) events.notifyDownloadFailed(media, kind, errorText(error), attempt);
    if (isDiskFull) await this.freeSpace.make();
  }
}

/** Whether it has another cause than the line. */
const isLasting = (error: unknown): boolean =>
  error instanceof DamagedFileError || classifyDownloadError(error).isPermanent;

/** For the log, which must not learn the token in the query. */
const placeOf = (url: string): string => url.replace(/[?#].*/s, '').slice(0, 60);

const withoutResult = (media: Media): Media => ({
  ...media,
  isDownloaded: false,
  downloadProgress: 0,
  downloadInProgress: false,
});
