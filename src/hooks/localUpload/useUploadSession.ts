/*
 * Runs an upload session on behalf of a mounted screen: the session's snapshots become React
 * state, code attempts from the server go to the session, and received files go to the screen's
 * store. Starting opens the session and turns a failure into a text for the user; stopping,
 * unmounting and leaving the foreground cancel it. Where the transport isn't supported, nothing is
 * wired to the server and a start only sets an error.
 */
import { useCallback, useEffect, useRef, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { device } from '../../platform';
import { localUploadSession, PlaylistFullError } from '../../services/localUpload/localUploadSession';
import { localUploadTransport } from '../../services/localUpload/localUploadTransport';
import { openUploadSession } from '../../services/localUpload/openUploadSession';
import { receiveUpload, type StoreUpload } from '../../services/localUpload/receiveUpload';
import { getLogger } from '../../services/logging/getLogger';
import { PLAYLIST_FULL_MESSAGE } from '../../services/media/localMediaLimits';
import { useLatest } from '../useLatest';

const log = getLogger('use-upload-session');

const NO_ADDRESS = /ip local|no_network/i;

/** Joins the session, the server and the store of files for one screen, and ends the session with it. */
export function useUploadSession(store: StoreUpload) {
  const supported = localUploadTransport.isSupported();
  const [snapshot, setSnapshot] = useState(() => localUploadSession.getSnapshot());
  // A count and not a flag: when two starts overlap, the first to finish brings it from 2 to 1,
  // and `starting` stays true until the second has ended too.
  const [startsRunning, setStartsRunning] = useState(0);
  const [error, setError] = useState<string | null>(null);
  const isMounted = useRef(false);
  // Read through a ref, so that a new store function takes effect without a rerun of the effect,
  // whose cleanup would cancel the session.
  const latestStore = useLatest(store);

  useEffect(() => localUploadSession.subscribe(setSnapshot), []);
  useEffect(() => (supported ? answerServer(latestStore, setError) : undefined), [supported, latestStore]);
  useEffect(endWhenPlayerLeaves, []);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const start = useCallback(async () => {
    if (!localUploadTransport.isSupported()) {
      setError('Recurso indisponível nesta versão do app');
      return;
    }
    setStartsRunning((count) => count + 1);
    setError(null);
    try {
      await openUploadSession(() => isMounted.current);
      // The player may have left the foreground while the session was opening, when
      // endWhenPlayerLeaves could still find it 'stopped' and do nothing. So the state is looked
      // at once more.
      if (!isInFront()) await localUploadSession.stop('cancelled');
    } catch (failure) {
      // A full playlist only sets its message; any other failure also stops the session with
      // 'error'.
      if (failure instanceof PlaylistFullError) {
        log.info('Envio bloqueado: playlist cheia');
        setError(PLAYLIST_FULL_MESSAGE);
      } else {
        log.error('Falha ao iniciar sessão de upload', { error: errorText(failure) });
        setError(describeStartFailure(failure));
        await localUploadSession.stop('error');
      }
    } finally {
      setStartsRunning((count) => count - 1);
    }
  }, []);

  const stop = useCallback(async () => {
    await localUploadSession.stop('cancelled');
    setError(null);
  }, []);

  return { snapshot, supported, starting: startsRunning > 0, error, start, stop };
}

const isInFront = () => device.applicationState.current === 'active';

/** Returns the way to end it, and the session with it. */
function answerServer(store: Readonly<{ current: StoreUpload }>, tellError: (text: string) => void) {
  const refuseCodes = localUploadTransport.onAuthAttempt(({ ticket, code }) => {
    const { ok, attemptsLeft, reason } = localUploadSession.submitCode(code);
    // Each attempt is answered under its own ticket, accepted or not; uploads are allowed only
    // after an accepted code.
    void localUploadTransport.resolveAuth(ticket, ok, attemptsLeft, reason);
    if (ok) void localUploadTransport.setUploadAuthorized(true);
  });
  const refuseFiles = localUploadTransport.onUploadReceived(
    (upload) => void receiveUpload(upload, (received) => store.current(received), tellError),
  );
  return () => {
    refuseCodes();
    // A file that comes before the server has stopped would else lie on the disk for ever.
    void localUploadSession.stop('cancelled').then(refuseFiles);
  };
}

/** Nobody would see the code behind another application. */
function endWhenPlayerLeaves(): () => void {
  return device.applicationState.subscribe((state) => {
    if (state === 'active' || localUploadSession.getSnapshot().state === 'stopped') return;
    log.info('App saiu do foreground — encerrando sessão de upload');
    void localUploadSession.stop('cancelled');
  });
}

/**
 * The text of the error decides, in upper or lower case: 'NO_NETWORK' gives the hint about the
 * Wi-Fi, anything unmatched the general message.
 */
function describeStartFailure(failure: unknown): string {
  return NO_ADDRESS.test(errorText(failure))
    ? 'Conecte a TV à mesma rede Wi-Fi do celular.'
    : 'Não foi possível iniciar o envio. Tente novamente.';
}
