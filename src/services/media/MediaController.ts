import { guarded } from '../../lib/guarded';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService, type MediaCacheService } from '../mediaCacheService';
import { NavigationEngine } from '../playback/NavigationEngine';
import { type MediaControllerCallbacks, PlaylistStateManager } from '../playback/PlaylistStateManager';
import { ScheduleChecker } from '../playback/ScheduleChecker';
import { type Screen, screen } from '../screen';
import { ensureServerTimeSync, getCurrentTime } from '../serverClock';
import { indexById } from './downloadState';
import type { Media } from './Media';
import { filterActiveMedia, filterPreScheduleValid, isMediaExpired, isMediaInSchedule } from './playability';
import { computeGraceFallback, processIncomingMedias, selectMediaToPredownload } from './playlistChanges';

export type { MediaControllerCallbacks };

const log = getLogger('media-controller');

const SCHEDULE_FALLBACK_GRACE_MS = 60_000;
const PREDOWNLOAD_WINDOW_MS = 300_000;

type Cache = Pick<
  MediaCacheService,
  'ensureAllDownloaded' | 'getCachedMediaList' | 'invalidateMediaCache' | 'saveCachedMediaList'
>;

/**
 * Turns the server's playlist into the one that is played now, and moves through it. What plays goes on until
 * something newer can be shown in its place.
 */
export class MediaController {
  private readonly playlist: PlaylistStateManager;
  private readonly navigation: NavigationEngine;
  private readonly schedule: ScheduleChecker;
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

  /** First what is missing now or soon, then what is for later, or has a newer version. */
  private async download(version: number): Promise<void> {
    const { rawMedias } = this.playlist;
    const urgent = selectMediaToPredownload(rawMedias, getCurrentTime(), PREDOWNLOAD_WINDOW_MS);
    const wanted = [...new Set([...urgent, ...rawMedias])];
    const take = (medias: readonly Media[]) => {
      if (version === this.version) this.takeFiles(medias);
    };
    await guarded(log.error, 'Erro em downloads de background', async () => {
      const medias = await this.cache.ensureAllDownloaded(wanted, take);
      take(medias);
      if (version === this.version) this.playlist.emitDownloadsCompleted(medias);
    });
  }

  private takeFiles(medias: readonly Media[]): void {
    this.playlist.syncDownloadStateToRaw(medias);
    this.recalculateFromRawMedias();
  }
}
