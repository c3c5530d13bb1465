import { errorText } from '../../../../lib/errorText';
import { guardedSync } from '../../../../lib/guarded';
import { isWithin } from '../../../../lib/isWithin';
import { asRecord, asText, type JsonObject } from '../../../../lib/records';
import { withoutAbsent } from '../../../../lib/withoutAbsent';
import { isValidJwtFormat, parseAuthTokenResponse } from '../../../../services/auth/authTokenResponse';
import { evaluateUnpair } from '../../../../services/auth/despareamentoGuard';
import { httpService } from '../../../../services/http/httpService';
import { tvIdentityManager } from '../../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../../services/logging/getLogger';
import { persistenceService } from '../../../../services/persistenceService';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import { startPairingPolling, stopPairingPolling } from '../../pairingPollingService';
import type { GetTVStore, SetTVStore } from '../../state';
import { normalizeTvId } from '../../tvIds';
import { adoptPushedCode } from '../pairing/adoptPushedCode';
import { applyPairingResult } from '../pairing/applyPairingResult';
import { applyServerScreenLock, LOGGED_OUT } from '../pairing/authenticatedPatch';
import { requestPairingCode } from '../pairing/requestPairingCode';
import { recordTransition } from '../pairing/tvStateMachine';

const log = getLogger('auth-handlers');

/** For this long after its last token, a screen takes no tokens of another account. */
const OWNER_PROTECTION_MS = 1_800_000;
const SUPPRESS_HYDRATION_MS = 30_000;

/** The two messages by which the server hands a screen its tokens over the socket. */
export function createTokenHandlers(set: SetTVStore, get: GetTVStore) {
  return {
    async handleTvCodeAuthenticate(message: IncomingMessage): Promise<void> {
      const data = asRecord(message.data);
      if (!(await isForThisScreen(data)) || !isFromThisOwner(data)) return;
      log.info('Autenticação via código recebida', {
        success: data['success'],
        hasAccessToken: Boolean(data['accessToken']),
        userId: data['userId'],
        tvId: data['tvId'],
      });
      if (data['success'] === true) await acceptTokens(data);
      else refuseCode(asText(data['error']) ?? 'Falha na autenticação');
    },

    async handleTvPairingToken(message: IncomingMessage): Promise<void> {
      const data = asRecord(message.data);
      const code = asText(data['pairingCode']);
      const token = asText(data['accessToken']);
      const userId = asText(data['userId']);
      const tvId = asText(data['tvId']);

      if (code && tvId && !token) {
        takePushedCode(code, tvId, data);
      } else if (!token || !userId || !tvId) {
        log.error('Mensagem de pareamento inválida ou incompleta', {
          hasAccessToken: Boolean(token),
          hasPairingCode: Boolean(code),
          hasTvId: Boolean(tvId),
          hasUserId: Boolean(userId),
          ...data,
        });
        set({ error: 'Dados de pareamento inválidos ou incompletos', tvState: 'error' });
      } else {
        log.info('Tokens de autenticação recebidos do servidor');
        stopPairingPolling();
        await applyPairingResult(
          set,
          get,
          { token, userId, tvId, ...expiries(data) },
          'handleTvPairingToken',
        );
      }
    },
  };

  /** A message for another screen is none of ours, unless the server says that it knows this one by that id. */
  async function isForThisScreen(data: JsonObject): Promise<boolean> {
    const named = normalizeTvId(data['tvId']);
    const own = normalizeTvId(get().tvId);
    if (!named || !own || named === own) return true;
    const shortened = { received: named.slice(0, 10), own: own.slice(0, 10) };
    if (data['isReconnection'] !== true) {
      log.warn('tv_code_authenticate para outro tvId - ignorando', shortened);
      return false;
    }
    log.warn('tvId mismatch em reconexão - sincronizando com servidor', shortened);
    const received = String(data['tvId']);
    try {
      set({ tvId: await tvIdentityManager.syncWithServer(received) });
    } catch (error) {
      log.error('Falha ao sincronizar tvId com servidor via manager', { error: errorText(error) });
      set({ tvId: received });
    }
    return true;
  }

  function isFromThisOwner(data: JsonObject): boolean {
    const { authenticated, token, userId, _tokenIssuedAt } = get();
    const isFresh = isWithin(OWNER_PROTECTION_MS, Date.now() - (_tokenIssuedAt ?? 0));
    const named = asText(data['userId']);
    if (!authenticated || !token || !isFresh || !named || !userId) return true;
    if (named !== userId) {
      log.warn('tv_code_authenticate de outro usuário - rejeitando');
      return false;
    }
    log.info('Re-pareamento detectado - atualizando token');
    return true;
  }

  async function acceptTokens(data: JsonObject): Promise<void> {
    const tokens = parseAuthTokenResponse(data);
    if (tokens && !isValidJwtFormat(tokens.accessToken)) log.warn('Token JWT recebido tem formato inválido');
    if (!tokens?.userId || !tokens.tvId) {
      log.error('Dados de autenticação incompletos');
      set({ error: 'Dados de autenticação incompletos' });
      return;
    }
    stopPairingPolling();
    const { accessToken: token, userId, tvId, ...rest } = tokens;
    await applyPairingResult(set, get, { ...rest, token, userId, tvId }, 'handleTvCodeAuthenticate');
    applyServerScreenLock(get, data['screenLocked']);
  }

  /** The server refused the code: back to a new one, with the screen's identity kept. */
  function refuseCode(reason: string): void {
    log.error('Falha na autenticação — limpando token e reiniciando pareamento', { reason });
    const { permit } = evaluateUnpair({
      reason: 'pairing_code_invalid',
      source: 'tokenManagement',
      context: { error: reason },
    });
    if (permit) {
      persistenceService.clearAuthData().catch((error: unknown) =>
        log.warn('Erro ao limpar auth data após falha de autenticação (não crítico)', {
          error: errorText(error),
        }),
      );
    }
    httpService.setAuthToken(null);
    recordTransition(
      get().tvState,
      'waiting_pairing',
      'authenticate_success_false',
      'tokenManagement.handleTvCodeAuthenticate',
    );
    set({
      ...LOGGED_OUT,
      tvState: 'waiting_pairing',
      error: null,
      _disableAuthHydration: false,
      _suppressPersistedAuthHydrationUntil: Date.now() + SUPPRESS_HYDRATION_MS,
    });
    const service = get()._webSocketService;
    if (!service) {
      log.warn('WebSocket service indisponível após falha de autenticação');
      return;
    }
    if (!get().isGeneratingCode) void replaceCode();
    guardedSync(log.warn, 'Falha ao notificar servidor sobre authentication_failed', () =>
      service.sendStatusNotification('OFFLINE', 'authentication_failed'),
    );
  }

  async function replaceCode(): Promise<void> {
    set({ isGeneratingCode: true });
    try {
      const pairingCode = await requestPairingCode(get);
      if (!pairingCode) return;
      set({ pairingCode, error: null });
      log.info('Novo código gerado após falha de autenticação');
    } catch (error) {
      log.error('Erro ao gerar código após falha de autenticação', { error: errorText(error) });
      set({ error: 'Falha ao gerar código de pareamento', tvState: 'error' });
    } finally {
      set({ isGeneratingCode: false });
    }
  }

  function takePushedCode(code: string, tvId: string, data: JsonObject): void {
    log.info('Código de pareamento recebido do servidor');
    adoptPushedCode(get, code);
    set({
      pairingCode: code,
      pairingCodeData: {
        code,
        createdAt: new Date().toISOString(),
        expiresAt: asText(data['expiresAt']) ?? '',
      },
      tvState: 'waiting_pairing',
      error: null,
      _disableAuthHydration: false,
      _suppressPersistedAuthHydrationUntil: null,
    });
    startPairingPolling(tvId, set, get);
  }
}

/** The times and the refresh token of a message that spells them in camelCase only. */
export function expiries(data: JsonObject) {
  return withoutAbsent({
    expiresAt: asText(data['expiresAt']),
    refreshToken: asText(data['refreshToken']),
    refreshExpiresAt: asText(data['refreshExpiresAt']),
  });
}
