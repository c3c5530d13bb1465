/** The TV id that the server wrote into the screen's own access token. */
import { errorText } from '../../lib/errorText';
import { decodeJwtPayload } from '../auth/decodeJwtPayload';
import { getLogger } from '../logging/getLogger';
import type { AuthRecord } from '../persistence/records';
import { persistenceService } from '../persistenceService';
import { isAcceptable } from './tvId';

/** Where the stored login is read from. */
export interface AuthStore {
  getAuthData(): Promise<AuthRecord | null>;
}

const TV_ID_CLAIMS = ['tv_id', 'tvId', 'sub'] as const;

const log = getLogger('tv-id-from-auth-token');

/** Never rejects. */
export async function recoverTvIdFromPersistedToken(
  authStore: AuthStore = persistenceService,
): Promise<string | null> {
  try {
    return tvIdClaimOf(await authStore.getAuthData());
  } catch (error) {
    log.warn('tvIdFromAuthToken.unexpected_error', { error: errorText(error) });
    return null;
  }
}

export function tvIdClaimOf(login: AuthRecord | null): string | null {
  if (!login?.token) {
    log.debug('tvIdFromAuthToken.no_persisted_token');
    return null;
  }
  const claims = decodeJwtPayload(login.token);
  if (!claims) {
    log.warn('tvIdFromAuthToken.invalid_jwt');
    return null;
  }
  const tvId = TV_ID_CLAIMS.map((name) => claims[name]).find(isAcceptable);
  if (tvId === undefined) {
    log.warn('tvIdFromAuthToken.payload_missing_tv_id', { claims: Object.keys(claims).slice(0, 12) });
    return null;
  }
  log.info('tvIdFromAuthToken.recovered', { tvId });
  return tvId.trim();
}
