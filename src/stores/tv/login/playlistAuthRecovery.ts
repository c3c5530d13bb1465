import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { uptimeMs } from '../../../lib/Stopwatch';
import { getLogger } from '../../../services/logging/getLogger';
import { type LoginState, renewLogin } from './renewLogin';
import type { TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';

const log = getLogger('tv-store');

/** Just after a connection, the server may not know the screen's token yet. */
const GRACE_MS = 30_000;
const RECHECK_MARGIN_MS = 2_000;

const OUTCOMES: Readonly<Record<LoginState, string>> = {
  good: 'MEDIA_REFRESH: auth recuperada via refresh-first — re-tentando sem factory reset',
  kept: 'MEDIA_REFRESH: refresh-first falhou transientemente — preservando pareamento',
  lost: 'MEDIA_REFRESH: refresh-first terminal',
};

/**
 * The server has refused the screen's token for its playlist. True when the fetch may be tried again.
 */
export async function recoverAuthentication(
  store: TVStoreApi,
  { error, isLastAttempt }: { error: unknown; isLastAttempt: boolean },
): Promise<boolean> {
  const { connected, _connectedAt } = store.getState();
  const msSinceReconnect = uptimeMs() - _connectedAt;
  if (connected && msSinceReconnect < GRACE_MS) {
    if (isLastAttempt) checkAgainAfter(GRACE_MS - msSinceReconnect, store);
    else {
      log.warn('MEDIA_REFRESH: Auth error durante janela de reconexão - retry em vez de invalidar', {
        error: errorText(error),
        msSinceReconnect,
      });
    }
    return !isLastAttempt;
  }
  if (store.getState().removalInProgress) {
    log.info('MEDIA_REFRESH: Factory reset já em progresso — ignorando');
    return false;
  }
  const login = await renewLogin(store, { source: 'playlist', isRefused: true });
  log.warn(OUTCOMES[login], { error: errorText(error) });
  // One that was kept may have been renewed while the playlist was being fetched with the old token.
  return login !== 'lost';
}

function checkAgainAfter(remainingGraceMs: number, store: TVStoreApi): void {
  log.warn('MEDIA_REFRESH: Auth error persiste mas grace window ativa — agendando verificação final', {
    remainingGraceMs,
  });
  stopTimers(store, '_loginRecheckTimer');
  const _loginRecheckTimer = setTimeout(() => {
    const { authenticated, removalInProgress, refreshMediasNow } = store.getState();
    if (!authenticated || removalInProgress) return;
    void guarded(log.warn, 'MEDIA_REFRESH: Falha no retry pós-grace-window', () =>
      refreshMediasNow('post_grace_window_retry', true),
    );
  }, remainingGraceMs + RECHECK_MARGIN_MS);
  store.setState({ _loginRecheckTimer });
}
