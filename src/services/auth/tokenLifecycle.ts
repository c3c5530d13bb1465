import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { Listeners } from '../../lib/Listeners';
import { SingleFlight } from '../../lib/SingleFlight';
import { Stopwatch } from '../../lib/Stopwatch';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { httpService, type HttpService } from '../http/httpService';
import { tvIdentityManager, type TvIdentityManager } from '../identity/tvIdentityManager';
import { getLogger } from '../logging/getLogger';
import {
  persistenceService,
  type AuthReading,
  type AuthRecord,
  type PersistenceService,
} from '../persistenceService';
import { requestTokenRefresh, type RenewedTokens } from './tokenRefreshRequest';

const log = getLogger('token-lifecycle');

/** A screen's clock is rarely exact. */
export const CLOCK_SKEW_MS = 30_000;
const DOUBT_PAUSE = { baseMs: 30_000, maxMs: 1_800_000 };

export interface RefreshedOutcome {
  kind: 'refreshed';
  token: string;
  refreshToken: string;
  expiresAt: string;
  refreshExpiresAt?: string;
  userId: string;
  tvId: string;
}

export type TokenRefreshOutcome =
  /** The access token is still good. */
  | { kind: 'ok'; expiresAt: string }
  | RefreshedOutcome
  /** There is nothing left to refresh with. */
  | { kind: 'expired'; reason: 'no_persisted_auth' | 'access_and_refresh_expired' }
  | { kind: 'rejected'; reason: 'refresh_token_invalid'; httpStatus: number }
  /** Says nothing about the login, which the caller keeps. */
  | {
      kind: 'failed';
      reason: 'network' | 'client_bug' | 'no_refresh_token' | 'no_tv_id' | 'too_soon';
      httpStatus?: number;
    };

/** A login that the server has renewed, and the refresh token that it took for it. */
interface Renewal {
  login: AuthRecord & { refreshToken: string; expiresAt: string; tvId: string };
  usedRefreshToken: string;
}

const NETWORK_FAILURE: TokenRefreshOutcome = { kind: 'failed', reason: 'network' };

/**
 * Renews the screen's tokens, one attempt at a time, whoever asks. Reports what happened and never unpairs: that is
 * for callers that hear "expired" or "rejected" to decide.
 */
export class TokenLifecycle {
  private readonly flight = new SingleFlight<TokenRefreshOutcome>();
  private readonly refreshed = new Listeners<[RefreshedOutcome]>((error) =>
    log.warn('token-lifecycle.listener_failed', { error: errorText(error) }),
  );
  /** The server may take each refresh token only once, so an answer that couldn't be stored is the only way on. */
  private unsaved: Renewal | null = null;
  /** In a row: the server gave a token and refused it soon after, or refused to give one. */
  private vainRenewals = 0;
  private readonly sinceDoubt = new Stopwatch();
  /** Of the token that the last doubt brought. */
  private expiry: string | null = null;

  constructor(
    private readonly persistence: Pick<
      PersistenceService,
      'readAuthData' | 'updateAuthData'
    > = persistenceService,
    private readonly identity: Pick<TvIdentityManager, 'peek'> = tvIdentityManager,
    private readonly http: Pick<HttpService, 'postJson'> = httpService,
  ) {}

  /** Refreshes only when the access token has expired. Never rejects. */
  ensureValidToken(): Promise<TokenRefreshOutcome> {
    return this.flight.run(() => this.attempt({ force: false }));
  }

  /** Never rejects. */
  forceRefreshNow(): Promise<TokenRefreshOutcome> {
    return this.flight.run(() => this.attempt({ force: true }));
  }

  /**
   * For a token that has expired, or that the server has refused whatever its date says. A server in trouble may refuse
   * each new one as well, so the renewals are spaced out. Never rejects.
   */
  async renewDoubted(): Promise<TokenRefreshOutcome> {
    if (this.flight.isRunning) return this.forceRefreshNow();
    const hasServed = this.expiry !== null && isPastWithSkew(this.expiry);
    if (hasServed || !this.sinceDoubt.isWithin(2 * DOUBT_PAUSE.maxMs)) this.vainRenewals = 0;
    const pauseMs = computeBackoffDelay({ attempt: this.vainRenewals, ...DOUBT_PAUSE });
    if (this.sinceDoubt.isWithin(pauseMs)) return { kind: 'failed', reason: 'too_soon' };
    this.sinceDoubt.start();
    const outcome = await this.forceRefreshNow();
    if (outcome.kind !== 'failed') this.vainRenewals += 1;
    this.expiry = outcome.kind === 'refreshed' ? outcome.expiresAt : null;
    return outcome;
  }

  /** Tells of every refreshed token, whoever asked for it. Returns the way to leave. */
  onRefreshed(listener: (outcome: RefreshedOutcome) => void): () => void {
    return this.refreshed.add(listener);
  }

  private async attempt({ force }: { force: boolean }): Promise<TokenRefreshOutcome> {
    const stored = await this.persistence.readAuthData();
    if (stored.kind === 'unreadable') {
      log.error('token-lifecycle.persistence_read_failed');
      return NETWORK_FAILURE;
    }
    const record = stored.kind === 'found' ? stored.record : null;
    const { unsaved } = this;
    this.unsaved = null;
    if (unsaved && unsaved.usedRefreshToken === record?.refreshToken) return this.keep(unsaved);

    if (!record?.token || !record.expiresAt) return { kind: 'expired', reason: 'no_persisted_auth' };
    const { refreshToken, expiresAt, refreshExpiresAt } = record;
    if (!force && !isPastWithSkew(expiresAt)) return { kind: 'ok', expiresAt };
    if (!refreshToken) return { kind: 'failed', reason: 'no_refresh_token' };
    // By a clock that has jumped ahead every login is long dead, so the server has the last word.
    const looksExpired = Boolean(refreshExpiresAt) && isPastWithSkew(refreshExpiresAt);
    if (looksExpired) log.info('token-lifecycle.refresh_token_also_expired');
    const tvId = (await this.identity.peek()) || record.tvId;
    if (!tvId) return { kind: 'failed', reason: 'no_tv_id' };

    log.info('token-lifecycle.refresh.attempt', { expiresAt, refreshExpiresAt, tv: shortened(tvId) });
    const answer = await requestTokenRefresh(this.http, refreshToken, tvId);
    if (answer.kind === 'ok') {
      return this.keep({ login: renew(record, answer.tokens, tvId), usedRefreshToken: refreshToken });
    }
    const { kind, httpStatus } = answer;
    log.warn('token-lifecycle.refresh.failed', { reason: kind, status: httpStatus });
    if (kind !== 'rejected') return { kind: 'failed', reason: kind, ...withoutAbsent({ httpStatus }) };
    // The refusal of a login that was replaced meanwhile must not cost the screen the new one.
    if (!holdsRefreshToken(await this.persistence.readAuthData(), refreshToken)) return NETWORK_FAILURE;
    return looksExpired
      ? { kind: 'expired', reason: 'access_and_refresh_expired' }
      : { kind: 'rejected', httpStatus, reason: 'refresh_token_invalid' };
  }

  /** Puts a renewed login in the place of the one that it renews, unless that is gone, and to use. */
  private async keep(renewal: Renewal): Promise<TokenRefreshOutcome> {
    const { login, usedRefreshToken } = renewal;
    try {
      const isKept = await this.persistence.updateAuthData((stored) => {
        if (stored.kind === 'unreadable') throw new Error('The stored login is unreadable');
        return holdsRefreshToken(stored, usedRefreshToken) ? login : null;
      });
      if (!isKept) {
        log.warn('token-lifecycle.refresh.login_replaced');
        return NETWORK_FAILURE;
      }
    } catch (error) {
      this.unsaved = renewal;
      log.error('token-lifecycle.persistence_save_failed', { error: errorText(error) });
      return NETWORK_FAILURE;
    }

    const { token, refreshToken, expiresAt, refreshExpiresAt, userId, tvId } = login;
    log.info('token-lifecycle.refresh.success', { expiresAt, refreshExpiresAt, tv: shortened(tvId) });
    const outcome: RefreshedOutcome = {
      kind: 'refreshed',
      token,
      refreshToken,
      expiresAt,
      ...withoutAbsent({ refreshExpiresAt }),
      userId,
      tvId,
    };
    this.refreshed.tell(outcome);
    return outcome;
  }
}

export const tokenLifecycle = new TokenLifecycle();

/** A date that is missing or can't be read counts as past. */
export function isPastWithSkew(date: string | undefined): boolean {
  const at = Date.parse(date ?? '');
  return Number.isNaN(at) || at + CLOCK_SKEW_MS < Date.now();
}

/** Only what is named here outlives a refresh: an old expiry would speak of a token that is gone. */
function renew(old: AuthRecord, tokens: RenewedTokens, tvId: string): Renewal['login'] {
  return {
    token: tokens.accessToken,
    refreshToken: tokens.refreshToken,
    tvId,
    userId: tokens.userId || old.userId,
    // Old versions stored none, and no login is stored without.
    authenticatedAt: old.authenticatedAt || new Date().toISOString(),
    expiresAt: tokens.expiresAt,
    ...withoutAbsent({ refreshExpiresAt: tokens.refreshExpiresAt }),
  };
}

function holdsRefreshToken(stored: AuthReading, refreshToken: string): boolean {
  return stored.kind === 'found' && stored.record.refreshToken === refreshToken;
}

const shortened = (tvId: string) => `${tvId.slice(0, 12)}...`;
