import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';

/** Why a socket has closed. */
export const CLOSE_CODE = {
  NORMAL: 1000,
  GOING_AWAY: 1001,
  ABNORMAL: 1006,
  POLICY_VIOLATION: 1008,
  REMOVED: 4001,
  TOO_MANY_CONNECTIONS: 4429,
} as const;

/** Waits that a server which sends screens away expects, in milliseconds. */
export const RECONNECT_FLOORS = {
  CLOSE_4429_MS: 60_000,
  CLOSE_1008_MS: 30_000,
  SHORTLIVED_MS: 60_000,
  SHORTLIVED_STREAK_MS: 120_000,
} as const;

/** How long a connection attempt may hang. */
export const RECONNECT_GUARD = {
  BASE_MS: 15_000,
  INCREMENT_PER_ATTEMPT_MS: 2000,
  MAX_MS: 30_000,
} as const;

/** A connection that closes sooner after its opening was never of use. */
export const SHORTLIVED_THRESHOLD_MS = 2000;

const BACKOFF_BASE_MS = 2000;
const BACKOFF_MAX_MS = 30_000;
const MAX_COUNTED_ATTEMPTS = 10;

type ReconnectFloor = 'base' | 'server_mandated' | 'close_4429' | 'close_1008' | 'shortlived';

export interface ReconnectInput {
  /** Counted so far. */
  reconnectAttempts: number;
  closeCode: number;
  serverMandatedBackoffMs: number;
  shortlivedCloseStreak: number;
  jitter: number;
}

export interface ReconnectDelay {
  delayMs: number;
  nextAttempt: number;
  /** The last floor that raised the delay. */
  appliedFloor: ReconnectFloor;
}

export function computeReconnectDelay(input: ReconnectInput): ReconnectDelay {
  const { closeCode, jitter } = input;
  const nextAttempt = Math.min(input.reconnectAttempts + 1, MAX_COUNTED_ATTEMPTS);
  const backoff = { attempt: nextAttempt, baseMs: BACKOFF_BASE_MS, maxMs: BACKOFF_MAX_MS };

  let delayMs = computeBackoffDelay(backoff) + jitter;
  let appliedFloor: ReconnectFloor = 'base';
  const raiseTo = (floorMs: number, floor: ReconnectFloor) => {
    if (!(floorMs > delayMs)) return;
    delayMs = floorMs + jitter;
    appliedFloor = floor;
  };
  raiseTo(input.serverMandatedBackoffMs, 'server_mandated');
  if (closeCode === CLOSE_CODE.TOO_MANY_CONNECTIONS) raiseTo(RECONNECT_FLOORS.CLOSE_4429_MS, 'close_4429');
  if (closeCode === CLOSE_CODE.POLICY_VIOLATION) raiseTo(RECONNECT_FLOORS.CLOSE_1008_MS, 'close_1008');
  raiseTo(shortlivedFloor(input.shortlivedCloseStreak), 'shortlived');

  return { delayMs, nextAttempt, appliedFloor };
}

function shortlivedFloor(streak: number): number {
  if (streak >= 3) return RECONNECT_FLOORS.SHORTLIVED_STREAK_MS;
  return streak === 2 ? RECONNECT_FLOORS.SHORTLIVED_MS : 0;
}

export function computeReconnectGuardTimeout(attempts: number): number {
  const { BASE_MS, INCREMENT_PER_ATTEMPT_MS, MAX_MS } = RECONNECT_GUARD;
  return Math.min(BASE_MS + INCREMENT_PER_ATTEMPT_MS * attempts, MAX_MS);
}

export interface CloseLifetime {
  nextStreak: number;
  kind: 'never_opened' | 'shortlived' | 'normal';
}

/** `lifetimeMs` counts from the last opening: Infinity as long as no connection has opened. */
export function classifyCloseLifetime(lifetimeMs: number, streak: number): CloseLifetime {
  if (lifetimeMs === Infinity) return { kind: 'never_opened', nextStreak: streak };
  return lifetimeMs < SHORTLIVED_THRESHOLD_MS
    ? { kind: 'shortlived', nextStreak: streak + 1 }
    : { kind: 'normal', nextStreak: 0 };
}
