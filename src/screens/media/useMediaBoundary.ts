import { useEffect, useRef, useState } from 'react';

import type { MediaStartOptions } from '../../hooks/media/useMediaLifecycle';
import { useEventCallback } from '../../hooks/useEventCallback';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { CodecRefresh } from '../../services/player/CodecRefresh';
import { Showing } from '../../services/player/Showing';
import { restartOr } from '../../services/player/video/VideoRecoveryHandlers';
import { pendingReloadCoordinator } from '../../services/restart/PendingReloadCoordinator';
import { safeReload } from '../../services/safeReload';
import { shouldTriggerReload, triggerScheduledReload } from '../../services/restart/scheduledReloadService';
import { healthEventBatcher } from '../../services/telemetry/healthEventBatcher';
import { useFailurePause } from './useFailurePause';

const log = getLogger('media-screen');

/** So many new players in a row, none of which played on, leave only a restart. */
const REMOUNT_LIMIT = 2;
const NO_RECOVERIES = { consecutiveExhaustions: 0, remountRecoveryCount: 0 };

interface BoundaryOptions {
  onMediaStart: (options?: MediaStartOptions) => void;
  onMediaEnd: () => void;
  onError: (reason: string) => void;
  itemCount: number;
  sessionKey: string;
  isSingleVideo: boolean;
  /** Something else has the device while one of them holds. */
  guards: Readonly<Record<string, boolean>>;
}

/** What happens between two items, where a restart or a new video player disturbs nobody. */
export function useMediaBoundary({
  itemCount,
  sessionKey,
  isSingleVideo,
  guards,
  ...callbacks
}: BoundaryOptions) {
  const [isVideoMounted, setVideoMounted] = useState(true);
  const recoveries = useRef(NO_RECOVERIES);
  const hadNewPlayer = useRef<() => boolean>(() => false);
  const newestGuards = useEventCallback(() => guards);
  const countedRecoveries = useEventCallback(() => recoveries.current);
  const [codec] = useState(
    () =>
      new CodecRefresh({
        setMounted: setVideoMounted,
        guards: newestGuards,
        recoveries: countedRecoveries,
      }),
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
    if (shouldTriggerReload()) {
      log.info('[SCHEDULED-RELOAD] Triggering at media transition boundary', {
        id: ended?.id,
        type: ended?.type,
      });
      void triggerScheduledReload().then(goOn);
    } else if (pendingReloadCoordinator.tryFlushAtBoundary(goOn)) {
      log.info('Reload pendente disparado na fronteira de mídia');
    } else if (!codec.refreshWhenDue(goOn)) {
      goOn();
    }
  });
  const [showing] = useState(() => new Showing({ onStart, onEnd: handleMediaBoundary, onError }));

  const handleRecoveryRemount = useEventCallback(() => {
    const remountRecoveryCount = recoveries.current.remountRecoveryCount + 1;
    recoveries.current = { ...recoveries.current, remountRecoveryCount };
    if (remountRecoveryCount >= REMOUNT_LIMIT) {
      log.error(`[CODEC-REFRESH] Recovery remount limit (${REMOUNT_LIMIT}) — death spiral, restarting app`, {
        id: showing.media?.id,
        remountRecoveryCount,
      });
      void restartOr(() => showing.end(), safeReload('codec_death_spiral', 'MediaScreenContainer'));
    } else if (hadNewPlayer.current()) {
      // It plays on each time, up to the same place: that would never end.
      log.warn('[CODEC-REFRESH] Stuck again with a new player — skipping media', { id: showing.media?.id });
      if (showing.media) void mediaCacheService.reportUnplayableFile(showing.media);
      showing.end();
    } else {
      hadNewPlayer.current = showing.follow();
      log.warn('[CODEC-REFRESH] Recovery remount triggered');
      if (!codec.refreshVideoCodec('recovery')) showing.end();
    }
  });

  const handleRecoveryExhausted = useEventCallback(() => {
    const consecutiveExhaustions = recoveries.current.consecutiveExhaustions + 1;
    recoveries.current = { ...recoveries.current, consecutiveExhaustions };
    log.warn('[CODEC-REFRESH] Recovery exhausted — parent tracking', { consecutiveExhaustions });
    const { id, title } = showing.media ?? {};
    healthEventBatcher.enqueue({
      eventType: 'media_stall',
      ...(id && { mediaId: id }),
      ...(title && { mediaTitle: title }),
      detail: `recovery exhausted (consecutive=${consecutiveExhaustions})`,
    });
  });

  const handleRecoverySuccess = useEventCallback(() => {
    recoveries.current = NO_RECOVERIES;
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
