import { useEffect, useState } from 'react';

import type { MediaStartOptions } from '../../hooks/media/useMediaLifecycle';
import { useEventCallback } from '../../hooks/useEventCallback';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { CodecRefresh } from '../../services/player/CodecRefresh';
import { FilmRescue } from '../../services/player/rescue/FilmRescue';
import { Showing } from '../../services/player/Showing';
import { pendingReloadCoordinator } from '../../services/restart/PendingReloadCoordinator';
import { shouldTriggerReload, triggerScheduledReload } from '../../services/restart/scheduledReloadService';
import { useFailurePause } from './useFailurePause';

const log = getLogger('media-screen');

interface BoundaryOptions {
  onMediaStart: (options?: MediaStartOptions) => void;
  onMediaEnd: () => void;
  onError: (reason: string) => void;
  playList: readonly Media[];
  showingNumber: number;
  isSingleVideo: boolean;
  /** Something else has the device while one of them holds. */
  guards: Readonly<Record<'isOTADownloading' | 'isHeld' | 'isShuttingDown', boolean>>;
}

/** What happens between two items, where a restart or a new video player disturbs nobody. */
export function useMediaBoundary({
  playList,
  showingNumber,
  isSingleVideo,
  guards,
  ...callbacks
}: BoundaryOptions) {
  const [isVideoMounted, setVideoMounted] = useState(true);
  const { isNothingShown, onFailure, onPicture, pauseBefore } = useFailurePause(playList, showingNumber);
  const newestGuards = useEventCallback(() => guards);
  const onStart = useEventCallback(callbacks.onMediaStart);
  const onError = useEventCallback((reason: string) => {
    onFailure();
    callbacks.onError(reason);
  });

  const goOn = useEventCallback(() => pauseBefore(callbacks.onMediaEnd));
  const [{ showing, codec, rescue }] = useState(() => {
    const showing = new Showing({ onStart, onError, onEnd: () => handleMediaBoundary(showing, codec, goOn) });
    const codec: CodecRefresh = new CodecRefresh({
      setMounted: setVideoMounted,
      guards: newestGuards,
      recoveries: () => rescue.counts,
    });
    const rescue = new FilmRescue(showing, () => codec.refreshVideoCodec('recovery'));
    return { showing, codec, rescue };
  });
  useEffect(() => () => codec.dispose(), [codec]);
  useEffect(() => codec.watchSingleVideo(isSingleVideo), [codec, isSingleVideo]);

  return { showing, rescue, codec, isVideoMounted, isNothingShown, onPicture };
}

/** Goes on with the next item, and does what has waited for the end of this one. */
function handleMediaBoundary(showing: Showing, codec: CodecRefresh, goOn: () => void): void {
  const { media, number } = showing;
  if (media?.type === 'video') codec.countVideoEnd();
  else codec.countImage();
  // A restart finds the next item in its place, and when none comes, that plays on by itself.
  if (shouldTriggerReload()) {
    log.info('[SCHEDULED-RELOAD] Triggering at media transition boundary', {
      id: media?.id,
      type: media?.type,
    });
    void triggerScheduledReload();
  } else if (pendingReloadCoordinator.tryFlushAtBoundary()) {
    log.info('Reload pendente disparado na fronteira de mídia');
  } else if (codec.refreshWhenDue(() => showing.number === number && goOn())) {
    return;
  }
  goOn();
}
