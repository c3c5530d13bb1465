import { describe, expect, test } from 'vitest';

import {
  classifyCloseLifetime,
  computeReconnectDelay,
  computeReconnectGuardTimeout,
} from './reconnectPolicy';

describe('the wait before the next attempt', () => {
  const policy = (input: Partial<Parameters<typeof computeReconnectDelay>[0]>) =>
    computeReconnectDelay({
      reconnectAttempts: 0,
      closeCode: 1006,
      serverMandatedBackoffMs: 0,
      shortlivedCloseStreak: 0,
      jitter: 7,
      ...input,
    });

  test.each([
    [0, 2007, 1],
    [1, 4007, 2],
    [2, 8007, 3],
    [3, 16_007, 4],
    [4, 30_007, 5],
    [10, 30_007, 10],
  ])('after %i attempts it is %i ms', (reconnectAttempts, delayMs, nextAttempt) => {
    expect(policy({ reconnectAttempts })).toEqual({ delayMs, nextAttempt, appliedFloor: 'base' });
  });

  test.each([
    ['server_mandated', 90_007, { serverMandatedBackoffMs: 90_000 }],
    ['base', 30_007, { serverMandatedBackoffMs: 5000, reconnectAttempts: 9 }],
    ['base', 2007, { serverMandatedBackoffMs: Number.NaN }],
    ['close_4429', 60_007, { closeCode: 4429 }],
    ['close_1008', 30_007, { closeCode: 1008 }],
    ['base', 2007, { shortlivedCloseStreak: 1 }],
    ['shortlived', 60_007, { shortlivedCloseStreak: 2 }],
    ['shortlived', 120_007, { shortlivedCloseStreak: 3, closeCode: 4429 }],
    ['server_mandated', 600_007, { shortlivedCloseStreak: 9, serverMandatedBackoffMs: 600_000 }],
  ])('%s raises it to %i ms for %j', (appliedFloor, delayMs, input) => {
    expect(policy(input)).toMatchObject({ delayMs, appliedFloor });
  });
});

test('an attempt may hang longer the more have failed, up to 30 s', () => {
  expect([0, 1, 7, 8, 10].map(computeReconnectGuardTimeout)).toEqual([
    15_000, 17_000, 29_000, 30_000, 30_000,
  ]);
});

test('only a connection that closes within 2 s of its opening is short-lived', () => {
  expect(classifyCloseLifetime(Infinity, 2)).toEqual({ kind: 'never_opened', nextStreak: 2 });
  expect(classifyCloseLifetime(1999, 2)).toEqual({ kind: 'shortlived', nextStreak: 3 });
  expect(classifyCloseLifetime(2000, 2)).toEqual({ kind: 'normal', nextStreak: 0 });
});
