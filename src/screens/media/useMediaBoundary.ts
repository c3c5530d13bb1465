import { useEffect, useRef, useState } from 'react';

import type { MediaStartOptions } from '../../hooks/media/useMediaLifecycle';
import { useEventCallback } from '../../hooks/useEventCallback';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { CodecRefresh } from '../../services/player/CodecRefresh';
import { Showing } from '../../services/player/Showing';
import { restartOr } from '../../services/player/video/VideoRecovery';
import { pendingReloadCoordinator } from '../../services/reload/PendingReloadCoordinator';
import { safeReload } from '../../services/safeReload';
import {
  getScheduledReloadState,
  shouldTriggerReload,
  triggerScheduledReload,
} from '../../services/scheduledReloadService';
import { healthEventBatcher } from '../../services/telemetry/healthEventBatcher';
import { useFailurePause } from './useFailurePause';

const log = getLogger('media-screen');

/** So many new players in a row, none of which played on, leave only a restart. */
const REMOUNT_LIMIT = 2;

interface BoundaryOptions {
  onMediaStart: (options?: MediaStartOptions) => void;
  onMediaEnd: () => void;
  onError: (reason: string) => void;
  itemCount: number;
  sessionKey: string;
  isSingleVideo: boolean;
  /** An update or another playlist has the device. */
  isBlocked: boolean;
}

/** What happens between two items, where a restart or a new video player disturbs nobody. */
export function useMediaBoundary({
  itemCount,
  sessionKey,
  isSingleVideo,
  isBlocked,
  ...callbacks
}: BoundaryOptions) {
  const [isVideoMounted, setVideoMounted] = useState(true);
  const recoveries = useRef({ remounts: 0, exhaustions: 0 });
  const hadNewPlayer = useRef<() => boolean>(() => false);
  const isRefreshBlocked = useEventCallback(() => isBlocked);
  const [codec] = useState(
    () => new CodecRefresh({ setMounted: setVideoMounted, isBlocked: isRefreshBlocked }),
  );
  useEffect(() => () => codec.dispose(), [codec]);
  useEffect(() => codec.watchSingleVideo(isSingleVideo), [codec, isSingleVideo]);

  const { isNothingShown, onFailure, onPicture, pauseBefore } = useFailurePause(itemCount, sessionKey);
  const onStart = useEventCallback(callbacks.onMediaStart);
  const onError = useEventCallback((reason: string) => {
    onFailure();
    callbacks.onError(reason);
  });
  const goOn = useEventCallback(() => pauseBefore(callbacks.onMediaEnd));

  const handleMediaBoundary = useEventCallback((ended: Media | null) => {
    if (ended?.type === 'video') codec.countVideoEnd();
    else codec.countImage();
    if (getScheduledReloadState().isPendingReload && shouldTriggerReload()) {
      log.info('[SCHEDULED-RELOAD] Triggering at media transition boundary', { id: ended?.id });
      void triggerScheduledReload().then(goOn);
    } else if (pendingReloadCoordinator.tryFlushAtBoundary(goOn)) {
      log.info('Reload pendente disparado na fronteira de mídia');
    } else if (!codec.isDue || !codec.refresh('proactive', goOn)) {
      goOn();
    }
  });
  const [showing] = useState(() => new Showing({ onStart, onEnd: handleMediaBoundary, onError }));

  const handleRecoveryRemount = useEventCallback(() => {
    const remounts = (recoveries.current.remounts += 1);
    if (remounts < REMOUNT_LIMIT && hadNewPlayer.current()) {
      // It plays on each time, up to the same place: that would never end.
      log.warn('[CODEC-REFRESH] Stuck again with a new player — skipping media', { id: showing.media?.id });
      if (showing.media) void mediaCacheService.reportUnplayableFile(showing.media);
      showing.end();
      return;
    }
    if (remounts < REMOUNT_LIMIT) {
      hadNewPlayer.current = showing.follow();
      log.warn('[CODEC-REFRESH] Recovery remount triggered');
      if (!codec.refresh('recovery')) showing.end();
      return;
    }
    log.error(`[CODEC-REFRESH] Recovery remount limit (${REMOUNT_LIMIT}) — death spiral, restarting app`, {
      id: showing.media?.id,
      remounts,
    });
    void restartOr(() => showing.end(), safeReload('codec_death_spiral', 'MediaScreenContainer'));
  });

  const handleRecoveryExhausted = useEventCallback(() => {
    const exhaustions = (recoveries.current.exhaustions += 1);
    log.warn('[CODEC-REFRESH] Recovery exhausted — parent tracking', { exhaustions });
    const { id, title } = showing.media ?? {};
    healthEventBatcher.enqueue({
      eventType: 'media_stall',
      ...(id && { mediaId: id }),
      ...(title && { mediaTitle: title }),
      detail: `recovery exhausted (consecutive=${exhaustions})`,
    });
  });

  const handleRecoverySuccess = useEventCallback(() => {
    recoveries.current = { remounts: 0, exhaustions: 0 };
  });

  return {
    showing,
    isVideoMounted,
    isNothingShown,
    onPicture,
    codec,
    handleRecoveryRemount,
    handleRecoveryExhausted,
    handleRecoverySuccess,
  };
}
