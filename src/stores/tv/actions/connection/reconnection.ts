/*
 * Decides, once a reconnection is stable, whether the screen goes on as paired or has to show a
 * code. An expired token is first put to tokenLifecycle; the verdict leads to announcing the
 * screen and refreshing its playlist, to changing nothing, or to dropping the login and pairing
 * anew. Dropping it needs the permit of evaluateUnpair. For pairing, a code that the socket
 * service still holds is preferred to a new one, and isGeneratingCode in the store keeps two
 * requests from overlapping.
 */
import { errorText } from '../../../../lib/errorText';
import { guardedSync } from '../../../../lib/guarded';
import { evaluateUnpair } from '../../../../services/auth/despareamentoGuard';
import {
  isPastWithSkew,
  tokenLifecycle,
  type TokenRefreshOutcome,
} from '../../../../services/auth/tokenLifecycle';
import { httpService } from '../../../../services/http/httpService';
import { getLogger } from '../../../../services/logging/getLogger';
import { persistenceService } from '../../../../services/persistenceService';
import type { WebSocketService } from '../../../../services/websocket/WebSocketService';
import { ensureLayer2PollingActive } from '../../pairingPollingService';
import type { GetTVStore, SetTVStore } from '../../state';
import { LOGGED_OUT } from '../pairing/authenticatedPatch';
import { requestPairingCode } from '../pairing/requestPairingCode';

const log = getLogger('tv-store');

const REFRESH_AFTER_MS = 3_000;

interface Connection {
  set: SetTVStore;
  get: GetTVStore;
  wsService: WebSocketService;
  startPairingMetadataTicker: () => void;
}

/** After a reconnection has become stable: is the token still good, and if there is none, is there a code to show? */
export async function handleReconnectionSuccess(connection: Connection): Promise<void> {
  const { set, get } = connection;
  log.info('Reconexão detectada - verificando necessidade de gerar código');
  const { authenticated, token, expiresAt } = get();
  // Read before the check, so it describes the screen as it came back, even if the check then
  // drops the login.
  const wasAuthenticated = authenticated || Boolean(token);
  // A good token needs no check, which would miss the login of a screen whose disk couldn't take it.
  const needsCheck = token && expiresAt && isPastWithSkew(expiresAt);
  // A token without a known expiry isn't checked either and passes as valid.
  const verdict = needsCheck ? await checkToken(set, expiresAt) : 'valid';
  if (verdict === 'undecided') return;
  // Both conditions are needed: a screen without a login also gets "valid", since nothing was
  // checked, and after a drop wasAuthenticated is still true.
  if (wasAuthenticated && verdict === 'valid') announce(get);
  else await resumePairing(connection);
}

/** "undecided": nothing is to change, for now. */
async function checkToken(set: SetTVStore, expiresAt: string): Promise<'valid' | 'dropped' | 'undecided'> {
  const outcome = await tokenLifecycle.ensureValidToken();
  switch (outcome.kind) {
    case 'ok':
      return 'valid';
    case 'refreshed':
      log.info('Token renovado via refresh-first (onReconnectionSuccess)', { expiresAt: outcome.expiresAt });
      return 'valid';
    case 'failed':
      log.warn('Token refresh falhou de forma transiente — preservando auth', {
        reason: outcome.reason,
        httpStatus: outcome.httpStatus,
      });
      return 'undecided';
    case 'rejected':
    case 'expired':
      // When the guard refuses, the verdict is "undecided" and not "dropped", so the screen keeps
      // its login and isn't given a code.
      return dropAuthentication(set, outcome, expiresAt) ? 'dropped' : 'undecided';
  }
}

/** False when the guard refuses. */
function dropAuthentication(
  set: SetTVStore,
  outcome: Extract<TokenRefreshOutcome, { kind: 'rejected' | 'expired' }>,
  expiresAt: string,
): boolean {
  const isRejected = outcome.kind === 'rejected';
  const { permit } = evaluateUnpair({
    reason: isRejected ? 'refresh_failed_persistent' : 'access_and_refresh_expired',
    source: 'initializationActions.expired_on_reconnection',
    context: {
      expiresAt,
      refresh_attempted: true,
      ...(isRejected && { httpStatus: outcome.httpStatus }),
      lifecycle_reason: outcome.reason,
    },
  });
  // Nothing has been touched up to here, so a refusal leaves storage, HTTP token and store as they
  // were.
  if (!permit) return false;
  // Not awaited: the store is logged out at once, and a failing disk is only logged.
  persistenceService
    .clearAuthData()
    .catch((error: unknown) =>
      log.error(
        isRejected
          ? 'Erro ao limpar auth após 401/403 do refresh'
          : 'Erro ao limpar auth data expirado na reconexão',
        { error: errorText(error) },
      ),
    );
  // Later requests must not carry the dropped token.
  httpService.setAuthToken(null);
  // As "paired" it would count as authenticated, and get no code.
  set({ ...LOGGED_OUT, tvState: 'connecting' });
  return true;
}

/**
 * Tells the server at once that the screen is online and fetches the playlist three seconds later.
 */
function announce(get: GetTVStore): void {
  guardedSync(log.warn, 'Falha ao notificar ONLINE após reconexão', () =>
    get()._webSocketService?.sendStatusNotification('ONLINE', 'reconnection_authenticated'),
  );
  setTimeout(() => {
    // Read again when the timer fires, because the screen may have logged out or begun to shut
    // down or reload in those three seconds.
    const { isShuttingDown, _isPreparingReload, authenticated, _mediaService, refreshMediasNow } = get();
    if (isShuttingDown || _isPreparingReload || !authenticated || !_mediaService) return;
    refreshMediasNow('ws_reconnect_init_action').catch((error: unknown) =>
      log.warn('Falha no refresh de playlist pós-reconexão', { error: errorText(error) }),
    );
  }, REFRESH_AFTER_MS);
}

async function resumePairing({ set, get, wsService, startPairingMetadataTicker }: Connection): Promise<void> {
  // The common end of both ways to a code. The polling starts last, when the code is already in
  // the store.
  const show = (pairingCode: string, context: string) => {
    startPairingMetadataTicker();
    set({ pairingCode, tvState: 'waiting_pairing', error: null });
    ensureLayer2PollingActive(get().tvId, set, get, context);
  };

  const code = wsService.getCurrentPairingCode();
  if (code) {
    log.info('Código de pareamento válido existente após reconexão - reaproveitando');
    show(code, 'reconnect.existing_code');
    return;
  }
  log.info('TV não autenticada após reconexão - gerando código');
  // Another request owns the flag. Leaving before the try keeps this call from clearing it in the
  // finally block.
  if (get().isGeneratingCode) return;
  set({ isGeneratingCode: true });
  try {
    const newCode = await requestPairingCode(get);
    // An empty answer isn't treated as an error: tvState stays as it was and no message is set.
    if (newCode) show(newCode, 'reconnect.new_code');
  } catch (error) {
    log.error('Erro ao gerar código após reconexão', { error: errorText(error) });
    set({ error: 'Falha ao gerar código de pareamento' });
  } finally {
    // Runs after success, empty answer and failure alike; a flag left at true would block later
    // requests here.
    set({ isGeneratingCode: false });
  }
}
