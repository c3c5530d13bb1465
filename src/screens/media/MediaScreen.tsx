import { memo, useEffect, useLayoutEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { MediaErrorState } from '../../components/player/MediaErrorState';
import { ImageRenderer, isSamePicture, type Picture } from '../../components/player/ImageRenderer';
import { shouldShowEmptyPlaylistState } from '../../components/player/playerStatus';
import { VideoPlayerSection } from '../../components/player/VideoPlayerSection';
import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { useImageMemoryRelease } from '../../hooks/media/useImageMemoryRelease';
import { useMediaAutoRecovery } from '../../hooks/media/useMediaAutoRecovery';
import type { MediaStartOptions } from '../../hooks/media/useMediaLifecycle';
import { useEventCallback } from '../../hooks/useEventCallback';
import { getDeviceCapability } from '../../services/device/deviceCapability';
import { fileKey } from '../../services/media/downloadState';
import type { Media } from '../../services/media/Media';
import { resolveImageDurationSeconds } from '../../services/media/playability';
import { mediaCacheService } from '../../services/mediaCacheService';
import { ImageTimer } from '../../services/player/ImageTimer';
import { computePlaylistShape } from '../../services/player/playlistShape';
import type { Showing } from '../../services/player/Showing';
import { resolveNextVideoPreloadSource, resolveVideoSource } from '../../services/player/video/videoSource';
import {
  selectIsOTADownloading,
  selectIsShuttingDown,
  selectPlaybackRefreshNonce,
  useTVStore,
} from '../../stores/tv/tvStore';
import { selectIsPlaylistGettingReady, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { PhoneMedia } from './PhoneMedia';
import { useDisplayedMedia } from './useDisplayedMedia';
import { useMediaBoundary } from './useMediaBoundary';
import { useMediaFile } from './useMediaFile';

export interface MediaScreenProps {
  medias: readonly Media[];
  currentMedia: Media | null;
  /** Something lies over the playlist, which nobody sees. */
  isHeld: boolean;
  onMediaEnd: () => void;
  onMediaStart: (options?: MediaStartOptions) => void;
  /** An item can be seen. */
  onPicture: () => void;
  onError: (reason: string) => void;
  isOffline: boolean;
  isLoadingMedias: boolean;
  /** The start has found nothing to play. */
  hasTimedOut: boolean;
  onRetry: () => void;
  onForceReconnect: () => void;
  /** There is a playlist, but not for now. */
  isAllOutOfSchedule: boolean;
  onVideoPositionAdvance: () => void;
}

/** Plays the playlist: one video player under the images, and never a black frame that the device doesn't force. */
export const MediaScreen = memo(function MediaScreen({
  medias,
  currentMedia,
  isHeld,
  onMediaEnd,
  onMediaStart,
  onPicture,
  onError,
  isOffline,
  isLoadingMedias,
  hasTimedOut,
  onRetry,
  onForceReconnect,
  isAllOutOfSchedule,
  onVideoPositionAdvance,
}: MediaScreenProps) {
  // It counts the showings: another number, and only that, is another showing.
  const showingNumber = useTVStore(selectPlaybackRefreshNonce);
  const isShuttingDown = useTVStore(selectIsShuttingDown);
  const isOTADownloading = useTVStore(selectIsOTADownloading);
  const isDecoderLent = useUSBPlaylistStore(selectIsPlaylistGettingReady);
  const { playList, displayed, isEmptied } = useDisplayedMedia(medias, currentMedia);
  const { isSingleVideo, isSingleImage } = computePlaylistShape(playList);
  const { showing, rescue, ...boundary } = useMediaBoundary({
    onMediaStart,
    onMediaEnd,
    onError,
    playList,
    showingNumber,
    isSingleVideo,
    guards: { isOTADownloading, isHeld, isShuttingDown },
  });

  // Before the players hear of it: what they are told then belongs to the new showing.
  useLayoutEffect(() => showing.show(showingNumber, displayed), [showing, showingNumber, displayed]);

  const verifiedLocalPath = useMediaFile(displayed, { playList, showingNumber, showing });
  const source = displayed && resolveVideoSource(displayed, verifiedLocalPath);
  /**
   * The picture that couldn't be shown. Its view tries once: where it is the only item, the next showing needs another,
   * told apart by the attempt.
   */
  const [failed, setFailed] = useState({ id: '', showingNumber: 0, attempt: '' });
  const nextAttempt = showingNumber === failed.showingNumber ? failed.attempt : ` ${failed.showingNumber}`;
  const attempt = displayed?.id === failed.id ? nextAttempt : '';
  const wanted: Picture | null =
    displayed?.type === 'image' && verifiedLocalPath
      ? {
          mediaId: displayed.id,
          source: verifiedLocalPath,
          version: fileKey(displayed) + attempt,
          title: displayed.title,
        }
      : null;
  const [seen, setSeen] = useState<Picture | null>(null);
  // Nothing is left to be shown.
  if (!displayed && seen) setSeen(null);
  const hasFailed = boundary.isNothingShown && seen === null;
  const isEmpty = playList.length === 0 && !isHeld;
  const [hasPhoneMedia, setHasPhoneMedia] = useState(false);
  const showsPhoneMedia = isEmpty && hasPhoneMedia;
  const isStatusShown =
    !showsPhoneMedia &&
    shouldShowEmptyPlaylistState({
      activeMediaCount: hasFailed ? 0 : playList.length,
      isAllOutOfSchedule,
      isShuttingDown,
      isHeld,
    });

  useImagePlaybackTimer({
    media: wanted && !isHeld ? displayed : null,
    showingNumber,
    isSingleImage,
    showing,
  });
  useImageMemoryRelease(displayed?.id);
  useMediaAutoRecovery({
    isOffline,
    hasTimedOut,
    activeMediasCount: playList.length,
    onForceReconnect,
    onRetry,
  });

  const tellPicture = () => {
    boundary.onPicture();
    onPicture();
  };
  // Without a picture over it, the video's last frame is what people see until there is one.
  const isVideoInFront = displayed !== null && (displayed.type === 'video' || seen === null);
  const preload = resolveNextVideoPreloadSource({
    allowPreload: getDeviceCapability().allowPreload,
    displayed,
    medias: playList,
  });

  return (
    <View style={styles.screen}>
      {isStatusShown ? (
        <MediaErrorState
          isOffline={isOffline}
          isLoadingMedias={isLoadingMedias}
          hasTimedOut={hasTimedOut || isEmptied || hasFailed}
        />
      ) : null}
      {isEmpty ? <PhoneMedia onChange={setHasPhoneMedia} /> : null}
      {boundary.isVideoMounted && !showsPhoneMedia ? (
        <View style={isVideoInFront ? [StyleSheet.absoluteFill, styles.video] : styles.hiddenVideo}>
          <VideoPlayerSection
            showing={showing}
            rescue={rescue}
            inputs={{
              media: displayed,
              source,
              preload,
              isSingleVideo,
              isHeld,
              isOTADownloading,
              isShuttingDown,
              isDecoderLent,
            }}
            surroundings={{
              onPicture: () => {
                setSeen(null);
                tellPicture();
                boundary.codec.onPicture();
              },
              onPositionAdvance: onVideoPositionAdvance,
              onDecoderReleased: () => useTVStore.getState().tellDecoderReleased(),
            }}
          />
        </View>
      ) : null}
      <ImageRenderer
        wanted={wanted}
        seen={seen}
        onSeen={(picture) => {
          setSeen(picture);
          tellPicture();
        }}
        onError={(picture) => {
          if (!isSamePicture(picture, wanted) || showing.hasEnded) return;
          setFailed({ id: picture.mediaId, showingNumber, attempt });
          if (displayed) void mediaCacheService.reportUnplayableFile(displayed);
          showing.fail('Image load failed');
        }}
      />
    </View>
  );
});

interface ImagePlaybackOptions {
  /** Null while no image can be seen. */
  media: Media | null;
  showingNumber: number;
  isSingleImage: boolean;
  showing: Showing;
}

function useImagePlaybackTimer({ media, showingNumber, isSingleImage, showing }: ImagePlaybackOptions): void {
  const [timer] = useState(() => new ImageTimer(showing));
  const seconds = media && resolveImageDurationSeconds(media);
  const run = useEventCallback(() => timer.run(media, isSingleImage));
  useEffect(run, [run, seconds, showingNumber, isSingleImage]);
  useEffect(() => () => timer.stop(), [timer]);
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: PLAYER_COLORS.BACKDROP, overflow: 'hidden' },
  video: { zIndex: 2 },
  // Its player stays alive behind the images, and can get the next video ready.
  hiddenVideo: {
    position: 'absolute',
    width: 1,
    height: 1,
    opacity: 0,
    zIndex: -1,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
});
