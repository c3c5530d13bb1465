import { useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { MediaSlidePlayer } from '../../components/player/MediaSlidePlayer';
import { PLAYER_COLORS } from '../../constants/colorPalettes';
import { useFruitlessRound } from '../../hooks/media/useFruitlessRound';
import { useEventCallback } from '../../hooks/useEventCallback';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useInteractiveUi } from '../../hooks/useInteractiveUi';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { getLogger } from '../../services/logging/getLogger';
import { resilienceSupervisor } from '../../services/supervision/ResilienceSupervisor';
import {
  LOCAL_IMAGE_DURATION_SECONDS,
  type MediaSourceItem,
  selectLocalCurrentMedia,
  selectLocalItems,
  selectLocalNext,
  selectLocalStop,
  useLocalPlaylistStore,
} from '../../stores/localPlaylistStore';
import { selectIsPlaylistGettingReady, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';

const log = getLogger('local-playlist-player');

const EXPECTED_VIDEO_MS = 600_000;
const EXPECTED_IMAGE_MS = LOCAL_IMAGE_DURATION_SECONDS * 1000;
const STALL_FACTOR = 3;

/** Plays what phones have sent, round after round, until somebody presses Back. */
export function LocalPlaylistPlayer({ onExit }: { onExit: () => void }) {
  const styles = useFittedStyles(createStyles);
  const media = useLocalPlaylistStore(selectLocalCurrentMedia);
  const { length: count } = useLocalPlaylistStore(selectLocalItems);
  const next = useLocalPlaylistStore(selectLocalNext);
  const stop = useLocalPlaylistStore(selectLocalStop);
  const isStickGettingReady = useUSBPlaylistStore(selectIsPlaylistGettingReady);
  const leave = useEventCallback(() => {
    stop();
    onExit();
  });

  useInteractiveUi('local-playlist-player');
  useRemoteKeys({
    keys: ['back'],
    onPress: () => {
      leave();
      return true;
    },
  });
  const isEmpty = media === null;
  useEffect(() => {
    if (!isEmpty) return;
    log.info('Sem mídias para reproduzir — encerrando');
    leave();
  }, [isEmpty, leave]);

  const round = useFruitlessRound(count, () => {
    log.warn('Nenhuma mídia pôde ser exibida — encerrando', { count });
    leave();
  });
  const stallReport = useStallReport(count > 1 ? media : null);

  if (!media) {
    return (
      <View style={styles.empty}>
        <FittedText style={styles.text}>Nenhuma mídia para exibir</FittedText>
      </View>
    );
  }
  return (
    <View style={styles.screen}>
      <MediaSlidePlayer
        media={media}
        imageDurationSeconds={LOCAL_IMAGE_DURATION_SECONDS}
        active={!isStickGettingReady}
        onAdvance={() => {
          next();
          round.onTurnOver();
        }}
        onProgress={() => {
          round.onProgress();
          // A long film that plays is no stall.
          if (media.type === 'video' && count > 1) stallReport.startAgain();
        }}
      />
    </View>
  );
}

/** Tells the supervisor when an item stays for far too long. Null for what may stay. */
function useStallReport(media: MediaSourceItem | null) {
  const { id, type } = media ?? {};
  const expectedMs = type === 'video' ? EXPECTED_VIDEO_MS : EXPECTED_IMAGE_MS;
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const start = useEventCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      log.warn('Playlist local parada — reportando ao supervisor', { mediaId: id, type, expectedMs });
      void resilienceSupervisor.reportUnhealthy({
        kind: 'subsystem_failure',
        detail: `local_playlist_stalled:${type}`,
        fatal: false,
      });
    }, STALL_FACTOR * expectedMs);
  });
  useEffect(() => {
    if (id === undefined) return undefined;
    start();
    return () => clearTimeout(timer.current);
  }, [id, start]);
  return { startAgain: start };
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: { ...StyleSheet.absoluteFill, backgroundColor: PLAYER_COLORS.BACKDROP },
    empty: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    text: { color: PLAYER_COLORS.TITLE, fontSize: fit(48), lineHeight: fit(64) },
  });
}
