/** The TV id that the server wrote into the screen's own access token. */
import { errorText } from '../../lib/errorText';
import { isRecord, type JsonObject } from '../../lib/records';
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

/** The claims of a JSON web token, whose signature is not looked at; null when it is none. */
export function decodeJwtPayload(token: string): JsonObject | null {
  const parts = token.split('.');
  const payload = parts[1];
  if (parts.length !== 3 || !payload) return null;
  try {
    const claims: unknown = JSON.parse(decodeBase64Url(payload));
    return isRecord(claims) ? claims : null;
  } catch (error) {
    log.warn('tvIdFromAuthToken.decode_failed', { error: errorText(error) });
    return null;
  }
}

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

function decodeBase64Url(text: string): string {
  const base64 = text.replace(/-/g, '+').replace(/_/g, '/');
  const bytes = atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='));
  try {
    return decodeURIComponent(
      bytes.replace(/[^]/g, (byte) => `%${byte.charCodeAt(0).toString(16).padStart(2, '0')}`),
    );
  } catch {
    // Not UTF-8: an old issuer's single-byte text.
    return bytes;
  }
}
