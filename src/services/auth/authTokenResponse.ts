import { asRecord, asText, isRecord, type JsonObject } from '../../lib/records';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { decodeJwtPayload } from './decodeJwtPayload';

/** What the server says when it hands the screen its tokens. */
export interface ParsedAuthTokens {
  accessToken: string;
  refreshToken?: string;
  /** ISO 8601. */
  expiresAt?: string;
  refreshExpiresAt?: string;
  /** In seconds. */
  expiresIn?: number;
  tokenType?: string;
  userId?: string;
  tvId?: string;
}

/** All that makes a screen part of an account. */
export interface PairingResult {
  token: string;
  userId: string;
  /** As the server knows the screen; may be empty. */
  tvId: string;
  expiresAt?: string;
  refreshToken?: string;
  refreshExpiresAt?: string;
  /** Whether the dashboard has locked the screen, where the answer says so. */
  screenLocked?: boolean;
}

/**
 * Reads every answer and message that carries tokens, however it spells and nests them. Null when there is no usable
 * access token in it.
 */
export function parseAuthTokenResponse(
  response: unknown,
  { now = Date.now }: { now?: () => number } = {},
): ParsedAuthTokens | null {
  if (!isRecord(response)) return null;
  // One of the server's services puts the tokens into a record of their own, beside the ids.
  const fields = { ...response, ...withoutAbsent(asRecord(response['tokens'])) };
  const accessToken = readAccessToken(fields);
  if (accessToken === undefined) return null;

  const read = (camelCase: string, snakeCase: string) => asText(readWireField(fields, camelCase, snakeCase));
  const given = readWireField(fields, 'expiresIn', 'expires_in');
  const expiresIn = typeof given === 'number' ? given : undefined;
  return {
    accessToken,
    ...withoutAbsent({
      refreshToken: read('refreshToken', 'refresh_token'),
      expiresAt: expiryOf(read('expiresAt', 'expires_at'), () => expiresIn ?? lifetimeOf(accessToken), now()),
      refreshExpiresAt: read('refreshExpiresAt', 'refresh_expires_at'),
      expiresIn,
      tokenType: read('tokenType', 'token_type')?.toLowerCase(),
      userId: read('userId', 'user_id'),
      tvId: read('tvId', 'tv_id'),
    }),
  };
}

/** The same for an answer that pairs the screen. Null when it lacks the token or the owner. */
export function readPairingResult(response: unknown): PairingResult | null {
  const tokens = parseAuthTokenResponse(response);
  if (!tokens?.userId) return null;
  const { accessToken: token, userId, tvId = '', expiresAt, refreshToken, refreshExpiresAt } = tokens;
  const locked = asRecord(response)['screenLocked'];
  const screenLocked = typeof locked === 'boolean' ? locked : undefined;
  return {
    token,
    userId,
    tvId,
    ...withoutAbsent({ expiresAt, refreshToken, refreshExpiresAt, screenLocked }),
  };
}

/** The server's services spell the same field in two ways. */
export function readWireField(object: JsonObject, camelCase: string, snakeCase: string): unknown {
  return object[camelCase] ?? object[snakeCase] ?? undefined;
}

/** Looks at the shape only. */
export function isValidJwtFormat(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  const parts = value.split('.');
  return parts.length === 3 && parts.every((part) => part !== '');
}

function readAccessToken(fields: JsonObject): string | undefined {
  const given =
    readWireField(fields, 'accessToken', 'access_token') ??
    readWireField(fields, 'tvToken', 'tv_token') ??
    fields['token'];
  const token = isRecord(given)
    ? (readWireField(given, 'accessToken', 'access_token') ?? given['token'])
    : given;
  return asText(token);
}

/**
 * What was issued just now can't have expired: a date in the past means that the screen's clock is wrong, and then the
 * token's life has to be told by the same clock.
 */
function expiryOf(
  given: string | undefined,
  lifetimeS: () => number | undefined,
  now: number,
): string | undefined {
  if (given?.trim() && !(Date.parse(given) <= now)) return given;
  const seconds = lifetimeS();
  if (seconds === undefined || !(seconds > 0)) return undefined;
  const expiry = new Date(now + seconds * 1000);
  // A lifetime beyond what a date can hold.
  return Number.isNaN(expiry.getTime()) ? undefined : expiry.toISOString();
}

/** In seconds, by the token's own claims, for an answer that doesn't say it. */
function lifetimeOf(token: string): number | undefined {
  const { iat, exp } = isValidJwtFormat(token) ? asRecord(decodeJwtPayload(token)) : {};
  return typeof iat === 'number' && typeof exp === 'number' ? exp - iat : undefined;
}
