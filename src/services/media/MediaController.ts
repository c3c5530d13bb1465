import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { guarded } from '../../lib/guarded';
import { sleep } from '../../lib/sleep';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService, type MediaCacheService } from '../mediaCacheService';
import { NavigationEngine } from '../playback/NavigationEngine';
import { type MediaControllerCallbacks, PlaylistStateManager } from '../playback/PlaylistStateManager';
import { ScheduleChecker } from '../playback/ScheduleChecker';
import { type Screen, screen } from '../screen';
import { ensureServerTimeSync, getCurrentTime } from '../serverClock';
import { indexById, withFilesOf } from './downloadState';
import type { Media } from './Media';
import {
  filterActiveMedia,
  filterPreScheduleValid,
  isMediaExpired,
  isMediaInSchedule,
  isOnDisk,
} from './playability';
import { computeGraceFallback, processIncomingMedias, selectMediaToPredownload } from './playlistChanges';

export type { MediaControllerCallbacks };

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
  private readonly playlist: PlaylistStateManager;
  private readonly navigation: NavigationEngine;
  private readonly schedule: ScheduleChecker;
  private readonly stopListening: () => void;
  /** Counts the lists: what an older one still has to say about its downloads changes nothing. */
  private version = 0;

  constructor(
    callbacks: Partial<MediaControllerCallbacks>,
    private readonly cache: Cache = mediaCacheService,
    private readonly owner: Pick<Screen, 'refreshMediasNow'> = screen,
  ) {
    this.playlist = new PlaylistStateManager(callbacks);
    this.navigation = new NavigationEngine(this.playlist);
    this.schedule = new ScheduleChecker(() => this.checkSchedule());
    this.stopListening = cache.onFileCorrected((media) => this.takeFiles([media]));
  }

  /** Takes a whole new list. It is played as soon as its files are there; they are fetched in the background. */
  async setMedias(medias: readonly Media[]): Promise<void> {
    this.version += 1;
    const { version, playlist } = this;
    this.navigation.cancelPending();
    // A list mostly comes with a connection, and is judged by the time.
    ensureServerTimeSync();
    const received = processIncomingMedias(medias, [...playlist.medias, ...playlist.rawMedias]);
    playlist.setRawMedias(filterPreScheduleValid(received, getCurrentTime()));
    this.recalculateFromRawMedias();
    log.info('Mídias atualizadas', { received: medias.length, playable: playlist.medias.length });
    // Also what isn't to be shown now: the next start may be without a network.
    await this.cache.saveCachedMediaList(received);
    if (version === this.version) void this.download(version);
  }

  /** After a start that finds no file of the newest list: what played last goes on until the first one comes. */
  resume(lastPlayed: readonly Media[]): void {
    this.playlist.applyPlayable(
      computeGraceFallback(lastPlayed, getCurrentTime(), SCHEDULE_FALLBACK_GRACE_MS),
    );
  }

  /** Looks again at what is playable now. */
  recalculateFromRawMedias(): void {
    const now = getCurrentTime();
    const { rawMedias, medias } = this.playlist;
    const playable = filterActiveMedia(rawMedias, now);
    const isWaitingForFiles =
      playable.length === 0 &&
      rawMedias.some((media) => isMediaInSchedule(media, now) && !isMediaExpired(media, now));
    if (isWaitingForFiles) {
      const latest = indexById(rawMedias);
      const earlier = medias.map((media) => latest.get(media.id) ?? media);
      this.playlist.applyPlayable(computeGraceFallback(earlier, now, SCHEDULE_FALLBACK_GRACE_MS));
    } else {
      this.playlist.applyPlayable(playable);
    }
    this.schedule.arm(rawMedias);
  }

  /** Fetches the file of an item anew; the old one plays until then. Gives whether it was replaced. */
  async invalidateMediaCache(mediaId: string, { newUrl }: { newUrl?: string } = {}): Promise<boolean> {
    const isReplaced = await this.cache.invalidateMediaCache(mediaId, newUrl);
    if (isReplaced) this.takeFiles(await this.cache.getCachedMediaList());
    return isReplaced;
  }

  getMedias(): Media[] {
    return [...this.playlist.medias];
  }

  async nextMedia(): Promise<void> {
    this.navigation.next();
  }

  async previousMedia(): Promise<void> {
    this.navigation.previous();
  }

  async goToMedia(index: number): Promise<void> {
    this.navigation.goToMedia(index);
  }

  skipToNextCached(): boolean {
    return this.navigation.skipToNextCached();
  }

  /** From now on it tells nobody anything. */
  dispose(): void {
    this.version += 1;
    this.navigation.cancelPending();
    this.schedule.dispose();
    this.stopListening();
    this.playlist.dispose();
    log.debug('Controller disposed successfully');
  }

  private checkSchedule(): void {
    const { length: before } = this.playlist.medias;
    ensureServerTimeSync();
    this.recalculateFromRawMedias();
    const { length: after } = this.playlist.medias;
    if (before === after) return;
    log.info('Schedule boundary change detected', { before, after });
    // A shop that opens or closes: the owner may have changed the playlist meanwhile.
    if (before > 0 && after > 0) return;
    const reason = before === 0 ? 'schedule_empty_to_active' : 'schedule_active_to_empty';
    void guarded(log.warn, 'Schedule transition refresh failed', () => this.owner.refreshMediasNow(reason));
  }

  /** Again and again while files are missing: the next list may be long in coming. */
  private async download(version: number): Promise<void> {
    for (let attempt = 1; version === this.version; attempt += 1) {
      const medias = await guarded(log.error, 'Erro em downloads de background', () =>
        this.fetchFiles(version),
      );
      if (version !== this.version) return;
      const isComplete = this.playlist.rawMedias.every(isOnDisk);
      if (medias && (isComplete || attempt === 1)) this.playlist.emitDownloadsCompleted(medias);
      if (isComplete) return;
      await sleep(computeBackoffDelay({ attempt, ...MISSING_FILES_PAUSE }));
    }
  }

  /** First what is missing now or soon, then what is for later, or has a newer version. */
  private async fetchFiles(version: number): Promise<Media[]> {
    const { rawMedias } = this.playlist;
    const urgent = selectMediaToPredownload(rawMedias, getCurrentTime(), PREDOWNLOAD_WINDOW_MS);
    const wanted = [...new Set([...urgent, ...rawMedias])];
    const take = (medias: readonly Media[]) => {
      if (version === this.version) this.takeFiles(medias);
    };
    const medias = await this.cache.ensureAllDownloaded(wanted, take);
    take(medias);
    return medias;
  }

  private takeFiles(medias: readonly Media[]): void {
    const { playlist } = this;
    playlist.syncDownloadStateToRaw(medias);
    // Some may be of a former list, which plays on until the first file of this one is there.
    playlist.medias = withFilesOf(playlist.medias, medias);
    this.recalculateFromRawMedias();
  }
}
