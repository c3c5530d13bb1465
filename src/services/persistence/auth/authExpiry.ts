/** What is done about a stored login whose access token has expired, or was stored before tokens had an expiry. */
import { getLogger } from '../../logging/getLogger';
import type { AuthRecord } from '../records';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const YEAR_MS = 365 * DAY_MS;
const GRACE_MS = 30 * MINUTE_MS;

const log = getLogger('persistence-service');

/** An expired login is still a login: the token lifecycle renews it before anybody uses it. */
export function reportExpiry({ expiresAt, refreshToken, refreshExpiresAt }: AuthRecord): void {
  if (expiresAt === undefined) return;
  const msUntilExpiry = Date.parse(expiresAt) - Date.now();
  const isExpired = msUntilExpiry <= 0;
  log.info('⏰ Verificando expiração do token', {
    now: new Date().toISOString(),
    expiresAt,
    isExpired,
    hoursUntilExpiry: (msUntilExpiry / HOUR_MS).toFixed(2),
    msUntilExpiry,
  });
  if (!isExpired) {
    log.info('✅ Token ainda válido', { hoursLeft: Math.round(msUntilExpiry / HOUR_MS) });
  } else if (-msUntilExpiry < GRACE_MS) {
    log.warn('authHydration.expired_within_grace - mantendo dados', {
      minutesSinceExpiry: Math.round(-msUntilExpiry / MINUTE_MS),
    });
  } else {
    log.warn('authHydration.access_expired - returning data for tokenLifecycle refresh', {
      hoursSinceExpiry: Math.round(-msUntilExpiry / HOUR_MS),
      canRefresh: refreshToken !== undefined,
      refreshExpiresAt,
      note: 'Callers must obtain a valid token through tokenLifecycle before using it',
    });
  }
}

/** Gives a login of old versions the expiry that it lacks; a known one that lies ahead is worth storing. */
export function assumeExpiry(record: AuthRecord): { record: AuthRecord; isWorthStoring: boolean } {
  const issuedAt = Date.parse(record.authenticatedAt);
  if (Number.isNaN(issuedAt)) {
    log.warn('Token sem expiresAt e sem authenticatedAt - assumindo 1 ano');
    return { record: expiringAt(record, Date.now() + YEAR_MS), isWorthStoring: false };
  }
  log.warn('Token sem expiresAt (TV antiga) - calculando e persistindo expiração');
  const expiry = issuedAt + YEAR_MS;
  const isWorthStoring = expiry > Date.now();
  if (!isWorthStoring) {
    log.warn('authHydration.fallback_expired - returning data for tokenLifecycle', {
      daysSinceExpiry: Math.round((Date.now() - expiry) / DAY_MS),
    });
  }
  return { record: expiringAt(record, expiry), isWorthStoring };
}

const expiringAt = (record: AuthRecord, time: number): AuthRecord => ({
  ...record,
  expiresAt: new Date(time).toISOString(),
});
