import { errorText } from '../../lib/errorText';
import { isRecord } from '../../lib/records';
import { HttpError } from '../http/HttpError';
import type { HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { parseAuthTokenResponse, type ParsedAuthTokens } from './authTokenResponse';

const log = getLogger('token-lifecycle');

/** An access token with all that it takes to renew it in its turn. */
export type RenewedTokens = ParsedAuthTokens & { refreshToken: string; expiresAt: string };

export type RefreshAnswer =
  | { kind: 'ok'; tokens: RenewedTokens }
  /** The server won't take this refresh token, now or later. */
  | { kind: 'rejected'; httpStatus: number }
  | { kind: 'client_bug'; httpStatus: number }
  /** Without a status there was no answer at all. */
  | { kind: 'network'; httpStatus?: number };

/** Never rejects. */
export async function requestTokenRefresh(
  http: Pick<HttpService, 'postJson'>,
  refreshToken: string,
  tvId: string,
): Promise<RefreshAnswer> {
  try {
    const body = { refresh_token: refreshToken, tv_id: tvId };
    return readTokens(await http.postJson('/api/auth/tv/refresh-token', body, { isAnonymous: true }));
  } catch (error) {
    if (!(error instanceof HttpError)) {
      log.info('token-lifecycle.refresh.network_error', { error: errorText(error) });
      return { kind: 'network' };
    }
    const { status: httpStatus } = error;
    // Only our server speaks for our server: a firewall's page ends no login.
    if (!error.isFromApi || httpStatus < 400 || httpStatus >= 500) return { kind: 'network', httpStatus };
    if (httpStatus === 401 || httpStatus === 403) return { kind: 'rejected', httpStatus };
    log.warn('token-lifecycle.refresh.client_bug_4xx', { status: httpStatus });
    return { kind: 'client_bug', httpStatus };
  }
}

function readTokens(body: unknown): RefreshAnswer {
  const tokens = parseAuthTokenResponse(body);
  const { refreshToken, expiresAt } = tokens ?? {};
  if (tokens && refreshToken && expiresAt) {
    return { kind: 'ok', tokens: { ...tokens, refreshToken, expiresAt } };
  }
  log.warn('token-lifecycle.refresh.invalid_response_shape', {
    fields: isRecord(body) ? Object.keys(body) : [],
    present: { access: tokens !== null, refresh: Boolean(refreshToken), expiry: Boolean(expiresAt) },
  });
  // A page that came with a success is no word of the server either.
  return isRecord(body) ? { kind: 'client_bug', httpStatus: 200 } : { kind: 'network', httpStatus: 200 };
}
