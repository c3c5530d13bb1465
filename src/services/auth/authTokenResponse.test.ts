/*
 * Feeds differently spelled and nested answers to the token parser and compares what it makes of
 * them, with the clock held at midnight UTC on 1 January 2026. A second test covers the check of a
 * token's shape.
 */
import { expect, test } from 'vitest';

import { isValidJwtFormat, parseAuthTokenResponse } from './authTokenResponse';

/**
 * Handed to the parser as its clock, so that derived expiries are exact: midnight plus 3600
 * seconds is IN_AN_HOUR.
 */
const now = () => Date.UTC(2026, 0, 1);
const IN_AN_HOUR = '2026-01-01T01:00:00.000Z';
/**
 * Both claims lie in 1970, so only their difference can give the right expiry: 4600 - 1000 = 3600
 * seconds.
 */
const claims = Buffer.from(JSON.stringify({ iat: 1000, exp: 4600 })).toString('base64url');
const TOKEN_FOR_AN_HOUR = `header.${claims}.signature`;

test.each<[string, unknown, unknown]>([
  [
    'reads both naming styles, the camelCase one first',
    {
      accessToken: 'a',
      access_token: 'other',
      refreshToken: null,
      refresh_token: 'r',
      refresh_expires_at: '2026-06-01',
      token_type: 'Bearer',
      user_id: 'u',
      tvId: 'tv',
    },
    {
      accessToken: 'a',
      refreshToken: 'r',
      refreshExpiresAt: '2026-06-01',
      tokenType: 'bearer',
      userId: 'u',
      tvId: 'tv',
    },
  ],
  ['takes the TV token when there is no access token', { tv_token: 'a' }, { accessToken: 'a' }],
  ['takes the token out of a record', { accessToken: { token: 'a' } }, { accessToken: 'a' }],
  [
    'takes tokens that lie in a record of their own',
    { tvId: 'tv', userId: 'u', tokens: { accessToken: 'a', refreshToken: 'r' } },
    { accessToken: 'a', refreshToken: 'r', userId: 'u', tvId: 'tv' },
  ],
  [
    "goes by the token's own claims when the clock is a year ahead and nothing else tells its life",
    { token: TOKEN_FOR_AN_HOUR, expiresAt: '2025-01-01T01:00:00.000Z' },
    { accessToken: TOKEN_FOR_AN_HOUR, expiresAt: IN_AN_HOUR },
  ],
  ['has no token when it is empty', { accessToken: '', tvToken: 'a' }, null],
  ['has no token in a list', [{ accessToken: 'a' }], null],
  [
    'derives a missing expiry',
    { accessToken: 'a', expires_at: ' ', expires_in: 3600 },
    { accessToken: 'a', expiresIn: 3600, expiresAt: IN_AN_HOUR },
  ],
  [
    'goes by the lifetime when the clock is a year ahead',
    { accessToken: 'a', expiresAt: '2025-01-01T01:00:00.000Z', expiresIn: 3600 },
    { accessToken: 'a', expiresIn: 3600, expiresAt: IN_AN_HOUR },
  ],
  [
    'ignores an expiry that is a number',
    { accessToken: 'a', expiresAt: 1, expiresIn: 3600 },
    { accessToken: 'a', expiresIn: 3600, expiresAt: IN_AN_HOUR },
  ],
  [
    'knows no expiry without a lifetime',
    { accessToken: 'a', expiresIn: 0 },
    { accessToken: 'a', expiresIn: 0 },
  ],
  [
    'knows no expiry beyond what a date can hold',
    { accessToken: 'a', expiresIn: 1e300 },
    { accessToken: 'a', expiresIn: 1e300 },
  ],
])('%s', (_, response, expected) => {
  // toEqual treats a key that holds undefined like a missing one, so these rows don't tell the two
  // apart.
  expect(parseAuthTokenResponse(response, { now })).toEqual(expected);
});

test('knows the shape of a token', () => {
  // The losers have two parts, an empty middle part, four parts, no text at all, or are not a
  // string.
  expect(['a.b.c', 'a.b', 'a..c', 'a.b.c.d', '', null].filter(isValidJwtFormat)).toEqual(['a.b.c']);
});
