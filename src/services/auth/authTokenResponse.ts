import { asText, isRecord, type JsonObject } from '../../lib/records';
import { withoutAbsent } from '../../lib/withoutAbsent';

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

/** Null when the response holds no usable access token. */
export function parseAuthTokenResponse(
  response: unknown,
  { now = Date.now }: { now?: () => number } = {},
): ParsedAuthTokens | null {
  if (!isRecord(response)) return null;
  const accessToken = readAccessToken(response);
  if (accessToken === undefined) return null;

  const read = (camelCase: string, snakeCase: string) =>
    asText(readWireField(response, camelCase, snakeCase));
  const lifetime = readWireField(response, 'expiresIn', 'expires_in');
  const expiresIn = typeof lifetime === 'number' ? lifetime : undefined;
  const given = read('expiresAt', 'expires_at');
  const derived = expiryAfter(expiresIn, now());
  // What was issued just now can't have expired: the clock is wrong, and the token's life is told by the same clock.
  const isUsable = given?.trim() && !(derived && Date.parse(given) <= now());
  return {
    accessToken,
    ...withoutAbsent({
      refreshToken: read('refreshToken', 'refresh_token'),
      expiresAt: isUsable ? given : derived,
      refreshExpiresAt: read('refreshExpiresAt', 'refresh_expires_at'),
      expiresIn,
      tokenType: read('tokenType', 'token_type')?.toLowerCase(),
      userId: read('userId', 'user_id'),
      tvId: read('tvId', 'tv_id'),
    }),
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

function readAccessToken(response: JsonObject): string | undefined {
  const given =
    readWireField(response, 'accessToken', 'access_token') ?? readWireField(response, 'tvToken', 'tv_token');
  const token = isRecord(given)
    ? (readWireField(given, 'accessToken', 'access_token') ?? given['token'])
    : given;
  return asText(token);
}

function expiryAfter(seconds: number | undefined, now: number): string | undefined {
  if (seconds === undefined || !(seconds > 0)) return undefined;
  const expiry = new Date(now + seconds * 1000);
  // A lifetime beyond what a date can hold.
  return Number.isNaN(expiry.getTime()) ? undefined : expiry.toISOString();
}
