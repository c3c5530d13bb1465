import { EVENT } from '../../../constants/events';
import { guardedSync } from '../../../lib/guarded';
import { asRecord, asText, type JsonObject } from '../../../lib/records';
import { uptimeMs } from '../../../lib/Stopwatch';
import { isValidJwtFormat, readPairingResult } from '../../../services/auth/authTokenResponse';
import { getLogger } from '../../../services/logging/getLogger';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { applyPairingResult } from '../pairing/applyPairingResult';
import { requestAndShowCode, showPairingCode } from '../pairing/pairingCode';
import { holdsLogin } from '../login/session';
import type { TVStoreApi } from '../state';
import type { HandlerTable } from './handlerTable';

const log = getLogger('auth-handlers');

/** For this long after its last token, a screen takes no tokens of another account. */
const OWNER_PROTECTION_MS = 1_800_000;

/** The two messages by which the server hands a screen its tokens over the socket. */
export function createTokenHandlers(store: TVStoreApi): HandlerTable {
  const { getState: get } = store;

  return {
    async [EVENT.TV_CODE_AUTHENTICATE](message: IncomingMessage) {
      const data = asRecord(message.data);
      if (!isFromThisOwner(data)) return;
      log.info('Autenticação via código recebida', {
        success: data['success'],
        hasAccessToken: Boolean(data['accessToken']),
        userId: data['userId'],
        tvId: data['tvId'],
      });
      if (data['success'] === true) await acceptTokens(data);
      else refuseCode(asText(data['error']) ?? 'Falha na autenticação');
    },

    async [EVENT.TV_PAIRING_TOKEN](message: IncomingMessage) {
      const data = asRecord(message.data);
      const code = asText(data['pairingCode']);
      const result = readPairingResult(data);
      const tvId = asText(data['tvId']);

      if (code && tvId && !data['accessToken']) {
        log.info('Código de pareamento recebido do servidor');
        showPairingCode(store, code);
      } else if (!result?.tvId) {
        log.error('Mensagem de pareamento inválida ou incompleta', {
          hasAccessToken: Boolean(data['accessToken']),
          hasPairingCode: Boolean(code),
          hasTvId: Boolean(tvId),
          hasUserId: Boolean(data['userId']),
        });
      } else {
        log.info('Tokens de autenticação recebidos do servidor');
        await applyPairingResult(store, result, 'handleTvPairingToken');
      }
    },
  };

  function isFromThisOwner(data: JsonObject): boolean {
    const { authenticated, token, userId, _tokenIssuedAt } = get();
    const isFresh = uptimeMs() - (_tokenIssuedAt ?? -Infinity) < OWNER_PROTECTION_MS;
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
    const result = readPairingResult(data);
    if (result && !isValidJwtFormat(result.token)) log.warn('Token JWT recebido tem formato inválido');
    if (!result?.tvId) {
      log.error('Dados de autenticação incompletos');
      return;
    }
    // At each connection the server greets the screen with the login that it came with.
    const isNews = result.token !== get().token || result.refreshToken;
    if (isNews) await applyPairingResult(store, result, 'handleTvCodeAuthenticate');
    else if (result.screenLocked !== undefined) get().applyScreenLock(result.screenLocked);
  }

  /** The server refused the code, which says nothing about a login that the screen has. */
  function refuseCode(reason: string): void {
    if (holdsLogin(get())) return;
    log.error('Falha na autenticação — limpando token e reiniciando pareamento', { reason });
    void requestAndShowCode(store, 'handleTvCodeAuthenticate', { isReplacement: true });
    guardedSync(log.warn, 'Falha ao notificar servidor sobre authentication_failed', () =>
      get()._webSocketService?.sendStatusNotification('OFFLINE', 'authentication_failed'),
    );
  }
}
