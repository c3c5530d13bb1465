import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { FittedText } from '../../components/FittedText';
import { WifiButton } from '../../components/network/WifiButton';
import { RotatedScreen } from '../../components/RotatedScreen';
import { COLORS, PLAYER_COLORS } from '../../constants/colorPalettes';
import { CROPPED_EDGE } from '../../constants/picture';
import { useIsUploadSessionRunning } from '../../hooks/localUpload/useIsUploadSessionRunning';
import { useEventCallback } from '../../hooks/useEventCallback';
import { type Fit, useFittedStyles } from '../../hooks/useFittedStyles';
import { useInteractiveUi } from '../../hooks/useInteractiveUi';
import { useWhenLeftAlone } from '../../hooks/useWhenLeftAlone';
import { localUploadSession } from '../../services/localUpload/localUploadSession';
import { getLogger } from '../../services/logging/getLogger';
import { isPlaylistFull, MAX_LOCAL_MEDIAS } from '../../services/media/localMediaLimits';
import { itemsToSkip } from '../../services/restart/ShortLives';
import { selectResetMode, useLocalModeStore } from '../../stores/localModeStore';
import {
  selectLocalHydrated,
  selectLocalItems,
  useLocalPlaylistStore,
} from '../../stores/localPlaylistStore';
import { selectIsModuleAvailable, selectOpenModal, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { FocusButton } from './FocusButton';
import { LocalMediaLibrary } from './LocalMediaLibrary';
import { LocalPlaylistPlayer } from './LocalPlaylistPlayer';
import { SendFromPhoneScreen } from './send/SendFromPhoneScreen';

const log = getLogger('local-mode-home');

/** A menu at which nobody stands helps no shop. */
const PATIENCE_MS = 5 * 60_000;

type LocalView = 'home' | 'send' | 'library' | 'player';

/** What a screen without an account shows: its menu, and in the menu's place whatever was chosen there. */
export function LocalModeHome() {
  // What had the screen meanwhile, such as a lock, has not stopped it.
  const [view, setView] = useState<LocalView>(() =>
    useLocalPlaylistStore.getState().isPlaying ? 'player' : 'home',
  );
  const isKnown = useLocalPlaylistStore(selectLocalHydrated);
  const goHome = () => setView('home');
  const play = useEventCallback(() => {
    const playlist = useLocalPlaylistStore.getState();
    playlist.play();
    if (playlist.items.length > 0) setView('player');
  });

  useInteractiveUi('local-mode-home');
  useEffect(() => {
    localUploadSession.configureCapacityChecker(() => {
      const playlist = useLocalPlaylistStore.getState();
      return { isFull: playlist.isFull(), remaining: playlist.remainingSlots() };
    });
    return () => localUploadSession.configureCapacityChecker(null);
  }, []);
  useEffect(() => {
    const playlist = useLocalPlaylistStore.getState();
    void Promise.all([itemsToSkip(), playlist.refresh()]).then(([skipped]) => {
      // The player has just started, maybe by itself in the night: what played before plays on, unless it ends the player.
      const isStart = !playlist.hydrated && skipped === 0;
      if (isStart && useLocalPlaylistStore.getState().items.length > 0) play();
    });
  }, [play]);

  const content = () => {
    switch (view) {
      case 'home':
        return isKnown ? <Menu onPlay={play} onOpen={setView} /> : <View style={styles.backdrop} />;
      case 'send':
        return (
          <SendFromPhoneScreen
            onClose={goHome}
            onMediaReceived={(fileName) => {
              log.info('Mídia recebida — atualizando playlist', { fileName });
              void useLocalPlaylistStore.getState().refresh();
            }}
          />
        );
      case 'library':
        return <LocalMediaLibrary onClose={goHome} onPlay={play} />;
      case 'player':
        return (
          <RotatedScreen>
            <LocalPlaylistPlayer onExit={goHome} />
          </RotatedScreen>
        );
    }
  };
  return (
    <>
      {content()}
      {view === 'player' ? null : <GoOnWhenLeftAlone key={view} onPlay={play} onLeave={goHome} />}
    </>
  );
}

/** After the view beside it in the tree, so that it hears also the keys which that uses. */
function GoOnWhenLeftAlone({ onPlay, onLeave }: { onPlay: () => void; onLeave: () => void }) {
  const hasItems = useLocalPlaylistStore(({ items }) => items.length > 0);
  const isUploading = useIsUploadSessionRunning();
  // How the last try to send something has ended is nothing to show for the rest of the day.
  useWhenLeftAlone(PATIENCE_MS, hasItems ? onPlay : onLeave, !isUploading);
  return null;
}

function Menu({ onPlay, onOpen }: { onPlay: () => void; onOpen: (view: LocalView) => void }) {
  const styles = useFittedStyles(createStyles);
  const { length: count } = useLocalPlaylistStore(selectLocalItems);
  const resetMode = useLocalModeStore(selectResetMode);
  const canReadSticks = useUSBPlaylistStore(selectIsModuleAvailable);
  const openUSBPlaylist = useUSBPlaylistStore(selectOpenModal);
  const isFull = isPlaylistFull(count);
  const hasItems = count > 0;
  return (
    <View style={styles.screen}>
      <FittedText role="heading" style={styles.title}>
        Modo local
      </FittedText>
      <FittedText style={styles.text}>
        Envie fotos e vídeos do seu celular para a TV, sem cadastro e sem internet — basta estar na mesma rede
        Wi-Fi.
      </FittedText>
      <FittedText style={styles.count}>
        {hasItems ? `${count} de ${MAX_LOCAL_MEDIAS} mídias na sua playlist` : 'Nenhuma mídia ainda'}
      </FittedText>
      <View style={styles.buttons}>
        {hasItems ? (
          <FocusButton text="Reproduzir" label="Reproduzir playlist" hasInitialFocus onPress={onPlay} />
        ) : null}
        <FocusButton
          text="Enviar do celular"
          label={
            isFull
              ? `Limite de ${MAX_LOCAL_MEDIAS} mídias atingido. Remova uma para enviar outra.`
              : 'Enviar mídia do celular'
          }
          hasInitialFocus={!hasItems}
          isDisabled={isFull}
          onPress={() => onOpen('send')}
        />
        {isFull ? (
          <FittedText style={styles.full}>Limite atingido — remova uma mídia para enviar outra</FittedText>
        ) : null}
        {hasItems ? (
          <FocusButton
            text="Minhas mídias"
            label="Gerenciar minhas mídias"
            onPress={() => onOpen('library')}
          />
        ) : null}
        {canReadSticks ? (
          <FocusButton text="Reproduzir de um pendrive" onPress={() => void openUSBPlaylist()} />
        ) : null}
        <FocusButton
          text="Trocar modo de uso"
          onPress={() => {
            log.info('Usuário optou por trocar de modo');
            void resetMode();
          }}
        />
      </View>
      <WifiButton />
    </View>
  );
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(12),
      paddingHorizontal: CROPPED_EDGE,
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    title: { color: PLAYER_COLORS.TITLE, fontSize: fit(72), lineHeight: fit(88), fontWeight: 'bold' },
    text: {
      maxWidth: fit(1200),
      color: PLAYER_COLORS.SUBTITLE,
      fontSize: fit(38),
      lineHeight: fit(52),
      textAlign: 'center',
    },
    count: { color: PLAYER_COLORS.BRAND, fontSize: fit(40), lineHeight: fit(54), fontWeight: 'bold' },
    buttons: { minWidth: fit(620), gap: fit(16) },
    full: { color: COLORS.WARNING, fontSize: fit(32), lineHeight: fit(44), textAlign: 'center' },
  });
}

const styles = StyleSheet.create({ backdrop: { flex: 1, backgroundColor: PLAYER_COLORS.BACKDROP } });
