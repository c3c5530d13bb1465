import { memo, useEffect, useMemo } from 'react';

import { useFruitlessRound } from '../../hooks/media/useFruitlessRound';
import { useIsInBackground } from '../../hooks/media/useIsInBackground';
import { useDelayedFlag } from '../../hooks/useDelayedFlag';
import { useEventCallback } from '../../hooks/useEventCallback';
import { getLogger } from '../../services/logging/getLogger';
import { type Sound, soundMix } from '../../services/sound/SoundMix';
import { fileAddressOf, USB_IMAGE_DURATION_SECONDS, type USBMediaFile } from '../../services/usb/usbServices';
import type { MediaSourceItem } from '../../stores/localPlaylistStore';
import {
  selectCurrentPlaylistIndex,
  selectIsPlaylistActive,
  selectIsPlaylistGettingReady,
  selectNextMedia,
  selectPlaylist,
  useUSBPlaylistStore,
} from '../../stores/usbPlaylistStore';
import { MediaSlidePlayer } from '../player/MediaSlidePlayer';

const log = getLogger('usb-media-player');

/** The film below has let go of its decoder by then. One that isn't free would be replaced by slow software. */
const DECODER_MS = 300;
/** Of a stick that hangs, each file takes its whole time, and the film below stands still meanwhile. */
const GETTING_READY_LIMIT_MS = 60_000;

interface USBMediaPlayerProps {
  /** Something of the stick can be seen. */
  onPicture?: () => void;
}

/** Plays what was chosen from a stick, round after round. */
export const USBMediaPlayer = memo(function USBMediaPlayer({ onPicture }: USBMediaPlayerProps) {
  const isActive = useUSBPlaylistStore(selectIsPlaylistActive);
  const playlist = useUSBPlaylistStore(selectPlaylist);
  const nextMedia = useUSBPlaylistStore(selectNextMedia);
  const file = playlist[useUSBPlaylistStore(selectCurrentPlaylistIndex)];
  const slide = useMemo(() => (file ? toSlide(file) : null), [file]);
  const isDecoderFree = useDelayedFlag(isActive, DECODER_MS);
  const { length: count } = playlist;
  const giveWay = useEventCallback(() => {
    log.warn('Nada do pendrive pôde ser exibido — voltando ao conteúdo', { count });
    useUSBPlaylistStore.getState().giveWay();
  });
  const round = useFruitlessRound(count, giveWay);
  const isGettingReady = useUSBPlaylistStore(selectIsPlaylistGettingReady);
  const isInBackground = useIsInBackground();
  const hangs = useDelayedFlag(isGettingReady && !isInBackground, GETTING_READY_LIMIT_MS);
  useEffect(() => {
    if (hangs) giveWay();
  }, [hangs, giveWay]);

  if (!isActive || !slide || (slide.type === 'video' && !isDecoderFree)) return null;
  return (
    <MediaSlidePlayer
      media={slide}
      imageDurationSeconds={USB_IMAGE_DURATION_SECONDS}
      active={isActive}
      isReplaceable
      sound={soundOfStick}
      onAdvance={() => {
        nextMedia();
        round.onTurnOver();
      }}
      onPicture={() => {
        useUSBPlaylistStore.getState().showPlaylist();
        onPicture?.();
      }}
      onProgress={() => {
        // A film of which only the sound can be played gets further, too.
        if (useUSBPlaylistStore.getState().isPlaylistSeen) round.onProgress();
      }}
    />
  );
});

/** None of its films is heard before there is something to see. */
const soundOfStick: Sound = (apply) => {
  const follow = (isSeen: boolean) => apply(isSeen ? soundMix.gainOf('stick') : { volume: 0, muted: false });
  follow(useUSBPlaylistStore.getState().isPlaylistSeen);
  return useUSBPlaylistStore.subscribe((now, before) => {
    if (now.isPlaylistSeen !== before.isPlaylistSeen) follow(now.isPlaylistSeen);
  });
};

const toSlide = ({ id, path, type, filename }: USBMediaFile): MediaSourceItem => ({
  id,
  uri: fileAddressOf(path),
  type,
  label: filename,
});
