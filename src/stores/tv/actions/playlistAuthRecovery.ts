import { errorText } from '../../../lib/errorText';
import { isWithin } from '../../../lib/isWithin';
import { tokenLifecycle } from '../../../services/auth/tokenLifecycle';
import { getLogger } from '../../../services/logging/getLogger';
import type { GetTVStore, SetTVStore } from '../state';
import { performFactoryReset } from '../tvResetService';

const log = getLogger('tv-store');

/** Just after a connection, the server may not know the screen's token yet. */
const GRACE_MS = 30_000;
const RECHECK_MARGIN_MS = 2_000;

let graceTimer: ReturnType<typeof setTimeout> | undefined;

export function clearGraceWindowTimer(): void {
  clearTimeout(graceTimer);
}

export function isRefusal(error: unknown): boolean {
  return /401|403|unauthorized|unauthenticated|autenticação/i.test(errorText(error));
}

/**
 * The server has refused the screen's token for its playlist. By its own clock, which may be wrong, the screen can take
 * a dead token for a good one, so the token is renewed whatever its date. True when the fetch may be tried again.
 */
export async function recoverAuthentication(
  set: SetTVStore,
  get: GetTVStore,
  { error, isLastAttempt }: { error: unknown; isLastAttempt: boolean },
): Promise<boolean> {
  const { connected, _lastConnectAttempt } = get();
  const msSinceReconnect = Date.now() - _lastConnectAttempt;
  if (connected && isWithin(GRACE_MS, msSinceReconnect)) {
    if (isLastAttempt) checkAgainAfter(GRACE_MS - msSinceReconnect, get);
    else {
      log.warn('MEDIA_REFRESH: Auth error durante janela de reconexão - retry em vez de invalidar', {
        error: errorText(error),
        msSinceReconnect,
      });
    }
    return !isLastAttempt;
  }
  if (get().removalInProgress) {
    log.info('MEDIA_REFRESH: Factory reset já em progresso — ignorando');
    return false;
  }
  const { kind } = await tokenLifecycle.forceRefreshNow();
  switch (kind) {
    case 'refreshed':
    case 'ok':
      log.info('MEDIA_REFRESH: auth recuperada via refresh-first — re-tentando sem factory reset', { kind });
      return true;
    case 'failed':
      log.warn('MEDIA_REFRESH: refresh-first falhou transientemente — preservando pareamento');
      return false;
    case 'expired':
    case 'rejected':
      log.warn('MEDIA_REFRESH: refresh-first terminal - executando factory reset', {
        error: errorText(error),
        kind,
      });
      await leaveAccount(set, get);
      return false;
  }
}

function checkAgainAfter(remainingGraceMs: number, get: GetTVStore): void {
  log.warn('MEDIA_REFRESH: Auth error persiste mas grace window ativa — agendando verificação final', {
    remainingGraceMs,
  });
  clearGraceWindowTimer();
  graceTimer = setTimeout(() => {
    const { authenticated, removalInProgress, refreshMediasNow } = get();
    if (!authenticated || removalInProgress) return;
    refreshMediasNow('post_grace_window_retry', true).catch((error: unknown) =>
      log.warn('MEDIA_REFRESH: Falha no retry pós-grace-window', { error: errorText(error) }),
    );
  }, remainingGraceMs + RECHECK_MARGIN_MS);
}

/** The server knows this screen no more. */
async function leaveAccount(set: SetTVStore, get: GetTVStore): Promise<void> {
  // While the tokens were refused, the server may have said so itself.
  if (get().removalInProgress) return;
  set({ removalInProgress: true });
  get().stopMediaSyncScheduler();
  try {
    await performFactoryReset(set, get, { reason: 'stale_auth_after_tv_removal', generateNewCode: true });
  } catch (error) {
    log.error('MEDIA_REFRESH: Falha no factory reset — limpando credenciais como fallback', {
      error: errorText(error),
    });
    set({ authenticated: false, token: null, removalInProgress: false });
  }
}
