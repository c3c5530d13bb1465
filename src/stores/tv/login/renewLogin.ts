import { evaluateUnpair } from '../../../services/auth/despareamentoGuard';
import {
  isPastWithSkew,
  tokenLifecycle,
  type TokenRefreshOutcome,
} from '../../../services/auth/tokenLifecycle';
import { getLogger } from '../../../services/logging/getLogger';
import { endSession, holdsLogin } from './session';
import type { TVStoreApi } from '../state';
import { recoverByDevice } from './recoverByDevice';

const log = getLogger('tv-store');

export interface Doubt {
  /** Who doubts the login, in the service's words. */
  source: string;
  /** By the server, whatever the token's date says. Else it is that date which gives the doubt. */
  isRefused: boolean;
  /** What the service counts when it costs the screen its login, if not the outcome of the renewal. */
  reason?: 'http_unauthorized_persistent';
  /** What it counts beside that, if not how the renewal went. */
  describe?: (outcome: TokenRefreshOutcome) => Readonly<Record<string, unknown>>;
}

/** "kept": nothing is known against the login, and nothing for it. "lost": the screen has none any more. */
export type LoginState = 'good' | 'kept' | 'lost';

/**
 * Renews a login that is in doubt: the one answer to every refusal. A server in trouble refuses good logins too. So only
 * one that won't renew it, and then says that it doesn't know the device either, costs the screen its account.
 */
export async function renewLogin(
  store: TVStoreApi,
  { source, isRefused, reason, describe }: Doubt,
): Promise<LoginState> {
  const { token, expiresAt } = store.getState();
  const outcome = await tokenLifecycle.renewDoubted();
  if (outcome.kind === 'ok' || outcome.kind === 'refreshed') return 'good';
  // Every refused report asks, and the last answer is still the newest.
  if (outcome.reason === 'too_soon') return 'kept';

  const hasNothingToRenewWith =
    outcome.reason === 'no_refresh_token' || outcome.reason === 'no_persisted_auth';
  const isAnswered = outcome.kind !== 'failed' || hasNothingToRenewWith;
  const device = isAnswered ? await recoverByDevice(store) : 'unanswered';
  if (device === 'known') return 'good';
  if (!holdsLogin(store.getState())) return 'lost';
  // The screen has been paired anew meanwhile.
  if (store.getState().token !== token) return 'good';
  // By a wrong clock a good token looks expired: what nobody has refused stays.
  if (device === 'unanswered' || (hasNothingToRenewWith && !isRefused)) {
    log.warn('Login em dúvida preservado', { source, ...outcome });
    return 'kept';
  }
  const { permit } = evaluateUnpair({
    reason:
      reason ?? (outcome.kind === 'rejected' ? 'refresh_failed_persistent' : 'access_and_refresh_expired'),
    source,
    context: describe?.(outcome) ?? {
      expiresAt,
      refresh_attempted: true,
      ...('httpStatus' in outcome && { httpStatus: outcome.httpStatus }),
      lifecycle_reason: outcome.reason,
    },
  });
  if (!permit) return 'kept';
  endSession(store);
  return 'lost';
}

/** Renews a token whose time is up before anything is refused. */
export async function renewWhenExpired(store: TVStoreApi, source: string): Promise<void> {
  const { expiresAt } = store.getState();
  if (expiresAt && isPastWithSkew(expiresAt)) await renewLogin(store, { source, isRefused: false });
}
