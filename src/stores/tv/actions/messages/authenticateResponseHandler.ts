import { EVENT } from '../../../../constants/events';
import { errorText } from '../../../../lib/errorText';
import { guarded } from '../../../../lib/guarded';
import { asRecord, asText } from '../../../../lib/records';
import { tvIdentityManager } from '../../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../../services/logging/getLogger';
import { persistenceService } from '../../../../services/persistenceService';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import type { GetTVStore } from '../../state';

const log = getLogger('auth-response-handler');

/** The answer to "authenticate": acts only when the server knows the screen by the id in its token. */
export function createAuthenticateResponseHandler(get: GetTVStore) {
  return {
    async handleAuthenticateResponse(message: IncomingMessage): Promise<void> {
      const body = asRecord(message.data ?? message);
      const error = asText(body['error']);
      const text = asText(body['message']);
      const jwtTvId = asText(body['jwt_tv_id']) ?? asText(body['jwtTvId']);
      if (body['success'] === true) {
        log.debug('authenticate_response.success_noop');
        return;
      }
      if (error !== 'tv_id_mismatch' || !jwtTvId) {
        log.debug('authenticate_response.other_failure_passthrough', { error, message: text });
        return;
      }
      log.warn('authenticate_response.tv_id_mismatch.healing', {
        tvId: get().tvId,
        jwtTvId,
        message: text,
      });
      try {
        const healed = await tvIdentityManager.syncWithServer(jwtTvId);
        if (healed) await rewriteStoredTvId(healed);
        log.info('authenticate_response.tv_id_mismatch.heal_applied', { tvId: healed });
      } catch (failure) {
        log.error('authenticate_response.tv_id_mismatch.heal_failed', { error: errorText(failure) });
        return;
      }
      authenticateAgain();
    },
  };

  function authenticateAgain(): void {
    const { _webSocketService, token } = get();
    if (!_webSocketService || !token) {
      log.warn('authenticate_response.tv_id_mismatch.cannot_retry');
      return;
    }
    try {
      _webSocketService.sendMessage({
        type: EVENT.AUTHENTICATE,
        data: { token },
        timestamp: new Date().toISOString(),
      });
      log.info('authenticate_response.tv_id_mismatch.retry_sent');
    } catch (failure) {
      log.error('authenticate_response.tv_id_mismatch.retry_failed', { error: errorText(failure) });
    }
  }
}

/** The next start takes the id of the stored credentials, which would bring the wrong one back. */
async function rewriteStoredTvId(tvId: string): Promise<void> {
  await guarded(log.warn, 'Falha ao corrigir o tvId do login armazenado', () =>
    persistenceService.updateAuthData((stored) =>
      stored.kind === 'found' && stored.record.tvId !== tvId ? { ...stored.record, tvId } : null,
    ),
  );
}
