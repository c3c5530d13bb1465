import { memo, useMemo } from 'react';

import { useFruitlessRound } from '../../hooks/media/useFruitlessRound';
import { getLogger } from '../../services/logging/getLogger';
import { fileAddressOf, USB_IMAGE_DURATION_SECONDS, type USBMediaFile } from '../../services/usb/usbServices';
import type { MediaSourceItem } from '../../stores/localPlaylistStore';
import {
  selectCurrentPlaylistIndex,
  selectIsPlaylistActive,
  selectNextMedia,
  selectPlaylist,
  useUSBPlaylistStore,
} from '../../stores/usbPlaylistStore';
import { MediaSlidePlayer } from '../player/MediaSlidePlayer';

const log = getLogger('usb-media-player');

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
  const { length: count } = playlist;
  const round = useFruitlessRound(count, () => {
    log.warn('Nada do pendrive pôde ser exibido — voltando ao conteúdo', { count });
    useUSBPlaylistStore.getState().giveWay();
  });

  if (!isActive || !slide) return null;
  return (
    <MediaSlidePlayer
      media={slide}
      imageDurationSeconds={USB_IMAGE_DURATION_SECONDS}
      active={isActive}
      isReplaceable
      onAdvance={() => {
        nextMedia();
        round.onTurnOver();
      }}
      onProgress={() => {
        round.onProgress();
        onPicture?.();
      }}
    />
  );
});

const toSlide = ({ id, path, type, filename }: USBMediaFile): MediaSourceItem => ({
  id,
  uri: fileAddressOf(path),
  type,
  label: filename,
});
