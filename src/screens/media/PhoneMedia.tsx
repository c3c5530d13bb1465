import { useEffect, useState } from 'react';

import { MediaSlidePlayer } from '../../components/player/MediaSlidePlayer';
import { useFruitlessRound } from '../../hooks/media/useFruitlessRound';
import { isWary } from '../../services/restart/ShortLives';
import {
  LOCAL_IMAGE_DURATION_SECONDS,
  selectLocalCurrentMedia,
  selectLocalItems,
  selectLocalNext,
  selectLocalRefresh,
  useLocalPlaylistStore,
} from '../../stores/localPlaylistStore';
import { selectIsPlaylistGettingReady, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';

/** What couldn't be shown mustn't keep the television busy all night. */
const REST_MS = 5 * 60_000;

interface PhoneMediaProps {
  /** Whether there is anything to be seen of it. */
  onChange: (isSeen: boolean) => void;
}

/**
 * What phones have once sent, for the time in which the account has nothing to show. This list moves by itself, and the
 * dashboard, which knows none of it, hears nothing.
 */
export function PhoneMedia({ onChange }: PhoneMediaProps) {
  const media = useLocalPlaylistStore(selectLocalCurrentMedia);
  const { length: count } = useLocalPlaylistStore(selectLocalItems);
  const next = useLocalPlaylistStore(selectLocalNext);
  const refresh = useLocalPlaylistStore(selectLocalRefresh);
  const isStickGettingReady = useUSBPlaylistStore(selectIsPlaylistGettingReady);
  const [isResting, setResting] = useState(false);
  const round = useFruitlessRound(count, () => {
    setResting(true);
    onChange(false);
  });
  useEffect(() => {
    if (!isResting) return undefined;
    const timer = setTimeout(() => setResting(false), REST_MS);
    return () => clearTimeout(timer);
  }, [isResting]);
  useEffect(() => void isWary().then(setResting).then(refresh), [refresh]);
  const hasMedia = media !== null;
  useEffect(() => onChange(hasMedia), [onChange, hasMedia]);
  return (
    <MediaSlidePlayer
      media={isResting ? null : media}
      imageDurationSeconds={LOCAL_IMAGE_DURATION_SECONDS}
      active={!isStickGettingReady}
      onAdvance={() => {
        next();
        round.onTurnOver();
      }}
      onProgress={() => {
        round.onProgress();
        onChange(true);
      }}
    />
  );
}
