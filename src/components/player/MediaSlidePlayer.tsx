import { memo, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { useEventCallback } from '../../hooks/useEventCallback';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useIsInBackground } from '../../hooks/media/useIsInBackground';
import { FAILED_MS, StallWatch } from '../../services/player/rescue/StallWatch';
import { Showing } from '../../services/player/Showing';
import { AT_REST } from '../../services/player/video/VideoPlayback';
import { type Sound, soundMix } from '../../services/sound/SoundMix';
import { type MediaSourceItem, toCachedMedia } from '../../stores/localPlaylistStore';
import { selectIsShuttingDown, useTVStore } from '../../stores/tv/tvStore';
import { FittedText } from '../FittedText';
import { ImageRenderer, isSamePicture, type Picture } from './ImageRenderer';
import { VideoPlayerSection } from './VideoPlayerSection';

const FADE_IN_MS = 300;

export interface MediaSlidePlayerProps {
  media: MediaSourceItem | null | undefined;
  imageDurationSeconds: number;
  /** Asks for the next item. When the same one stays, it is shown once more. */
  onAdvance: () => void;
  /** The picture can be seen, or the film gets further; never said of what can't be shown. */
  onProgress?: () => void;
  /** There is something to be seen of it, a film's first frame included. */
  onPicture?: () => void;
  /** While false, nothing gives way to the next item, and a film leaves its decoder to others. */
  active?: boolean;
  /** Others can replace the files, and nobody tells of it. */
  isReplaceable?: boolean;
  /** That of what phones have sent, unless given. */
  sound?: Sound;
}

/** Shows the files of a phone or a stick over the whole screen, one after the other. What can't be shown is passed over. */
export const MediaSlidePlayer = memo(function MediaSlidePlayer({
  media = null,
  imageDurationSeconds,
  onAdvance,
  onProgress,
  onPicture,
  active = true,
  isReplaceable = false,
  sound = soundMix.soundOf('phone'),
}: MediaSlidePlayerProps) {
  const styles = useFittedStyles(createStyles);
  const isShuttingDown = useTVStore(selectIsShuttingDown);
  const isHeld = useIsInBackground();
  const isActive = active && !isHeld;
  const { number, item, next } = useShowingNumber(media);

  const advance = useEventCallback(() => {
    if (!isActive) return;
    next();
    onAdvance();
  });
  const progress = useEventCallback(() => onProgress?.());
  const [{ showing, stallWatch }] = useState(() => {
    const showing = new Showing({ onStart: () => undefined, onError: () => undefined, onEnd: advance });
    return { showing, stallWatch: new StallWatch(showing, progress) };
  });
  // Before the player hears of it: what it is told then belongs to the new showing.
  useLayoutEffect(() => showing.show(number, item), [showing, number, item]);

  const type = item?.type;
  useEffect(() => {
    if (!isActive) return undefined;
    // It has ended while nothing was to give way.
    if (showing.hasEnded) advance();
    if (type !== 'video') return undefined;
    stallWatch.watch();
    return () => stallWatch.stop();
  }, [isActive, type, number, showing, stallWatch, advance]);
  /** The number of the showing whose picture can't be shown. */
  const [failed, setFailed] = useState<number | null>(null);
  const imageMs = failed === number ? FAILED_MS : imageDurationSeconds * 1000;
  useEffect(() => {
    if (!isActive || type !== 'image') return undefined;
    const timer = setTimeout(() => showing.end(), imageMs);
    return () => clearTimeout(timer);
  }, [isActive, type, number, showing, imageMs]);

  const wanted: Picture | null =
    media?.type === 'image'
      ? { mediaId: media.id, source: media.uri, version: media.id, isReplaceable, title: media.label }
      : null;
  const [seen, setSeen] = useState<Picture | null>(null);
  // The last film stays until there is something in its place; then its decoder is free.
  const [hasFilm, setHasFilm] = useState(false);
  if (type === 'video' && !hasFilm) setHasFilm(true);
  if (!media && (seen || hasFilm)) {
    setSeen(null);
    setHasFilm(false);
  }

  const isPictureSeen = wanted !== null && isSamePicture(wanted, seen);
  const tellPicture = useEventCallback(() => onPicture?.());
  useEffect(() => {
    if (!isPictureSeen) return;
    tellPicture();
    progress();
  }, [isPictureSeen, number, progress, tellPicture]);

  if (!media) return null;
  return (
    <View style={styles.screen}>
      {hasFilm ? (
        <VideoPlayerSection
          showing={showing}
          rescue={stallWatch}
          sound={sound}
          inputs={{
            ...AT_REST,
            media: item,
            source: media.uri,
            isHeld,
            isShuttingDown,
            isDecoderLent: !active,
          }}
          surroundings={{
            onPicture: () => {
              setSeen(null);
              tellPicture();
            },
            onPositionAdvance: () => undefined,
            onDecoderReleased: () => useTVStore.getState().tellDecoderReleased(),
          }}
        />
      ) : null}
      <ImageRenderer
        wanted={wanted}
        seen={seen}
        // Over what was there before, it would come out of black.
        fadeInMs={number === 1 ? FADE_IN_MS : 0}
        onSeen={(picture) => {
          setSeen(picture);
          setHasFilm(false);
        }}
        onError={(picture) => {
          if (isSamePicture(picture, wanted)) setFailed(number);
        }}
      />
      {type === 'video' || type === 'image' ? null : (
        <View style={styles.loading}>
          <ActivityIndicator size="large" color={PLAYER_COLORS.BRAND} />
          <FittedText style={styles.text}>Carregando mídia…</FittedText>
        </View>
      )}
    </View>
  );
});

/** Tells the showings apart, also two of the same item, which may come as a new object whenever its list is read. */
function useShowingNumber(media: MediaSourceItem | null) {
  const [shown, setShown] = useState({ media, number: 1 });
  const { number } = shown;
  if (media?.id !== shown.media?.id || media?.uri !== shown.media?.uri) {
    setShown({ media, number: number + 1 });
  }
  return {
    number,
    item: useMemo(() => shown.media && toCachedMedia(shown.media), [shown.media]),
    /** Begins another one, unless another item has done so. */
    next: () => setShown((now) => (now.number === number ? { ...now, number: number + 1 } : now)),
  };
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: { ...StyleSheet.absoluteFill, zIndex: 1, backgroundColor: PLAYER_COLORS.BACKDROP },
    loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: fit(32) },
    text: { color: PLAYER_COLORS.TITLE, fontSize: fit(48), lineHeight: fit(64) },
  });
}
