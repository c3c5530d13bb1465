import { keepTrying } from '../../lib/keepTrying';
import { guarded, guardedSync } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService, type MediaCacheService } from '../mediaCacheService';
import { NavigationEngine } from './NavigationEngine';
import {
  type MediaControllerCallbacks,
  type PlaylistPlace,
  PlaylistStateManager,
} from './PlaylistStateManager';
import { ScheduleChecker } from './ScheduleChecker';
import { type Screen, screen } from '../screen';
import { ensureServerTimeSync, getCurrentTime } from '../serverClock';
import { indexById, withFilesOf } from '../media/downloadState';
import type { Media } from '../media/Media';
import {
  filterActiveMedia,
  filterPreScheduleValid,
  isMediaExpired,
  isMediaInSchedule,
  isOnDisk,
} from '../media/playability';
import { computeGraceFallback, processIncomingMedias, selectMediaToPredownload } from './playlistChanges';

const log = getLogger('media-controller');

const SCHEDULE_FALLBACK_GRACE_MS = 60_000;
const PREDOWNLOAD_WINDOW_MS = 300_000;
const MISSING_FILES_PAUSE = { baseMs: 30_000, maxMs: 300_000 };

type Cache = Pick<
  MediaCacheService,
  | 'ensureAllDownloaded'
  | 'getCachedMediaList'
  | 'invalidateMediaCache'
  | 'onFileCorrected'
  | 'saveCachedMediaList'
>;

/**
 * Turns the server's playlist into the one that is played now, and moves through it. What plays goes on until
 * something newer can be shown in its place.
 */
export class MediaController {
  /** The newest list, also with what is switched off. Null until somebody has said what is to be played. */
  received: readonly Media[] | null = null;
  private readonly playlist: PlaylistStateManager;
  private readonly nav: NavigationEngine;
  private readonly schedule: ScheduleChecker;
  private readonly stopListening: () => void;
  /** Counts the lists: what an older one still has to say about its downloads changes nothing. */
  private version = 0;
  /** What is missing is being fetched, or will be after a pause. */
  private isFetching = false;
  private isKeepingPrevious = false;

  constructor(
    callbacks: Partial<MediaControllerCallbacks>,
    private readonly cache: Cache = mediaCacheService,
    private readonly owner: Pick<Screen, 'refreshMediasNow'> = screen,
  ) {
    this.playlist = new PlaylistStateManager(callbacks);
    this.nav = new NavigationEngine(this.playlist);
    this.schedule = new ScheduleChecker(
      this.playlist,
      () => this.recalculateFromRawMedias(),
      (before) => {
        const { medias } = this.playlist;
        if (medias !== before) {
          const counts = { previous: before.length, playable: medias.length };
          log.info('recalculateFromRawMedias: schedule boundary change', counts);
        }
        this.predownloadScheduledMedia();
        this.refreshAtTransition(before.length, this.playlist.medias.length);
      },
    );
    this.stopListening = cache.onFileCorrected((media) => this.takeFiles([media]));
    log.info('MediaController inicializado (fachada orquestradora)');
  }

  /** Takes a whole new list. It is played as soon as its files are there; they are fetched in the background. */
  async setMedias(medias: readonly Media[]): Promise<void> {
    this.version += 1;
    const { version, playlist } = this;
    log.info('Atualizando mídias', { received: medias.length, currentIndex: playlist.currentIndex });
    // A list mostly comes with a connection, and is judged by the time.
    ensureServerTimeSync();
    const received = processIncomingMedias(medias, playlist.rawMedias, playlist.medias);
    this.received = received;
    playlist.setRawMedias(filterPreScheduleValid(received, getCurrentTime()));
    this.recalculateFromRawMedias('setMedias');
    log.info('Mídias atualizadas', {
      processed: received.length,
      effective: playlist.medias.length,
      notPlayable: received.length - filterActiveMedia(received).length,
      currentIndex: playlist.currentIndex,
    });
    this.isFetching = true;
    // Also what isn't to be shown now: the next start may be without a network.
    await this.cache.saveCachedMediaList(received);
    if (received.length === 0) log.info('Cache limpo - playlist vazia recebida');
    if (version === this.version) void this.download(version);
  }

  /** Where the first list is to begin: the screen goes on where it was. */
  startAt(place: PlaylistPlace): void {
    this.playlist.startingPlace = place;
  }

  /** After a start that finds no file of the newest list: what played last goes on until the first one comes. */
  resume(lastPlayed: readonly Media[]): void {
    const kept = computeGraceFallback(lastPlayed, getCurrentTime(), SCHEDULE_FALLBACK_GRACE_MS);
    if (kept.length > 0) this.playlist.applyPlayable(kept);
  }

  /** Looks again at what is playable now. Never fails. The label is for the log. */
  recalculateFromRawMedias(label = 'recalculateFromRawMedias', playing = this.playlist.medias): void {
    guardedSync(log.error, 'Erro em recalculateFromRawMedias', () =>
      this.playlist.applyPlayable(this.choosePlayable(label, playing)),
    );
    this.schedule.arm();
  }

  /** Fetches the file of an item anew; the old one plays until then. Gives whether it was replaced. */
  async invalidateMediaCache(mediaId: string, { newUrl }: { newUrl?: string } = {}): Promise<boolean> {
    log.info('Invalidando cache de mídia', { mediaId });
    const isReplaced = await this.cache.invalidateMediaCache(mediaId, newUrl);
    if (!isReplaced) {
      log.error('Erro ao invalidar cache de mídia', { mediaId });
      return false;
    }
    this.takeFiles(await this.cache.getCachedMediaList());
    const position = this.playlist.rawMedias.findIndex(({ id }) => id === mediaId);
    if (position < 0) log.warn('Mídia não encontrada no estado local para invalidação', { mediaId });
    else log.info('Estado da mídia atualizado após invalidação', { mediaId, position });
    return true;
  }

  /** A new list is fetched whole, long before its times; but files may vanish after all were there. */
  predownloadScheduledMedia(): void {
    const lost = this.playlist.rawMedias.filter((media) => !isOnDisk(media));
    if (this.isFetching || lost.length === 0) return;
    log.info('predownloadScheduledMedia: starting pre-downloads', {
      count: lost.length,
      ids: lost.slice(0, 5).map(({ id }) => id),
    });
    this.isFetching = true;
    void this.download(this.version);
  }

  /** The former playlist goes on until the first file of the new one is there. */
  isGraceFallbackActive(): boolean {
    return this.isKeepingPrevious;
  }

  /** What the disk has for these items, which the list need not have heard of. */
  takeFiles(medias: readonly Media[]): void {
    const { playlist } = this;
    playlist.syncDownloadStateToRaw(medias);
    // Some may be of a former list, which plays on until the first file of this one is there.
    this.recalculateFromRawMedias('takeFiles', withFilesOf(playlist.medias, medias));
  }

  getMedias(): Media[] {
    return [...this.playlist.medias];
  }

  async nextMedia(): Promise<void> {
    this.nav.next();
  }

  async previousMedia(): Promise<void> {
    this.nav.previous();
  }

  async goToMedia(index: number): Promise<void> {
    this.nav.goToMedia(index);
  }

  skipToNextCached(): boolean {
    return this.nav.skipToNextCached();
  }

  /** From now on it tells nobody anything. */
  dispose(): void {
    const { medias, currentIndex } = this.playlist;
    log.info('Disposing controller', { count: medias.length, currentIndex });
    this.version += 1;
    this.nav.cancelPending();
    this.schedule.dispose();
    this.stopListening();
    this.playlist.dispose();
    log.debug('Controller disposed successfully');
  }

  private choosePlayable(label: string, playing: readonly Media[]): Media[] {
    const now = getCurrentTime();
    const { rawMedias } = this.playlist;
    const playable = filterActiveMedia(rawMedias, now);
    const isWaitingForFiles =
      playable.length === 0 &&
      rawMedias.some((media) => isMediaInSchedule(media, now) && !isMediaExpired(media, now));
    const latest = indexById(rawMedias);
    const earlier = isWaitingForFiles ? playing.map((media) => latest.get(media.id) ?? media) : [];
    const kept = computeGraceFallback(earlier, now, SCHEDULE_FALLBACK_GRACE_MS);

    const isKeepingPrevious = kept.length > 0;
    if (isKeepingPrevious && !this.isKeepingPrevious) {
      log.info(`${label}: grace fallback — keeping previous playlist`, { count: kept.length });
    }
    if (playable.length > 0 && this.isKeepingPrevious) {
      log.info('download callback: grace fallback cleared — real content available');
    }
    if (isWaitingForFiles && !isKeepingPrevious && this.isKeepingPrevious) {
      log.warn('Grace fallback expirou sem mídia reproduzível — degradando p/ playlist vazia', {
        count: playing.length,
      });
    }
    this.isKeepingPrevious = isKeepingPrevious;
    return isKeepingPrevious ? kept : playable;
  }

  /** A shop that opens or closes: the owner may have changed the playlist meanwhile. */
  private refreshAtTransition(before: number, after: number): void {
    if (before > 0 === after > 0) return;
    const reason = before === 0 ? 'schedule_empty_to_active' : 'schedule_active_to_empty';
    void guarded(log.warn, 'Schedule transition refresh failed', () => this.owner.refreshMediasNow(reason));
  }

  /** Again and again while files are missing: the next list may be long in coming. */
  private async download(version: number): Promise<void> {
    const isOver = () => version !== this.version;
    await keepTrying(async (attempt) => {
      if (isOver()) return true;
      const medias = await guarded(log.error, 'Erro em downloads de background', () =>
        this.fetchFiles(version),
      );
      if (isOver()) return true;
      const { rawMedias } = this.playlist;
      const isComplete = rawMedias.every(isOnDisk);
      log.info('Downloads concluídos em background', {
        total: rawMedias.length,
        playable: filterActiveMedia(rawMedias).length,
        downloaded: rawMedias.filter(isOnDisk).length,
      });
      if (medias && (isComplete || attempt === 1)) this.playlist.emitDownloadsCompleted(medias);
      if (isComplete) this.isFetching = false;
      return isComplete;
    }, MISSING_FILES_PAUSE);
  }

  /** First what is missing now or soon, in the order in which it will show; then what is for later, or has changed. */
  private async fetchFiles(version: number): Promise<Media[]> {
    const { rawMedias, currentMedia } = this.playlist;
    const shown = rawMedias.findIndex(({ id }) => id === currentMedia?.id);
    const fromNowOn = shown > 0 ? [...rawMedias.slice(shown), ...rawMedias.slice(0, shown)] : rawMedias;
    const urgent = selectMediaToPredownload(fromNowOn, getCurrentTime(), PREDOWNLOAD_WINDOW_MS);
    const wanted = [...new Set([...fromNowOn.slice(0, 1), ...urgent, ...fromNowOn])];
    const take = (medias: readonly Media[]) => {
      if (version === this.version) this.takeFiles(medias);
    };
    const medias = await this.cache.ensureAllDownloaded(wanted, take, 0);
    take(medias);
    return medias;
  }
}
