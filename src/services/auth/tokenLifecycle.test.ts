/*
 * Runs the token lifecycle on an in-memory device whose server answers and storage failures each
 * test sets for itself, under a fake clock that starts at NOW. The server grants new tokens by
 * default, but no login is stored beforehand, so a test that needs one saves it first. The tests
 * judge the outcome returned, the login left in storage and the requests that reached the server.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { API_CONFIG } from '../../constants/apiConfig';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import type { ServerAnswer } from '../../platform/memory/MemoryServer';
import { HttpService } from '../http/httpService';
import { placesOf } from '../persistence/storagePlaces';
import { PersistenceService, type AuthRecord } from '../persistenceService';
import { TokenLifecycle, type RefreshedOutcome } from './tokenLifecycle';

const NOW = Date.UTC(2026, 0, 10);
const REFRESH_URL = `${API_CONFIG.apiBaseUrl}/api/auth/tv/refresh-token`;
const TV_ID = 'tv_00000000-0000-4000-8000-000000000000';

const fromNow = (ms: number) => new Date(NOW + ms).toISOString();
/**
 * The access token ran out 60 seconds ago, beyond the 30 seconds of tolerated clock skew, so even
 * an unforced call has to refresh. The refresh token is good for another day.
 */
const LOGIN: AuthRecord = {
  token: 'old.access.token',
  refreshToken: 'old-refresh',
  userId: 'user-1',
  authenticatedAt: '2025-12-01T00:00:00.000Z',
  pairedAt: '2025-12-01T00:00:00.000Z',
  expiresAt: fromNow(-60_000),
  refreshExpiresAt: fromNow(86_400_000),
};
/**
 * Gives a lifetime but no date, so the expiry has to be derived: NOW plus 3600 seconds.
 */
const ANSWER = { access_token: 'new.access.token', refresh_token: 'new-refresh', expires_in: 3600 };
/**
 * Neither pairedAt nor refreshExpiresAt is carried over from the old login, while authenticatedAt
 * and the user are.
 */
const RENEWED: AuthRecord = {
  token: 'new.access.token',
  refreshToken: 'new-refresh',
  tvId: TV_ID,
  userId: 'user-1',
  authenticatedAt: LOGIN.authenticatedAt,
  expiresAt: fromNow(3_600_000),
};
const REFUSAL = { detail: 'Invalid refresh token' };
/**
 * Carries no HTTP status. It also stands for a login that couldn't be read or stored, or that was
 * replaced during the attempt.
 */
const NETWORK_FAILURE = { kind: 'failed', reason: 'network' };

let device: MemoryDevice;
let persistence: PersistenceService;
let lifecycle: TokenLifecycle;
let refreshed: RefreshedOutcome[];

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  device = createMemoryDevice();
  device.server.answer(REFRESH_URL, { body: ANSWER });
  persistence = new PersistenceService(placesOf(device));
  // The TV id comes from here, as LOGIN holds none.
  lifecycle = new TokenLifecycle(persistence, { peek: async () => TV_ID }, new HttpService(device.http));
  refreshed = [];
  lifecycle.onRefreshed((outcome) => refreshed.push(outcome));
});

afterEach(() => {
  vi.useRealTimers();
});

const without = (...names: (keyof AuthRecord)[]): AuthRecord => {
  // Works on a copy, because the other tests share LOGIN.
  const record = { ...LOGIN };
  for (const name of names) delete record[name];
  return record;
};

// The unforced call starts the attempt and the two forced ones join it, so there is one request,
// one notification and the same outcome for all three.
test('renews an expired token, stores exactly the new login and tells everybody', async () => {
  await persistence.saveAuthData(LOGIN);

  // Whoever asks while an attempt runs shares it.
  const [outcome, ...others] = await Promise.all([
    lifecycle.ensureValidToken(),
    lifecycle.forceRefreshNow(),
    lifecycle.forceRefreshNow(),
  ]);

  expect(outcome).toEqual({
    kind: 'refreshed',
    token: 'new.access.token',
    refreshToken: 'new-refresh',
    expiresAt: RENEWED.expiresAt,
    userId: 'user-1',
    tvId: TV_ID,
  });
  expect(others).toEqual([outcome, outcome]);
  expect(refreshed).toEqual([outcome]);
  expect(await persistence.getAuthData()).toEqual(RENEWED);
  expect(device.server.requests).toEqual([
    {
      url: REFRESH_URL,
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ refresh_token: 'old-refresh', tv_id: TV_ID }),
    },
  ]);
});

// At 29 seconds past its date the token still passes, since 29 is within the 30 seconds of skew.
// The other two rows lack what a request would need.
test.each<[string, AuthRecord | null, object]>([
  [
    'a token within the clock skew',
    { ...LOGIN, expiresAt: fromNow(-29_000) },
    { kind: 'ok', expiresAt: fromNow(-29_000) },
  ],
  ['no login', null, { kind: 'expired', reason: 'no_persisted_auth' }],
  ['no refresh token', without('refreshToken'), { kind: 'failed', reason: 'no_refresh_token' }],
])('asks for nothing with %s', async (_, record, expected) => {
  if (record) await persistence.saveAuthData(record);
  expect(await lifecycle.ensureValidToken()).toEqual(expected);
  expect(device.server.requests).toEqual([]);
});

// Only the 401 with a JSON refusal speaks against the login. The 403 with an HTML page is put down
// to the network, because such a page need not come from the server itself.
test.each<[string, ServerAnswer, object]>([
  [
    '401',
    { status: 401, body: REFUSAL },
    { kind: 'rejected', httpStatus: 401, reason: 'refresh_token_invalid' },
  ],
  ['422', { status: 422, body: REFUSAL }, { kind: 'failed', reason: 'client_bug', httpStatus: 422 }],
  ['503', { status: 503 }, { kind: 'failed', reason: 'network', httpStatus: 503 }],
  ['a page', { body: '<html>' }, { kind: 'failed', reason: 'network', httpStatus: 200 }],
  [
    'as a firewall does',
    { status: 403, body: '<html>' },
    { kind: 'failed', reason: 'network', httpStatus: 403 },
  ],
  [
    'no refresh token',
    { body: { ...ANSWER, refresh_token: '' } },
    { kind: 'failed', reason: 'client_bug', httpStatus: 200 },
  ],
  ['half an answer', { body: ANSWER, breakAfter: 10 }, NETWORK_FAILURE],
])('keeps the login when the server answers %s', async (_, answer, expected) => {
  device.server.answer(REFRESH_URL, answer);
  await persistence.saveAuthData(LOGIN);
  expect(await lifecycle.ensureValidToken()).toEqual(expected);
  expect(await persistence.getAuthData()).toEqual(LOGIN);
});

test('lets the server say whether a refresh token has expired, as the clock may be wrong', async () => {
  // 31 seconds is just past the skew, so the refresh token looks expired, yet the request still
  // goes out. The date only turns the refusal from "rejected" into "expired".
  await persistence.saveAuthData({ ...LOGIN, refreshExpiresAt: fromNow(-31_000) });
  device.server.answer(REFRESH_URL, { status: 401, body: REFUSAL });
  expect(await lifecycle.ensureValidToken()).toEqual({
    kind: 'expired',
    reason: 'access_and_refresh_expired',
  });
  device.server.answer(REFRESH_URL, { body: ANSWER });
  // The stored login was left alone after the refusal, so the same refresh token can succeed now.
  expect(await lifecycle.ensureValidToken()).toMatchObject({ kind: 'refreshed' });
});

test('gives up a server that never answers, and can try again', async () => {
  device.server.hang(REFRESH_URL);
  await persistence.saveAuthData(LOGIN);
  // Not awaited here: it settles only once the fake clock has moved.
  const attempt = lifecycle.ensureValidToken();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await attempt).toEqual(NETWORK_FAILURE);

  device.server.answer(REFRESH_URL, { body: ANSWER });
  // Would get the old failure or hang if the abandoned attempt still held the single flight.
  expect(await lifecycle.ensureValidToken()).toMatchObject({ kind: 'refreshed' });
});

// With every store failing, the outcome must not be "expired" with "no_persisted_auth", which a
// caller could take as grounds to unpair.
test('does not take a storage that cannot be read for an empty one', async () => {
  await persistence.saveAuthData(LOGIN);
  device.storage.fail('get');
  device.secureStorage.fail('get');
  device.files.fail('readText');
  expect(await lifecycle.forceRefreshNow()).toEqual(NETWORK_FAILURE);
});

test('stores tokens that could not be stored at the next attempt, without asking the server', async () => {
  await persistence.saveAuthData(LOGIN);
  // The stores break while the server answers, after the login has been read and before the new
  // one is saved. Breaking them earlier would stop the attempt at the read.
  device.server.answer(REFRESH_URL, () => {
    device.storage.fail('set');
    device.secureStorage.fail('set');
    device.files.fail('writeText');
    return { body: ANSWER };
  });
  expect(await lifecycle.ensureValidToken()).toEqual(NETWORK_FAILURE);

  device.storage.heal();
  device.secureStorage.heal();
  device.files.heal();
  // Storage still holds "old-refresh", the token that the unsaved renewal was bought with, so the
  // renewal is stored as it is.
  expect(await lifecycle.ensureValidToken()).toMatchObject({ kind: 'refreshed', token: 'new.access.token' });
  // A second request would send a refresh token that the server may already have used up.
  expect(device.server.requests).toHaveLength(1);
  expect(await persistence.getAuthData()).toEqual(RENEWED);
});

describe('when the login changes while the server answers', () => {
  const NEXT_OWNER = { ...LOGIN, token: 'next.owner.token', refreshToken: 'next-refresh' };

  test.each<[string, ServerAnswer]>([
    ['new tokens', { body: ANSWER }],
    ['a refusal', { status: 403, body: REFUSAL }],
  ])('%s count for nothing', async (_, answer) => {
    // The login is either gone or belongs to somebody else by the time the answer arrives; in both
    // cases the late answer must not touch what is stored.
    const replacements: [() => Promise<void>, AuthRecord | null][] = [
      [() => persistence.clearAuthData(), null],
      [() => persistence.saveAuthData(NEXT_OWNER), NEXT_OWNER],
    ];
    for (const [replace, expected] of replacements) {
      await persistence.saveAuthData(LOGIN);
      // Replacing the login inside the answer puts the change between the attempt's first read and
      // its check of the refresh token.
      device.server.answer(REFRESH_URL, async () => {
        await replace();
        return answer;
      });
      expect(await lifecycle.ensureValidToken()).toEqual(NETWORK_FAILURE);
      expect(await persistence.getAuthData()).toEqual(expected);
    }
    // Listeners must not hear of tokens that were never put to use.
    expect(refreshed).toEqual([]);
  });
});

test('dates the login of an old version, which could not be stored without', async () => {
  // Held in a variable behind two hand-written methods, because the real store would not take a
  // login without this date.
  let record: AuthRecord = { ...LOGIN, authenticatedAt: '' };
  const stored = {
    readAuthData: async () => ({ kind: 'found' as const, record }),
    updateAuthData: async (change: Parameters<PersistenceService['updateAuthData']>[0]) => {
      // A null from the callback means no change, so the record stays.
      record = change({ kind: 'found', record }) ?? record;
      return true;
    },
  };
  const lifecycle = new TokenLifecycle(stored, { peek: async () => TV_ID }, new HttpService(device.http));
  expect(await lifecycle.ensureValidToken()).toMatchObject({ kind: 'refreshed' });
  // The fake clock hasn't moved, so the date filled in is exactly NOW.
  expect(record.authenticatedAt).toBe(fromNow(0));
});

// The stored date is a day ahead, so the plain check passes and only a doubt forces a renewal.
// Without growing pauses, the first doubt and one more in each of 60 minutes would make 61
// requests. The new tokens last an hour, so none of them outlives its date within the loop and
// resets the pauses.
test('renews a token that the server refuses though it looks good, but not without end', async () => {
  await persistence.saveAuthData({ ...LOGIN, expiresAt: fromNow(86_400_000) });
  expect(await lifecycle.ensureValidToken()).toMatchObject({ kind: 'ok' });
  expect(await lifecycle.renewDoubted()).toMatchObject({ kind: 'refreshed' });
  for (let minute = 0; minute < 60; minute += 1) {
    await vi.advanceTimersByTimeAsync(60_000);
    await lifecycle.renewDoubted();
  }
  expect(device.server.requests.length).toBeLessThan(10);
});
