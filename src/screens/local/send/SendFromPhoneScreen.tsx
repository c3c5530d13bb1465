/*
 * Runs an upload session while the screen is open and shows the view that fits its state.
 * `useUploadSession` gives the snapshot, `start` and `stop`; a layout effect starts the session,
 * and a file that arrives goes through `storeUpload` onto the disk and into the playlist.
 * `content` asks in a fixed order for a full playlist, missing support, a received file, a failure
 * and the preparation, and what is left is the invitation. The back key and the buttons that end a
 * session share `leave`.
 */
import { useEffect, useLayoutEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { FittedText } from '../../../components/FittedText';
import { PLAYER_COLORS } from '../../../constants/colorPalettes';
import { CROPPED_EDGE } from '../../../constants/picture';
import { useUploadSession } from '../../../hooks/localUpload/useUploadSession';
import { type Fit, useFittedStyles } from '../../../hooks/useFittedStyles';
import { useInteractiveUi } from '../../../hooks/useInteractiveUi';
import { useRemoteKeys } from '../../../hooks/useRemoteKeys';
import type { UploadEndReason } from '../../../services/localUpload/localUploadSession';
import { persistUploadedMedia } from '../../../services/localUpload/mediaPersister';
import type { StoreUpload } from '../../../services/localUpload/receiveUpload';
import { getLogger } from '../../../services/logging/getLogger';
import { PLAYLIST_FULL_MESSAGE } from '../../../services/media/localMediaLimits';
import { selectLocalRemainingSlots, useLocalPlaylistStore } from '../../../stores/localPlaylistStore';
import { FocusButton, SecondaryButton } from '../FocusButton';
import { Invitation } from './Invitation';
import { Notice } from './Notice';

const log = getLogger('send-from-phone');

interface SendFromPhoneScreenProps {
  onClose: () => void;
  /** With the name under which the file is stored. */
  onMediaReceived?: (fileName: string) => void;
}

/**
 * Endings with a text of their own; other reasons fall back to `INTERRUPTED`.
 */
const ENDINGS: Partial<Record<UploadEndReason, string>> = {
  expired: 'O tempo para o envio acabou. Gere um novo código.',
  too_many_attempts: 'O código foi digitado errado muitas vezes. Gere um novo código.',
};
const INTERRUPTED = 'O envio foi interrompido. Gere um novo código.';

/** The list has the file also when nobody has waited for it before the screen. */
const storeUpload: StoreUpload = async (upload) => {
  const result = await persistUploadedMedia(upload);
  // Awaited before the result goes back, so the playlist has the file by the time the session
  // hears of the success. A failed upload adds nothing and needs no refresh.
  if (result.ok) await useLocalPlaylistStore.getState().refresh();
  return result;
};

export function SendFromPhoneScreen({ onClose, onMediaReceived }: SendFromPhoneScreenProps) {
  const styles = useFittedStyles(createStyles);
  const { snapshot, supported, starting, error, start, stop } = useUploadSession(storeUpload);
  const remainingSlots = useLocalPlaylistStore(selectLocalRemainingSlots);
  const isFull = remainingSlots === 0;
  const { state, accessCode, url, attemptsLeft, endReason, receivedFileName } = snapshot;
  const leave = () => {
    // A server that still talks with a phone takes seconds.
    void stop();
    onClose();
  };

  useInteractiveUi('send-from-phone');
  useRemoteKeys({
    keys: ['back'],
    onPress: () => {
      leave();
      return true;
    },
  });
  // Before anything is drawn: the end of the last session is nobody's business any more.
  useLayoutEffect(() => {
    // Runs again when support or room changes. A full playlist opens no server, and the session
    // starts by itself once a slot is free.
    if (supported && !isFull) void start();
  }, [supported, isFull, start]);
  useEffect(() => {
    // The effect depends on the state and the name but not on the callback: a parent that passes a
    // new function at each render would otherwise be told of the same file again.
    if (state !== 'consumed' || !receivedFileName) return;
    log.info('Mídia recebida do celular', { fileName: receivedFileName });
    onMediaReceived?.(receivedFileName);
    // eslint-disable-next-line react-hooks/exhaustive-deps -- once for each file, whoever listens
  }, [state, receivedFileName]);

  const content = () => {
    // Comes first, so it also wins over the success notice: an upload that takes the last slot
    // turns `remainingSlots` from 1 to 0 and leads here.
    if (isFull) {
      return (
        <Notice title="Playlist cheia" text={PLAYLIST_FULL_MESSAGE}>
          <FocusButton text="Gerenciar mídias" hasInitialFocus onPress={onClose} />
        </Notice>
      );
    }
    if (!supported) {
      return (
        <Notice
          title="Recurso indisponível"
          text="O envio pelo celular exige uma versão mais recente do aplicativo."
        >
          <FocusButton text="Voltar" hasInitialFocus onPress={onClose} />
        </Notice>
      );
    }
    if (state === 'consumed') {
      return (
        <Notice title="Mídia recebida!" text="O arquivo foi adicionado à sua playlist local." isSuccess>
          <FocusButton text="Enviar outra mídia" hasInitialFocus onPress={() => void start()} />
          <SecondaryButton text="Concluir" onPress={leave} />
        </Notice>
      );
    }
    // While a new session is starting, the snapshot may still hold the end of the last one;
    // without `starting` the old failure would stay in view. An undefined `endReason` means that
    // no session has ended yet.
    const hasEnded = !starting && state === 'stopped' && endReason !== undefined;
    if (error || hasEnded) {
      // `expired` gives its own sentence, a reason that isn't in `ENDINGS` gives `INTERRUPTED`. A
      // text in `error` goes before both.
      const ending = (endReason && ENDINGS[endReason]) ?? INTERRUPTED;
      return (
        <Notice title="Não foi possível continuar" text={error ?? ending}>
          <FocusButton text="Tentar novamente" hasInitialFocus onPress={() => void start()} />
          <SecondaryButton text="Voltar" onPress={leave} />
        </Notice>
      );
    }
    // `Invitation` needs both the code and the address, so the spinner stays until neither is
    // missing.
    if (starting || !accessCode || !url) {
      return (
        <>
          <ActivityIndicator size="large" color={PLAYER_COLORS.BRAND} />
          <FittedText style={styles.preparing}>Preparando o envio…</FittedText>
        </>
      );
    }
    // The same view stays when the phone has given the code: `authorized` changes its status line,
    // and the code remains readable.
    return (
      <Invitation
        url={url}
        accessCode={accessCode}
        attemptsLeft={attemptsLeft}
        isConnected={state === 'authorized'}
        remainingSlots={remainingSlots}
        onCancel={leave}
      />
    );
  };
  return <View style={styles.screen}>{content()}</View>;
}

function createStyles(fit: Fit) {
  return StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: fit(24),
      paddingHorizontal: CROPPED_EDGE,
      backgroundColor: PLAYER_COLORS.BACKDROP,
    },
    preparing: { color: PLAYER_COLORS.SUBTITLE, fontSize: fit(40), lineHeight: fit(54) },
  });
}
