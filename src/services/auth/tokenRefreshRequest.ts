import { API_CONFIG } from '../../constants/apiConfig';
import { errorText } from '../../lib/errorText';
import { inTime } from '../../lib/inTime';
import { isRecord } from '../../lib/records';
import type { HttpTransport } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { parseAuthTokenResponse, type ParsedAuthTokens } from './authTokenResponse';

const log = getLogger('token-lifecycle');

export const REFRESH_TIMEOUT_MS = 30_000;

/** An access token with all that it takes to renew it in its turn. */
export type RenewedTokens = ParsedAuthTokens & { refreshToken: string; expiresAt: string };

export type RefreshAnswer =
  | { kind: 'ok'; tokens: RenewedTokens }
  /** The server won't take this refresh token, now or later. */
  | { kind: 'rejected'; httpStatus: number }
  | { kind: 'client_bug'; httpStatus: number }
  /** Without a status there was no answer at all. */
  | { kind: 'network'; httpStatus?: number };

/** Never rejects. Goes past the HTTP client, whose reaction to a refused token is to ask for this very refresh. */
export function requestTokenRefresh(
  send: HttpTransport,
  refreshToken: string,
  tvId: string,
): Promise<RefreshAnswer> {
  const abort = new AbortController();
  const asking = ask(send, JSON.stringify({ refresh_token: refreshToken, tv_id: tvId }), abort.signal);
  return inTime(asking, REFRESH_TIMEOUT_MS, { kind: 'network' }, () => abort.abort());
}

async function ask(send: HttpTransport, body: string, signal: AbortSignal): Promise<RefreshAnswer> {
  try {
    const response = await send(`${API_CONFIG.apiBaseUrl}/api/auth/tv/refresh-token`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body,
      signal,
    });
    const { ok, status } = response;
    if (ok) return readTokens(await response.text(), status);
    if (status === 401 || status === 403) return { kind: 'rejected', httpStatus: status };
    if (status < 400 || status >= 500) return { kind: 'network', httpStatus: status };
    log.warn('token-lifecycle.refresh.client_bug_4xx', { status });
    return { kind: 'client_bug', httpStatus: status };
  } catch (error) {
    log.info('token-lifecycle.refresh.network_error', {
      error: errorText(error),
      name: error instanceof Error ? error.name : typeof error,
    });
    return { kind: 'network' };
  }
}

function readTokens(text: string, httpStatus: number): RefreshAnswer {
  let body: unknown;
  try {
    body = JSON.parse(text);
  } catch {
    // The parser's own message would quote the body, which may hold tokens.
    log.warn('token-lifecycle.refresh.json_parse_failed', { length: text.length });
    return { kind: 'client_bug', httpStatus };
  }
  const tokens = parseAuthTokenResponse(body);
  const { refreshToken, expiresAt } = tokens ?? {};
  if (tokens && refreshToken && expiresAt) {
    return { kind: 'ok', tokens: { ...tokens, refreshToken, expiresAt } };
  }
  log.warn('token-lifecycle.refresh.invalid_response_shape', {
    fields: isRecord(body) ? Object.keys(body) : [],
    present: { access: tokens !== null, refresh: Boolean(refreshToken), expiry: Boolean(expiresAt) },
  });
  return { kind: 'client_bug', httpStatus };
}
