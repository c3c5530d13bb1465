import { errorText } from '../../../../lib/errorText';
import { evaluateUnpair } from '../../../../services/auth/despareamentoGuard';
import { tokenLifecycle } from '../../../../services/auth/tokenLifecycle';
import { httpService } from '../../../../services/http/httpService';
import { getLogger } from '../../../../services/logging/getLogger';
import { persistenceService } from '../../../../services/persistenceService';
import type { GetTVStore, SetTVStore } from '../../state';
import { LOGGED_OUT } from '../pairing/authenticatedPatch';

const log = getLogger('tv-store');

const WINDOW_MS = 60_000;
const THRESHOLD = 3;

/**
 * What the screen does when the server's HTTP API refuses its token. One refusal may be the server's trouble; at
 * the third the token is refreshed, and only a refused refresh costs the screen its pairing.
 */
export function createUnauthorizedHandler({ set, get }: { set: SetTVStore; get: GetTVStore }): () => void {
  let count = 0;
  let windowStart = 0;

  return () => {
    // The refusals of an unpaired screen mean nothing.
    if (!get().token) return;
    const now = Date.now();
    if (now - windowStart > WINDOW_MS) {
      count = 0;
      windowStart = now;
    }
    count += 1;
    if (count < THRESHOLD) {
      log.warn('httpService: 401/403 recebido — aguardando confirmação (grace)', {
        count,
        threshold: THRESHOLD,
      });
      return;
    }
    void refreshOrUnpair();
  };

  async function refreshOrUnpair(): Promise<void> {
    const outcome = await tokenLifecycle.forceRefreshNow();
    if (outcome.kind === 'failed') {
      log.warn('401 persistente: refresh falhou transientemente — preservando auth', {
        reason: outcome.reason,
      });
      return;
    }
    if (outcome.kind === 'refreshed' || outcome.kind === 'ok') {
      count = 0;
      windowStart = 0;
      log.info('401 persistente resolvido via refresh-first (sem despareamento)', { outcome: outcome.kind });
      return;
    }
    const { permit } = evaluateUnpair({
      reason: 'http_unauthorized_persistent',
      source: 'initializationActions.unauthorized',
      context: { count, refreshOutcome: outcome.kind },
    });
    if (permit) unpair();
  }

  function unpair(): void {
    count = 0;
    windowStart = 0;
    httpService.setAuthToken(null);
    set({ ...LOGGED_OUT, tvState: 'connecting' });
    persistenceService
      .clearAuthData()
      .catch((error: unknown) =>
        log.warn('Erro ao limpar auth data após 401/403', { error: errorText(error) }),
      );
    // While the socket stays open, nothing else asks for the code that the screen now has to show.
    if (get().connected) void get().generateNewCode();
  }
}
