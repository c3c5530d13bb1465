import { evaluateUnpair } from '../../../services/auth/despareamentoGuard';
import { tokenLifecycle } from '../../../services/auth/tokenLifecycle';
import { getLogger } from '../../../services/logging/getLogger';
import { endSession, holdsLogin } from '../session';
import type { TVStoreApi } from '../state';
import { recoverByDevice } from './recoverByDevice';

const log = getLogger('tv-store');

export interface Doubt {
  /** Who doubts the login, for the log. */
  source: string;
  /** The server has refused the token, whatever its date says. */
  isRefused: boolean;
}

/** "kept": nothing is known against the login, and nothing for it. "lost": the screen has none any more. */
export type LoginState = 'good' | 'kept' | 'lost';

/**
 * Renews a login that is in doubt. Only a server that refuses to renew it, and doesn't know the device either, costs the
 * screen its account, and then the screen shows a pairing code.
 */
export async function renewLogin(store: TVStoreApi, { source, isRefused }: Doubt): Promise<LoginState> {
  const outcome = await (isRefused ? tokenLifecycle.renewRefused() : tokenLifecycle.ensureValidToken());
  switch (outcome.kind) {
    case 'ok':
    case 'refreshed':
      return 'good';
    case 'failed':
      log.warn('Token refresh falhou de forma transiente — preservando auth', { source, ...outcome });
      return 'kept';
    case 'rejected':
    case 'expired': {
      const { permit } = evaluateUnpair({
        reason: outcome.kind === 'rejected' ? 'refresh_failed_persistent' : 'access_and_refresh_expired',
        source,
        context: { outcome: outcome.reason },
      });
      if (!permit) return 'kept';
      if (await recoverByDevice(store)) return 'good';
      if (holdsLogin(store.getState())) endSession(store);
      return 'lost';
    }
  }
}
