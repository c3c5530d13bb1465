import { errorText } from '../../lib/errorText';
import { isRecord, type JsonObject } from '../../lib/records';
import { getLogger } from '../logging/getLogger';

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
