import { EVENT } from '../../../constants/events';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { asText } from '../../../lib/records';
import { Stopwatch } from '../../../lib/Stopwatch';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { persistenceService } from '../../../services/persistenceService';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { sendToServer } from '../sendToServer';
import type { TVStoreApi } from '../state';
import { type HandlerTable, payloadOf } from './handlerTable';

const log = getLogger('auth-response-handler');

/** A server that finds the same fault again would otherwise be asked again at once, without end. */
const RETRY_SPACING_MS = 30_000;

/** The answer to "authenticate": acts only when the server knows the screen by the id in its token. */
export function createAuthenticateResponseHandler(store: TVStoreApi): HandlerTable {
  const sinceRetry = new Stopwatch();

  return {
    async [EVENT.AUTHENTICATE_RESPONSE](message: IncomingMessage) {
      const body = payloadOf(message);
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
        tvId: store.getState().tvId,
        jwtTvId,
        message: text,
      });
      try {
        const healed = await tvIdentityManager.syncWithServer(jwtTvId, { isExact: true });
        if (healed) {
          // Messages that name the healed id are for this screen.
          store.setState({ tvId: healed });
          await rewriteStoredTvId(healed);
        }
        log.info('authenticate_response.tv_id_mismatch.heal_applied', { tvId: healed });
      } catch (failure) {
        log.error('authenticate_response.tv_id_mismatch.heal_failed', { error: errorText(failure) });
        return;
      }
      authenticateAgain();
    },
  };

  function authenticateAgain(): void {
    const { _webSocketService, token } = store.getState();
    if (!_webSocketService || !token || sinceRetry.isWithin(RETRY_SPACING_MS)) {
      log.warn('authenticate_response.tv_id_mismatch.cannot_retry');
      return;
    }
    sinceRetry.start();
    if (sendToServer(store, EVENT.AUTHENTICATE, { token })) {
      log.info('authenticate_response.tv_id_mismatch.retry_sent');
    } else {
      log.error('authenticate_response.tv_id_mismatch.retry_failed');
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
