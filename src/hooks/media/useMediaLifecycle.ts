import { useEffect, useRef } from 'react';

import { EVENT } from '../../constants/events';
import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import { subscribeAppLifecycle } from '../../services/supervision/appLifecycle';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import type { MediaTracking } from '../../services/proofOfPlay/MediaTracking';
import { beforeReload } from '../../services/safeReload';
import { type Screen, screen } from '../../services/screen';
import { getCurrentTime } from '../../services/serverClock';
import { selectIsOTADownloading, selectPlaybackRefreshNonce, useTVStore } from '../../stores/tv/tvStore';
import { selectIsPlaylistGettingReady, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { useEventCallback } from '../useEventCallback';
import { mediaTracking } from './mediaTracking';

const log = getLogger('media-playback');
const fetchLog = getLogger('initial-media-fetch');

/** A shorter look at another application leaves the picture as it is. */
const MIN_BACKGROUND_MS = 800;
const MIN_INTERVAL_BETWEEN_REFRESH_MS = 1200;

export interface MediaLifecycleOptions {
  /** The start-up has finished. */
  enabled: boolean;
  authenticated: boolean;
  currentMedia: Media | null;
  /** Nobody sees the playlist: something lies over it, or is shown in its place. */
  isHeld: boolean;
  navigateToNextMedia: () => void;
  tracking?: MediaTracking;
  owner?: Pick<
    Screen,
    'activity' | 'isAuthenticated' | 'isConnected' | 'refreshCurrentMedia' | 'refreshMediasNow' | 'send'
  >;
}

export interface MediaStartOptions {
  /** Another showing of the item that is on the screen already. */
  forceRefresh?: boolean;
}

/** Turns what the player signals into proof of play, into word to the dashboard, and into the next item. */
export function useMediaLifecycle({
  enabled,
  authenticated,
  currentMedia,
  isHeld,
  navigateToNextMedia,
  tracking = mediaTracking,
  owner = screen,
}: MediaLifecycleOptions) {
  useStartupFetch(enabled && authenticated, owner);
  useReplayOnReturn(owner, tracking);
  // Whatever restarts the logic: the showing that it cuts short was one.
  useEffect(() => beforeReload.add(() => tracking.handleMediaEnd('auto')), [tracking]);

  // Films wait while an update is fetched, and while a stick needs their decoder; pictures go on.
  const isFetchingUpdate = useTVStore(selectIsOTADownloading);
  const isDecoderLent = useUSBPlaylistStore(selectIsPlaylistGettingReady);
  const isPaused = isHeld || ((isFetchingUpdate || isDecoderLent) && currentMedia?.type === 'video');

  const currentId = currentMedia?.id;
  const showingNumber = useTVStore(selectPlaybackRefreshNonce);
  const hasMedia = currentMedia !== null;
  useEffect(() => {
    const { trackedShowing } = tracking;
    if (trackedShowing === null || (hasMedia && trackedShowing === showingNumber)) return;
    if (!hasMedia) log.info('Mídia interrompida (provavelmente por desconexão)');
    tracking.handleMediaEnd(hasMedia ? 'replaced' : 'skipped');
  }, [hasMedia, showingNumber, tracking]);

  useEffect(() => {
    if (isPaused) tracking.handleMediaEnd('replaced');
  }, [isPaused, tracking]);

  const handleMediaStartCallback = useEventCallback(({ forceRefresh = false }: MediaStartOptions = {}) => {
    if (!currentMedia || isPaused) return;
    const { id, title, type } = currentMedia;
    if (tracking.trackedShowing === showingNumber && !forceRefresh) {
      log.debug('Ignorando início duplicado para a mesma mídia', { id });
      return;
    }
    tracking.handleMediaEnd('replaced');
    log.debug('Mídia iniciada', { id, title, type });
    tracking.handleMediaStart(currentMedia, showingNumber);
    if (!owner.isConnected || !owner.isAuthenticated) return;
    const message = mediaPlaying(currentMedia);
    if (!message.url && !message.thumbnail) {
      log.info('MEDIA_PLAYING enviado sem preview - dashboard irá hidratar via ID', { id });
    }
    guardedSync(log.error, 'Falha ao enviar MEDIA_PLAYING', () => owner.send(EVENT.MEDIA_PLAYING, message));
  });

  const handleMediaEndCallback = useEventCallback(() => {
    log.info('Mídia finalizada - avançando automaticamente', { id: currentId });
    tracking.handleMediaEnd('auto');
    navigateToNextMedia();
  });

  /** The end that follows every failure moves the playlist on. */
  const handleMediaErrorCallback = useEventCallback((error: unknown) => {
    log.error('Erro na mídia', { id: currentId, error: errorText(error) });
    tracking.handleMediaEnd('error');
  });

  return { isPaused, handleMediaStartCallback, handleMediaEndCallback, handleMediaErrorCallback };
}

/** What the dashboard shows of a screen that it watches. Without a picture it finds the media by its id. */
function mediaPlaying(media: Media, now = getCurrentTime()) {
  const { id, title, type, url } = media;
  const thumbnail = media.thumbnail ?? media.thumbnailUrl ?? media.thumbnail_url;
  return {
    id,
    name: title || id,
    type: type || 'video',
    ...(url && { url }),
    ...(thumbnail && { thumbnail }),
    started_at: new Date(now).toISOString(),
  };
}

function useStartupFetch(isReady: boolean, owner: Pick<Screen, 'refreshMediasNow'>): void {
  const isDone = useRef(false);
  useEffect(() => {
    if (!isReady || isDone.current) return;
    isDone.current = true;
    fetchLog.info('Executando busca inicial de mídias (startup fetch)');
    owner
      .refreshMediasNow('media_lifecycle_fetch')
      .catch((error: unknown) =>
        fetchLog.info('Erro na busca inicial de mídias', { error: errorText(error) }),
      );
  }, [isReady, owner]);
}

/**
 * A video that was covered for a while may have lost its decoder: the item starts anew. Its showing has ended when it was
 * covered, though a television that falls asleep then notices it only when it wakes.
 */
function useReplayOnReturn(
  owner: Pick<Screen, 'activity' | 'refreshCurrentMedia'>,
  tracking: MediaTracking,
): void {
  useEffect(() => {
    const sinceReplay = new Stopwatch();
    return subscribeAppLifecycle(({ phase, backgroundDurationMs }) => {
      if (phase === 'sustained-background') tracking.handleMediaEnd('replaced', backgroundDurationMs);
      if (phase !== 'foreground' || backgroundDurationMs < MIN_BACKGROUND_MS) return;
      if (owner.activity.currentMediaId === null) return;
      if (sinceReplay.isWithin(MIN_INTERVAL_BETWEEN_REFRESH_MS)) return;
      sinceReplay.start();
      tracking.handleMediaEnd('replaced', backgroundDurationMs);
      guardedSync(log.debug, 'Falha ao repetir mídia após background', () => owner.refreshCurrentMedia());
    });
  }, [owner, tracking]);
}
